#include "view/save/renamedlg.h"

#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/messages.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QFormLayout>

CRecordRenameDlg::CRecordRenameDlg(const QString& name, QWidget* parent) : QDialog(parent)
{
    setWindowTitle(QStringLiteral("File Name"));
    auto* form = new QFormLayout(this);
    m_name = new QLineEdit(name);
    m_name->setMinimumWidth(fontMetrics().averageCharWidth() * 45);
    form->addRow(QStringLiteral("&Name:"), m_name);
    m_dontAsk = new QCheckBox(QStringLiteral("&Don't show the rename dialog later"));
    form->addRow(m_dontAsk);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    form->addRow(buttons);
    const auto enable = [=, this] { buttons->button(QDialogButtonBox::Ok)->setDisabled(Name().isEmpty()); };
    connect(m_name, &QLineEdit::textChanged, this, enable);
    enable();
    glossan_dialog(this, "IDD_QUICKSAVERENAME");
}

QString CRecordRenameDlg::Name() const
{
    return m_name->text().trimmed();
}

bool CRecordRenameDlg::AskAgain() const
{
    return !m_dontAsk->isChecked();
}

void CRecordRenameDlg::accept()
{
    const char* problem = FileNameProblem(Name());
    if (!problem) return QDialog::accept();
    m_name->setFocus();
    ShowMessage(this, glossan_string(problem));
}
