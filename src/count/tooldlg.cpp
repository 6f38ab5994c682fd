#include "count/tooldlg.h"

#include "measure/calibration/calibrate.h"
#include "view/scopeview.h"

CCountToolDlg::CCountToolDlg(QWidget* parent) : QDialog(parent)
{
    MarkToolDialog(*this);
}

void CCountToolDlg::ShowOver(const CScopeView& view)
{
    constexpr int kMargin = 24;
    adjustSize();
    move(view.mapToGlobal(QPoint(std::max(0, view.width() - width() - kMargin), 0)));
    show();
}

void CCountToolDlg::done(int result)
{
    if (std::exchange(m_closed, true)) return;
    QDialog::done(result);
    deleteLater();
}
