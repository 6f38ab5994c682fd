/*
 * Builds the dialog for saving several images from a CSequenceOption, which does the actual work
 * on folder and names, and adds a line that says what is saved.
 */
#include "view/save/batchsavedlg.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "view/save/save.h"
#include "view/save/saverun.h"
#include "view/shell.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QVBoxLayout>

CBatchSaveDlg::CBatchSaveDlg(Shell& shell, const QList<CScopeView*>& views)
    : QDialog(shell.Window()), m_option(new CSequenceOption(shell, false, CSequenceOption::kAutoNumbering))
{
    setWindowTitle(QStringLiteral("Batch Save"));
    for (const CScopeView* view : views) {
        const ImageToSave picture(*view);
        if (!picture.info.capture.raw) m_option->AddSamplePicture(picture.image, picture.info); // raw has its own type
    }
    // A single view that CanSave refuses is enough to change the text from unsaved to selected
    // images.
    const bool areUnsaved = std::ranges::all_of(views, [](const CScopeView* view) { return CanSave(*view); });
    auto* layout = new QVBoxLayout(this);
    auto* what = new QLabel(
        glossan_string(areUnsaved ? "ids_batchunsaved" : "ids_batchselected", {QString::number(views.size())}));
    what->setObjectName(QStringLiteral("what"));
    layout->addWidget(what);
    layout->addWidget(m_option);
    layout->addWidget(MakeOkCancel(this));
    glossan_dialog(this, "IDD_BATCHSAVE");
}

// The dialog closes only if the options could be committed. After a failure it stays open, so the
// user can correct the entry.
void CBatchSaveDlg::accept()
{
    if (Guarded([this] { m_option->Commit(); })) QDialog::accept();
}
