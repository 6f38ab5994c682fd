/*
 * Lists the user's calculations, each a script that fills one column for one kind of object, and
 * lets him add and delete them. The list dialog works on its own copy of the definitions, and the
 * dialog for a new calculation adds straight to that copy. In the latter, the entries of the
 * column and target boxes run in parallel with vectors of what they stand for, so that a box index
 * leads back to a column or a target.
 */
#include "measure/panes/luamandlg.h"

#include "measure/custom/luabridge.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/filedialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>

using namespace Qt::StringLiterals;

namespace {

// By CustomValueKind.
constexpr const char* kKindNames[] = {"ids_real",  "ids_sheet5", "ids_angle", "ids_sheet4",
                                      "ids_perct", "ids_bool",   "ids_str"};

// The mode tells where the guid belongs: CustomObject means an own object type, None an own row of
// the list; other modes need no guid. A guid has to exist in these definitions, as the result of
// the search is used unchecked.
QString TargetName(const DefinitionSet& definitions, MeasureMode mode, const QByteArray& guid)
{
    if (mode == MeasureMode::CustomObject) return definitions.FindCustomObjectType(guid)->name;
    if (mode == MeasureMode::None) return std::ranges::find(definitions.rows, guid, &CustomRowType::guid)->name;
    return MeasureModeName(mode);
}

QComboBox* AddBox(QFormLayout& form, const char* name, const QString& label)
{
    auto* box = new QComboBox;
    box->setObjectName(QLatin1String(name));
    box->setMaxVisibleItems(20);
    form.addRow(label, box);
    return box;
}

} // namespace

CLuamanDlg::CLuamanDlg(QWidget* parent, CustomDefinitions& definitions)
    : CDefinitionsDlg(parent, definitions, u"Custom"_s, {"ids_column", "ids_cobject", "ids_type"})
{
    glossan_dialog(this, "IDD_LUAMAN");
    FillList();
}

// One row for each calculation, in the same order. OnDelete relies on that when it takes the row
// as an index.
std::vector<QStringList> CLuamanDlg::Rows() const
{
    std::vector<QStringList> rows;
    for (const LuaCodeObject& each : m_copy.calculations)
        rows.push_back({m_copy.Caption(each.column), TargetName(m_copy, each.target, each.targetGuid),
                        glossan_string(kKindNames[size_t(each.kind)])});
    return rows;
}

// Centred, all but the first column.
void CLuamanDlg::FillList()
{
    CDefinitionsDlg::FillList();
    QList<QTreeWidgetItem*> rows{m_list->headerItem()};
    for (int row = 0; row < m_list->topLevelItemCount(); ++row)
        rows << m_list->topLevelItem(row);
    for (QTreeWidgetItem* row : rows)
        for (int column = 1; column < m_list->columnCount(); ++column)
            row->setTextAlignment(column, Qt::AlignCenter);
}

void CLuamanDlg::OnAdd()
{
    // The result of exec() isn't needed: the dialog has added the calculation to m_copy by the
    // time it is accepted, and changes nothing when cancelled.
    CLuaDlg(this, m_copy).exec();
}

void CLuamanDlg::OnDelete(size_t row)
{
    if (AskYesNo(this, glossan_string("ids_deleteitem")))
        m_copy.calculations.erase(m_copy.calculations.begin() + ptrdiff_t(row));
}

