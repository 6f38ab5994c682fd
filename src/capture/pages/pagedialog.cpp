/*
 * Puts a preference page above OK and Cancel. OK runs the page's Apply under Guarded and closes
 * the dialog only if that succeeds, so a Failure leaves the input in place.
 */
#include "capture/pages/pagedialog.h"

#include "base/failure.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QVBoxLayout>

PageDialog::PageDialog(QWidget* parent, const QString& title, CPreferencePage* page) : QDialog(parent), m_page(page)
{
    setWindowTitle(title);
    // The dialog's layout has margins already. The page must have its own layout by now, as it is
    // used without a check.
    page->layout()->setContentsMargins({});
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(page);
    layout->addWidget(MakeOkCancel(this));
}

void PageDialog::accept()
{
    if (Guarded([this] { m_page->Apply(); })) QDialog::accept();
}

QLabel* MakeTip(const QString& text)
{
    auto* tip = new QLabel(text);
    tip->setWordWrap(true);
    tip->setContentsMargins(0, tip->fontMetrics().height() / 2, 0, 0);
    return tip;
}
