/*
 * Lets the user edit custom object types, columns and rows as lists, and pick the members of a new
 * object type. The list dialogs for definitions show and change m_copy, which the inherited accept
 * stores, so cancelling drops the edits. The base class calls OnAdd or OnDelete and then FillList,
 * which reads Rows again; a row number therefore has to equal the index in the vector behind it.
 */
#include "measure/panes/customtypedlgs.h"

#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QHeaderView>
#include <QListWidget>

using namespace Qt::StringLiterals;

namespace {

constexpr int kMaxNameLength = 127;

template <class Record> std::vector<QStringList> NamesOf(const std::vector<Record>& records)
{
    std::vector<QStringList> rows;
    for (const Record& record : records)
        rows.push_back({record.name});
    return rows;
}

// Needs an index below the size. The later items move down by one and keep their order, so the
// rows of the refilled list match the vector again.
template <class Item> void EraseAt(std::vector<Item>& items, size_t index)
{
    items.erase(items.begin() + ptrdiff_t(index));
}

} // namespace

// ---- Object types

CMeatypeDlg::CMeatypeDlg(QWidget* parent, CustomDefinitions& definitions)
    : CDefinitionsDlg(parent, definitions, u"Object"_s, {"ids_name", "ids_type"})
{
    m_list->header()->setSectionResizeMode(0, QHeaderView::Interactive);
    m_list->setColumnWidth(0, m_list->minimumWidth() * 3 / 10);
    glossan_dialog(this, "IDD_MEATYPE");
    FillList();
}

std::vector<QStringList> CMeatypeDlg::Rows() const
{
    std::vector<QStringList> rows;
    for (const CustomObjectType& type : m_copy.objectTypes) {
        QStringList members;
        for (MeasureMode mode : type.members)
            members << MeasureModeName(mode);
        rows.push_back({type.name, members.join(u"; "_s)});
    }
    return rows;
}

void CMeatypeDlg::OnAdd()
{
    CAddMeatypeDlg dialog(this, m_definitions.Get());
    if (dialog.exec() == QDialog::Accepted) m_copy.AddObjectType(dialog.Name(), dialog.Members());
}

void CMeatypeDlg::OnDelete(size_t row)
{
    EraseAt(m_copy.objectTypes, row);
}

CAddMeatypeDlg::CAddMeatypeDlg(QWidget* parent, const DefinitionSet& definitions)
    : CListEditDlg(parent, u"Object"_s, {}), m_definitions(definitions), m_name(new QLineEdit)
{
    auto* form = new QFormLayout;
    form->addRow(u"&Name:"_s, m_name);
    m_layout->insertLayout(0, form);
    m_name->setFocus();
    glossan_dialog(this, "IDD_ADDMEATYPE");
    // A new name leaves the number of rows as it is, so the base FillList returns early and only
    // the OK button is evaluated again.
    connect(m_name, &QLineEdit::textChanged, this, &CAddMeatypeDlg::FillList);
    FillList();
}

QString CAddMeatypeDlg::Name() const
{
    return m_name->text().trimmed();
}

std::vector<QStringList> CAddMeatypeDlg::Rows() const
{
    std::vector<QStringList> rows;
    for (MeasureMode mode : m_members)
        rows.push_back({MeasureModeName(mode)});
    return rows;
}

void CAddMeatypeDlg::OnAdd()
{
    CLuaobjDlg dialog(this);
    if (dialog.exec() == QDialog::Accepted) m_members.push_back(dialog.Mode());
}

void CAddMeatypeDlg::OnDelete(size_t row)
{
    EraseAt(m_members, row);
}

void CAddMeatypeDlg::FillList()
{
    CListEditDlg::FillList();
    // A name of blanks counts as none, as Name trims it. The button turns on with the second
    // member and off again when a deletion leaves one.
    m_ok->setEnabled(!Name().isEmpty() && m_members.size() >= 2);
}

void CAddMeatypeDlg::accept()
{
    // A taken name leaves the dialog open with its members intact, and the focus goes to where the
    // name can be changed.
    if (!m_definitions.IsObjectTypeNameTaken(Name())) return QDialog::accept();
    m_name->setFocus();
    ShowMessage(this, glossan_string("ids_errsamename"));
}

CLuaobjDlg::CLuaobjDlg(QWidget* parent) : QDialog(parent), m_list(new QListWidget)
{
    setWindowTitle(u"Object"_s);
    for (MeasureMode mode : CalculatedModes()) {
        m_list->addItem(MeasureModeName(mode));
        // Selects a row from the start, as Mode uses the current row as an index and a list
        // without one gives -1.
        if (mode == MeasureMode::Line) m_list->setCurrentRow(m_list->count() - 1);
    }
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(m_list);
    layout->addWidget(MakeOkCancel(this));
    resize(fontMetrics().averageCharWidth() * 50, fontMetrics().height() * 26);
    glossan_dialog(this, "IDD_LUAOBJ");
    connect(m_list, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
}

MeasureMode CLuaobjDlg::Mode() const
{
    // Works because the constructor adds the modes in the order of CalculatedModes, without
    // leaving any out.
    return CalculatedModes()[size_t(m_list->currentRow())];
}

// ---- Columns

CColtypeDlg::CColtypeDlg(QWidget* parent, CustomDefinitions& definitions)
    : CDefinitionsDlg(parent, definitions, u"Column"_s)
{
    glossan_dialog(this, "IDD_COLTYPE");
    FillList();
}

std::vector<QStringList> CColtypeDlg::Rows() const
{
    return NamesOf(m_copy.columns);
}

void CColtypeDlg::OnAdd()
{
    // Asks the copy rather than the stored definitions, so columns added or deleted since the
    // dialog opened are taken into account.
    const auto isTaken = [this](const QString& name) { return m_copy.IsColumnNameTaken(name); };
    if (const auto name = AskName(this, {.maxLength = kMaxNameLength, .isTaken = isTaken})) m_copy.AddColumn(*name);
}

void CColtypeDlg::OnDelete(size_t row)
{
    EraseAt(m_copy.columns, row);
}

// ---- Rows

CRowtypeDlg::CRowtypeDlg(QWidget* parent, CustomDefinitions& definitions)
    : CDefinitionsDlg(parent, definitions, u"Row"_s)
{
    glossan_dialog(this, "IDD_ROWTYPE");
    FillList();
}

std::vector<QStringList> CRowtypeDlg::Rows() const
{
    return NamesOf(m_copy.rows);
}

void CRowtypeDlg::OnAdd()
{
    const auto isTaken = [this](const QString& name) { return m_copy.IsRowNameTaken(name); };
    if (const auto name = AskName(this, {.maxLength = kMaxNameLength, .isTaken = isTaken})) m_copy.AddRow(*name);
}

void CRowtypeDlg::OnDelete(size_t row)
{
    EraseAt(m_copy.rows, row);
}