CLuaDlg::CLuaDlg(QWidget* parent, DefinitionSet& definitions)
    : QDialog(parent), m_definitions(definitions), m_file(new CPathEdit(CPathEdit::Kind::OpenFile))
{
    setWindowTitle(u"Custom"_s);
    auto* form = new QFormLayout(this);
    m_column = AddBox(*form, "column", u"&Column:"_s);
    m_target = AddBox(*form, "target", u"O&bject:"_s);
    m_kind = AddBox(*form, "kind", u"&Type:"_s);
    m_file->SetFilter(FileType{glossan_string("ids_luafiles"), u"lua"_s}.Filter());
    m_file->setMinimumWidth(fontMetrics().averageCharWidth() * 55);
    form->addRow(u"Co&de:"_s, m_file);
    QDialogButtonBox* buttons = MakeOkCancel(this);
    m_ok = buttons->button(QDialogButtonBox::Ok);
    form->addRow(buttons);
    glossan_dialog(this, "IDD_LUA");

    // The boxes are filled before the signals are connected. FillColumns ends with index -1, which
    // OnColumnChosen would use as an index into m_columns.
    FillColumns();
    FillTargets();
    for (const char* key : kKindNames)
        m_kind->addItem(glossan_string(key));
    connect(m_column, &QComboBox::currentIndexChanged, this, &CLuaDlg::OnColumnChosen);
    connect(m_file, &CPathEdit::Changed, this, &CLuaDlg::EnableOk);
    EnableOk();
}

void CLuaDlg::FillColumns()
{
    // Of the built-in columns only those with a calculated kind are offered. OnColumnChosen relies
    // on this when it dereferences that kind.
    for (int number = 0; number < ListColumn::BuiltInCount; ++number)
        if (BuiltInColumns()[size_t(number)].calculated) m_columns.push_back({number});
    for (const CustomColumnType& custom : m_definitions.columns)
        m_columns.push_back({0, custom.guid});
    for (const ListColumn& column : m_columns)
        m_column->addItem(m_definitions.Caption(column));
    // The first addItem has selected an entry by itself. This undoes it, so that the user has to
    // choose a column before OK is enabled.
    m_column->setCurrentIndex(-1);
}

void CLuaDlg::FillTargets()
{
    for (MeasureMode mode : CalculatedModes())
        m_targets.push_back({mode});
    for (const CustomObjectType& type : m_definitions.objectTypes)
        m_targets.push_back({MeasureMode::CustomObject, type.guid});
    // An own row has no measure mode; None together with its guid stands for it, as TargetName
    // expects.
    for (const CustomRowType& row : m_definitions.rows)
        m_targets.push_back({MeasureMode::None, row.guid});
    for (const auto& [mode, guid] : m_targets) {
        m_target->addItem(TargetName(m_definitions, mode, guid));
        // Line is preselected, as the entry just added.
        if (mode == MeasureMode::Line) m_target->setCurrentIndex(m_target->count() - 1);
    }
}

void CLuaDlg::OnColumnChosen(int index)
{
    const auto& [number, guid] = m_columns[size_t(index)];
    // Suggests a type that the user may still change. An empty guid marks a built-in column, which
    // brings its own kind; an own column starts with Real. The cast works because the box lists
    // the kinds in the order of CustomValueKind.
    m_kind->setCurrentIndex(int(guid.isEmpty() ? *BuiltInColumns()[size_t(number)].calculated : CustomValueKind::Real));
    EnableOk();
}

void CLuaDlg::EnableOk()
{
    m_ok->setEnabled(m_column->currentIndex() >= 0 && !m_file->Path().isEmpty());
}

void CLuaDlg::accept()
{
    Guarded([this] {
        // A Failure is caught here, before QDialog::accept is reached, so the dialog stays open
        // with its entries. Other exceptions go on to Guarded.
        try {
            AddCalculation();
            QDialog::accept();
        } catch (const Failure& refusal) { // the user goes on in the dialog, so this is no warning
            ShowMessage(this, FailureText(refusal));
        }
    });
}

void CLuaDlg::AddCalculation()
{
    if (m_column->currentIndex() < 0) throw Failure("ids_errnullname");
    // Done before the file is read, so that after a failure the user is back at the path.
    m_file->setFocus();
    const QByteArray code = ReadScriptFile(m_file->Path());
    // Reading and checking both come before the definitions are changed, so a script that is
    // refused leaves them as they were.
    CheckScript(code);
    const auto& [mode, guid] = m_targets[size_t(m_target->currentIndex())];
    m_definitions.AddCalculation({.kind = CustomValueKind(m_kind->currentIndex()),
                                  .guid = {},
                                  .code = code,
                                  .column = m_columns[size_t(m_column->currentIndex())],
                                  .target = mode,
                                  .targetGuid = guid});
}
