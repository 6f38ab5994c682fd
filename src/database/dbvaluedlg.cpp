#include "database/dbvaluedlg.h"

#include "platform/glossan/glossan.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QListWidget>

using namespace Qt::StringLiterals;

CDbValueDlg::CDbValueDlg(QWidget* parent, ColumnKind kind, const QStringList& items, bool valueListOnly)
    : QDialog(parent), m_kind(kind), m_list(new QListWidget), m_valueListOnly(new QCheckBox(u"&Enum type"_s))
{
    setWindowTitle(u"Value"_s);
    m_list->addItems(items);
    m_valueListOnly->setChecked(valueListOnly);
    m_valueListOnly->setToolTip(u"Only the values of the list can be entered"_s);
    auto* side = new QVBoxLayout;
    AddButton(*side, "add", u"&Add..."_s, [this] { AddItem(); });
    AddButton(*side, "delete", u"&Delete"_s, [this] {
        qDeleteAll(m_list->selectedItems());
        UpdateOk();
    });
    side->addStretch();
    QDialogButtonBox* buttons = MakeOkCancel(this);
    m_ok = buttons->button(QDialogButtonBox::Ok);
    auto* grid = new QGridLayout(this);
    grid->addWidget(m_list, 0, 0);
    grid->addLayout(side, 0, 1);
    grid->addWidget(m_valueListOnly, 1, 0, 1, 2);
    grid->addWidget(buttons, 2, 0, 1, 2);
    glossan_dialog(this, "IDD_DBVALUE");

    connect(m_valueListOnly, &QCheckBox::toggled, this, &CDbValueDlg::UpdateOk);
    UpdateOk();
}

QStringList CDbValueDlg::Items() const
{
    QStringList items;
    for (int row = 0; row < m_list->count(); ++row)
        items << m_list->item(row)->text();
    return items;
}

bool CDbValueDlg::ValueListOnly() const
{
    return m_valueListOnly->isChecked();
}

void CDbValueDlg::AddItem()
{
    CDbValueNameDlg dialog(this, m_kind, Items());
    if (dialog.exec() == QDialog::Accepted) m_list->addItem(dialog.Name());
    UpdateOk();
}

void CDbValueDlg::UpdateOk()
{
    m_ok->setEnabled(!ValueListOnly() || m_list->count() > 0);
}

CDbValueNameDlg::CDbValueNameDlg(QWidget* parent, ColumnKind kind, const QStringList& existing)
    : CNameDlg(parent, {.title = glossan_string("ids_enum"),
                        .maxLength = 259,
                        .isTaken = [existing](const QString& item) { return existing.contains(item); }}),
      m_kind(kind)
{
}

void CDbValueNameDlg::accept()
{
    const bool isValid = Guarded([this] {
        ParseCellValue(m_kind, Name());
        if (!IsValidValueItem(Name())) throw Failure("ids_dbvalueitem");
    });
    isValid ? CNameDlg::accept() : findChild<QLineEdit*>()->setFocus(Qt::TabFocusReason);
}
