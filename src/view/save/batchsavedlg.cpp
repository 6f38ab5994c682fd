#include "view/save/batchsavedlg.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/dialogs.h"

#include <QDialogButtonBox>
#include <QVBoxLayout>

constexpr CSequenceOption::Numbering kNumbering{
    .startsWith = {"Auto", "SeqEnable"}, .start = {.section = "Auto", .name = "SeqStart", .defaultValue = 1, .min = 0}};

CBatchSaveDlg::CBatchSaveDlg(Shell& shell, bool raw)
    : QDialog(shell.Window()), m_option(new CSequenceOption(shell, raw, kNumbering))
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
