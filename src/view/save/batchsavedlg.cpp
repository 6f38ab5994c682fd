#include "view/save/batchsavedlg.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QVBoxLayout>

CBatchSaveDlg::CBatchSaveDlg(Shell& shell)
    : QDialog(shell.Window()), m_option(new CSequenceOption(shell, false, CSequenceOption::kAutoNumbering))
{
    setWindowTitle(QStringLiteral("Batch Save"));
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_option);
    layout->addWidget(MakeOkCancel(this));
    glossan_dialog(this, "IDD_BATCHSAVE");
}

void CBatchSaveDlg::accept()
{
    if (Guarded([this] { m_option->Commit(); })) QDialog::accept();
}
