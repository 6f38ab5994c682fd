#include "database/dbcolumndlg.h"

#include "database/core/celltext.h"
#include "database/dbvaluedlg.h"
#include "platform/glossan/glossan.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>

using namespace Qt::StringLiterals;

namespace {
constexpr int kDecimalsAtFirst = 2;

template <class Field> Field* Named(Field* field, const char* name)
{
    field->setObjectName(QLatin1String(name));
    return field;
}
} // namespace

CDbColumnDlg::CDbColumnDlg(QWidget* parent, ColumnList columns, int position, Table table)
    : QDialog(parent), m_columns(std::move(columns)), m_position(position),
      m_column(position == kNewColumn ? ColumnConfig() : m_columns[position]), m_id(Named(new QLineEdit, "id")),
      m_caption(Named(new QLineEdit, "caption")), m_kind(Named(new QComboBox, "kind")),
      m_default(Named(new QComboBox, "default")),
      m_decimals(Named(new CNumEdit(0, kMaxDecimals, CNumEdit::Policy::Refuse), "decimals")),
      m_indexed(Named(new QCheckBox(u"Create inde&x to speed up searches and sort"_s), "indexed"))
{
    setWindowTitle(u"Column"_s);
    MakeControls();
    glossan_dialog(this, "IDD_DBCOLUMN");
    ShowColumn();

    const bool isSettled = IsFixed() || (position != kNewColumn && table == Table::Exists);
    m_id->setEnabled(!isSettled);
    m_kind->setEnabled(!isSettled);
    connect(m_id, &QLineEdit::textChanged, this, &CDbColumnDlg::UpdateControls);
    connect(m_kind, &QComboBox::currentIndexChanged, this, &CDbColumnDlg::UpdateControls);
    UpdateControls();
    position == kNewColumn ? m_id->setFocus() : m_ok->setFocus();
}

void CDbColumnDlg::MakeControls()
{
    for (ColumnKind kind : kColumnKinds)
        m_kind->addItem(GetColumnKindText(kind), int(kind));
    m_default->setEditable(true);
    m_default->setInsertPolicy(QComboBox::NoInsert);
    m_default->setCompleter(nullptr);
    m_default->addItem(u"[%1]"_s.arg(glossan_string("ids_lastinput")));
    m_decimals->SetFailureKeys("ids_outofrange", "ids_integerinvalid");
    m_decimals->findChild<QLineEdit*>()->setMaxLength(2);

    auto* form = new QFormLayout(this);
    form->addRow(u"&ID:"_s, m_id);
    form->addRow({}, new QLabel(u"Alphabets (A~Z, a~z) or digits (0~9); cannot begin width digits."_s));
    form->addRow(u"Display &name:"_s, m_caption);
    auto* kindRow = new QHBoxLayout;
    auto* kindLabel = new QLabel(u"Data &type:"_s);
    kindLabel->setBuddy(m_kind);
    form->addRow(kindLabel, kindRow);
    kindRow->addWidget(m_kind, 1);
    m_define = AddButton(*kindRow, "define", u"&Define..."_s, [this] { OnDefineValues(); });
    form->addRow(u"Decimal &places:"_s, m_decimals);
    form->addRow(u"Default &value:"_s, m_default);
    form->addRow({}, m_indexed);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    m_ok = buttons->button(QDialogButtonBox::Ok);
    form->addRow(buttons);
    form->setSizeConstraint(QLayout::SetFixedSize);
}

void CDbColumnDlg::ShowColumn()
{
    m_id->setText(m_column.id);
    m_caption->setText(m_column.caption == m_column.id ? QString() : m_column.caption);
    m_kind->setCurrentIndex(std::max(0, m_kind->findData(int(m_column.kind))));
    m_decimals->SetValue(m_column.kind == KindDecimal ? m_column.decimals : kDecimalsAtFirst);
    m_indexed->setChecked(m_column.indexed);
    const bool hasDefault = !IsFixed() && IsTypedKind(m_column.kind);
    m_default->setCurrentIndex(hasDefault && m_column.defaultText == kLastInput ? 0 : -1);
    if (hasDefault && m_column.defaultText != kLastInput) m_default->setEditText(m_column.defaultText);
}

ColumnKind CDbColumnDlg::ChosenKind() const
{
    return ColumnKind(m_kind->currentData().toInt());
}

void CDbColumnDlg::UpdateControls()
{
    const ColumnKind kind = ChosenKind();
    m_define->setEnabled(!IsFixed() && IsTypedKind(kind));
    m_default->setEnabled(!IsFixed() && IsTypedKind(kind));
    m_indexed->setEnabled(!IsFixed() && kind != KindFile);
    m_decimals->setEnabled(kind == KindDecimal);
    m_ok->setEnabled(!m_id->isEnabled() || IsValidDbIdentifier(m_id->text().trimmed()));
}

void CDbColumnDlg::OnDefineValues()
{
    CDbValueDlg dialog(this, ChosenKind(), SplitValueList(m_column.valueList), m_column.valueListOnly);
    if (dialog.exec() != QDialog::Accepted) return;
    m_column.valueList = JoinValueList(dialog.Items());
    m_column.valueListOnly = dialog.ValueListOnly();
}

void CDbColumnDlg::RefuseIfTaken(QString ColumnConfig::*name, QWidget& field, const char* key) const
{
    for (int other = 0; other < int(m_columns.size()); ++other)
        if (other != m_position && (m_columns[other].*name).compare(m_column.*name, Qt::CaseInsensitive) == 0) {
            field.setFocus(Qt::TabFocusReason);
            throw Failure(key);
        }
}

void CDbColumnDlg::ReadNames()
{
    if (m_id->isEnabled()) m_column.id = m_id->text().trimmed();
    RefuseIfTaken(&ColumnConfig::id, *m_id, "ids_errsameid");
    const QString caption = m_caption->text().trimmed();
    m_column.caption = caption.isEmpty() ? m_column.id : caption;
    RefuseIfTaken(&ColumnConfig::caption, *m_caption, "ids_errsamename");
}

// It may have been defined for another data type, or for more decimal places.
void CDbColumnDlg::ReadValueList()
{
    if (!IsTypedKind(m_column.kind)) {
        m_column.valueList.clear();
        m_column.valueListOnly = false;
    }
    QStringList items = SplitValueList(m_column.valueList);
    for (QString& item : items) {
        item = WithPoint(m_column.kind, item);
        if (FitsColumn(m_column, item)) continue;
        m_define->setFocus();
        throw Failure("ids_dblistvalue", {item});
    }
    m_column.valueList = JoinValueList(items);
}

void CDbColumnDlg::ReadDefault()
{
    const QString text = WithPoint(m_column.kind, m_default->currentText().trimmed());
    const bool isLastInput = !IsTypedKind(m_column.kind) || text == m_default->itemText(0);
    m_column.defaultText = isLastInput ? kLastInput : text;
    if (isLastInput || text.isEmpty()) return;
    m_default->setFocus(); // for a refusal
    ParseCellValue(m_column.kind, text);
    if (m_column.valueListOnly && !SplitValueList(m_column.valueList).contains(text)) throw Failure("ids_inputv");
}

void CDbColumnDlg::accept()
{
    Guarded([this] {
        ReadNames();
        if (!IsFixed()) {
            if (m_kind->isEnabled()) m_column.kind = ChosenKind();
            if (m_column.kind == KindDecimal) m_column.decimals = int(m_decimals->Commit());
            ReadValueList();
            ReadDefault();
            m_column.indexed = m_column.kind != KindFile && m_indexed->isChecked();
        }
        QDialog::accept();
    });
}
