#include "widgets/dialogs.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "widgets/icons.h"
#include "widgets/numedit.h"

#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QLabel>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

QDialogButtonBox* MakeOkCancel(QDialog* dialog)
{
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, [dialog] {
        if (Guarded([dialog] { CommitNumbers(dialog); })) dialog->accept();
    });
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    return buttons;
}

std::optional<QString> AskName(QWidget* parent, const NameQuestion& question)
{
    QDialog dialog(parent);
    dialog.setWindowTitle(question.title);
    auto* form = new QFormLayout(&dialog);
    auto* edit = new QLineEdit(question.text);
    edit->setMaxLength(question.longest);
    edit->setMinimumWidth(edit->fontMetrics().averageCharWidth() * 40);
    edit->selectAll();
    form->addRow(question.label, edit);
    QDialogButtonBox* buttons = MakeOkCancel(&dialog);
    form->addRow(buttons);

    const auto check = [&] {
        const QString name = edit->text().trimmed();
        const bool counts = (!question.required || !name.isEmpty()) && (!question.valid || question.valid(name));
        buttons->button(QDialogButtonBox::Ok)->setEnabled(counts);
    };
    QObject::connect(edit, &QLineEdit::textChanged, &dialog, check);
    check();
    glossan_dialog(&dialog, "IDD_NAME");
    if (dialog.exec() != QDialog::Accepted) return std::nullopt;
    return edit->text().trimmed();
}

CPathEdit::CPathEdit(Kind kind, QWidget* parent) : QWidget(parent), m_kind(kind), m_edit(new QLineEdit)
{
    auto* layout = new QHBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_edit);
    setFocusProxy(m_edit);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    auto* browse = new QToolButton;
    browse->setIcon(ProgramIcon("document-open-folder"));
    browse->setToolTip(glossan_string("ids_browse"));
    browse->setAccessibleName(browse->toolTip());
    browse->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Expanding);
    layout->addWidget(browse);
    connect(browse, &QToolButton::clicked, this, &CPathEdit::Browse);
    connect(m_edit, &QLineEdit::textChanged, this, &CPathEdit::Changed);
}

QString CPathEdit::Path() const
{
    return m_edit->text().trimmed();
}

void CPathEdit::SetPath(const QString& path)
{
    m_edit->setText(path);
}

void CPathEdit::Browse()
{
    QString path;
    switch (m_kind) {
    case Kind::Folder:
        path = QFileDialog::getExistingDirectory(this, {}, Path());
        break;
    case Kind::OpenFile:
        path = QFileDialog::getOpenFileName(this, {}, Path());
        break;
    case Kind::SaveFile:
        path = QFileDialog::getSaveFileName(this, {}, Path());
        break;
    }
    if (!path.isEmpty()) SetPath(path);
}
