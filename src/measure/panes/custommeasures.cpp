/*
 * Lets the user edit a set of calculated measures: a list, and beside it the settings and the
 * script of the row that is selected. A row of the list is an index into the calculations of the
 * definition set, in the same order. The boxes for column and object work alike: their indexes are
 * looked up in lists that are built anew from the set, so Fill has to run after a change of the
 * set before such an index is used. Settings go through Change, which refuses a second measure for
 * the same column and object, while the text of a script is written straight into the selected
 * calculation.
 */
#include "measure/panes/custommeasures.h"

#include "measure/custom/luabridge.h"
#include "measure/document/measuredoc.h"
#include "measure/panes/customobjecttype.h"
#include "measure/panes/customscript.h"
#include "measure/panes/customscriptedit.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"

#include <QComboBox>
#include <QFileDialog>
#include <QGridLayout>
#include <QLabel>
#include <QSplitter>
#include <QStackedWidget>

using namespace Qt::StringLiterals;

namespace {

constexpr const char* kTypes[] = {"ids_real",  "ids_sheet5", "ids_angle", "ids_sheet4",
                                  "ids_perct", "ids_bool",   "ids_str"}; // by CustomValueKind

// What there can be measures for, in the order of the list to choose from.
struct MeasureTarget {
    MeasureMode mode;
    QByteArray guid{}; // as in LuaCodeObject
    QString name;
};

// The order counts, since an index of the object box is looked up here again: drawn modes first,
// then own kinds, then own rows. With 10 modes and 2 own kinds, the first own row has index 12.
std::vector<MeasureTarget> TargetsOf(const DefinitionSet& set)
{
    std::vector<MeasureTarget> targets;
    for (MeasureMode mode : CalculatedModes())
        targets.push_back({mode, {}, MeasureModeName(mode)});
    for (const CustomObjectType& type : set.objectTypes)
        targets.push_back({MeasureMode::CustomObject, type.guid, type.name});
    for (const CustomRowType& row : set.rows)
        targets.push_back({MeasureMode::None, row.guid, glossan_string("ids_ownrow", {row.name})});
    return targets;
}

// Mode and guid must both match, because all own kinds share CustomObject and all own rows share
// None. Without a match the result is the size of the list. Fill uses it as an index, so the
// target of each calculation has to be in the set.
int FindTarget(const std::vector<MeasureTarget>& targets, const LuaCodeObject& measure)
{
    const auto found = std::ranges::find_if(targets, [&](const MeasureTarget& each) {
        return each.mode == measure.target && each.guid == measure.targetGuid;
    });
    return int(found - targets.begin());
}

// Built-in columns come first, and only those with a calculated kind. An own column has number 0
// and its guid, so the guid has to be looked at before the number, as UsualKind does.
std::vector<ListColumn> ColumnsOf(const DefinitionSet& set)
{
    std::vector<ListColumn> columns;
    for (int number = 0; number < ListColumn::BuiltInCount; ++number)
        if (BuiltInColumns()[size_t(number)].calculated) columns.push_back({number});
    for (const CustomColumnType& column : set.columns)
        columns.push_back({0, column.guid});
    return columns;
}

CustomValueKind UsualKind(const ListColumn& column)
{
    if (!column.guid.isEmpty()) return CustomValueKind::Real;
    return BuiltInColumns()[size_t(column.number)].calculated.value_or(CustomValueKind::Real);
}

// The column with a name; where there is none, it is added.
ListColumn NeedColumn(DefinitionSet& set, const QString& name)
{
    // The comparison is exact, so upper and lower case matter. Built-in columns are tried first
    // and win over an own one with the same caption.
    for (const ListColumn& column : ColumnsOf(set))
        if (set.Caption(column) == name) return column;
    set.AddColumn(name);
    // Relies on AddColumn putting the new column at the end.
    return {0, set.columns.back().guid};
}

// Keeps the order of the selection and its duplicates: two selected polygons give two entries,
// which OnNewKind then offers as two members. The document may be null, which counts as nothing
// selected.
std::vector<MeasureMode> ModesOfSelected(const CMeasureDoc* document)
{
    std::vector<MeasureMode> modes;
    if (!document) return modes;
    for (const Mobj* object : document->Selected())
        if (std::ranges::find(CalculatedModes(), object->GetMeasureMode()) != CalculatedModes().end())
            modes.push_back(object->GetMeasureMode());
    return modes;
}

} // namespace

CMeasuresPage::CMeasuresPage(Measuring& measuring, DefinitionSet& definitions, const CMeasureDoc* document)
    : m_measuring(measuring), m_definitions(definitions), m_drawn(ModesOfSelected(document)),
      m_list(
          new CListCtrlCy({glossan_string("ids_column"), glossan_string("ids_cobject"), glossan_string("ids_type")})),
      m_editor(new QStackedWidget), m_column(new QComboBox), m_target(new QComboBox), m_type(new QComboBox),
      m_script(new CScriptEdit(measuring, definitions, document)), m_delete(new QPushButton(u"&Delete"_s))
{
    auto* split = new QSplitter;
    split->addWidget(MakeList());
    split->addWidget(m_editor);
    // ShowSelected switches between these two by number: the settings must be page 0 and the hint
    // page 1.
    m_editor->addWidget(MakeSettings());
    m_editor->addWidget(MakeHint());
    split->setStretchFactor(1, 1);
    split->setChildrenCollapsible(false);
    const int character = fontMetrics().averageCharWidth();
    split->setSizes({character * 50, character * 130});
    (new QVBoxLayout(this))->addWidget(split);

    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CMeasuresPage::ShowSelected);
    // Qt emits activated only for a choice by the user, not for setCurrentIndex. So ShowSelected
    // can set the boxes without UseSettings writing them back.
    for (QComboBox* each : {m_column, m_target, m_type})
        connect(each, &QComboBox::activated, this, [this] { Guarded([this] { UseSettings(); }); });
    connect(m_script, &CScriptEdit::Changed, this, [this] {
        LuaCodeObject* measure = Selected();
        if (!measure) return;
        measure->code = m_script->Code();
        if (measure->code.isEmpty()) measure->code = "\n"; // without any, Tidy would drop it
    });
}

// Without autoDefault, Enter elsewhere in a dialog doesn't press the button. The handlers can
// throw a Failure, and Qt doesn't support exceptions that leave a slot, so each press runs within
// Guarded.
QPushButton* CMeasuresPage::Bind(QPushButton* button, void (CMeasuresPage::*pressed)())
{
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, [=, this] { Guarded([&] { (this->*pressed)(); }); });
    return button;
}

QWidget* CMeasuresPage::MakeList()
{
    m_list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto* work = new QHBoxLayout;
    work->addWidget(Bind(new QPushButton(u"&Add..."_s), &CMeasuresPage::OnAdd));
    work->addWidget(Bind(m_delete, &CMeasuresPage::OnDelete));
    work->addStretch();
    auto* part = new QWidget;
    auto* layout = new QVBoxLayout(part);
    layout->setContentsMargins({});
    layout->addWidget(m_list);
    layout->addLayout(work);
    return part;
}

QWidget* CMeasuresPage::MakeSettings()
{
    // The index in this box is cast to CustomValueKind and back, so the items must keep the order
    // of the enumeration.
    for (const char* key : kTypes)
        m_type->addItem(glossan_string(key));
    const struct {
        QString text;
        QComboBox* box;
        QPushButton* beside;
    } rows[] = {
        {u"&Column:"_s, m_column, nullptr},
        {u"O&bject:"_s, m_target, Bind(new QPushButton(u"&New Kind..."_s), &CMeasuresPage::OnNewKind)},
        {u"&Type:"_s, m_type, Bind(new QPushButton(u"&Open Script..."_s), &CMeasuresPage::OnOpenScript)},
    };
    auto* part = new QWidget;
    auto* grid = new QGridLayout(part);
    grid->setContentsMargins({});
    grid->setColumnStretch(1, 1);
    for (int row = 0; const auto& [text, box, beside] : rows) {
        auto* label = new QLabel(text);
        label->setBuddy(box);
        grid->addWidget(label, row, 0);
        // A box without a button beside it takes the button's column as well.
        grid->addWidget(box, row, 1, 1, beside ? 1 : 2);
        if (beside) grid->addWidget(beside, row, 2);
        ++row;
    }
    // The rows 0 to 2 are taken by now, so rowCount gives 3 and the script goes below them over
    // the full width.
    grid->addWidget(m_script, grid->rowCount(), 0, 1, 3);
    return part;
}

QWidget* CMeasuresPage::MakeHint()
{
    auto* hint = new QLabel(glossan_string("ids_measurehint"));
    hint->setWordWrap(true);
    hint->setAlignment(Qt::AlignCenter);
    hint->setMargin(hint->fontMetrics().height() * 2);
    return hint;
}

// Kinds, columns and rows of the user can have changed while the page was hidden, so all is built
// anew. No selection is a negative row, which becomes 0: the first measure is then selected if
// there is one.
void CMeasuresPage::showEvent(QShowEvent* event)
{
    Fill(std::max(0, m_list->CurrentRow()));
    QWidget::showEvent(event);
}

// Null if no row is selected. The pointer goes into the vector of calculations, so it must not be
// kept when measures are added or erased or the set is replaced. Several callers use it unchecked:
// without a selection the delete button is disabled and the page with the settings is hidden.
LuaCodeObject* CMeasuresPage::Selected()
{
    const int row = m_list->CurrentRow();
    return row < 0 ? nullptr : &m_definitions.calculations[size_t(row)];
}

void CMeasuresPage::Fill(int selected)
{
    const std::vector<MeasureTarget> targets = TargetsOf(m_definitions);
    m_target->clear();
    for (const MeasureTarget& each : targets)
        m_target->addItem(each.name);
    m_column->clear();
    for (const ListColumn& each : ColumnsOf(m_definitions))
        m_column->addItem(m_definitions.Caption(each));

    // Clearing and selecting would otherwise call ShowSelected while the list is only partly
    // filled. It is called once at the end instead.
    const QSignalBlocker blocker(m_list);
    m_list->clear();
    for (const LuaCodeObject& each : m_definitions.calculations) {
        const QString& target = targets[size_t(FindTarget(targets, each))].name;
        m_list->addTopLevelItem(
            new QTreeWidgetItem({m_definitions.Caption(each.column), target, m_type->itemText(int(each.kind))}));
    }
    // With an empty list, row 0 is not below the count of 0: nothing is selected, and ShowSelected
    // turns to the hint.
    if (selected < m_list->topLevelItemCount()) m_list->SelectRow(selected);
    ShowSelected();
}

void CMeasuresPage::ShowSelected()
{
    const LuaCodeObject* measure = Selected();
    m_delete->setEnabled(measure);
    m_editor->setCurrentIndex(measure ? 0 : 1);
    if (!measure) return;
    const std::vector<ListColumn> columns = ColumnsOf(m_definitions);
    m_column->setCurrentIndex(int(std::ranges::find(columns, measure->column) - columns.begin()));
    m_target->setCurrentIndex(FindTarget(TargetsOf(m_definitions), *measure));
    m_type->setCurrentIndex(int(measure->kind));
    // Doesn't come back as a change: the script editor blocks its signals while it takes over a
    // text.
    m_script->Edit(*measure);
}

// Works on a copy, so the measure stays as it was if Change refuses the new settings.
void CMeasuresPage::UseSettings()
{
    LuaCodeObject changed = *Selected();
    const MeasureTarget target = TargetsOf(m_definitions)[size_t(m_target->currentIndex())];
    const ListColumn column = ColumnsOf(m_definitions)[size_t(m_column->currentIndex())];
    // Only a script that the user has not touched is exchanged for the one of the new target. From
    // a polygon to an own row, "return 0" becomes the loop that sums up areas; an edited script
    // stays.
    if (changed.code == StartOfScript(changed.target).code) changed.code = StartOfScript(target.mode).code;
    changed.target = target.mode;
    changed.targetGuid = target.guid;
    // Has to come before the new column is assigned, as it compares with the old one. The type box
    // counts only while the column stays; another column brings its usual kind.
    changed.kind = column == changed.column ? CustomValueKind(m_type->currentIndex()) : UsualKind(column);
    changed.column = column;
    Change(changed);
}

void CMeasuresPage::Change(const LuaCodeObject& changed)
{
    // A match with the same guid is the measure itself, as when only its type has changed.
    const LuaCodeObject* same = m_definitions.FindCalculation(changed.target, changed.targetGuid, changed.column);
    const bool isFree = !same || same->guid == changed.guid;
    if (isFree) *Selected() = changed;
    // Also needed when the change is refused, since the boxes still show what the user chose and
    // must go back to the stored settings. Hence the exception comes last.
    Fill(m_list->CurrentRow());
    if (!isFree) throw Failure("ids_sameluaerr");
}

// For the first kind of object that has no such measure yet, beginning with what is selected on the image.
void CMeasuresPage::OnAdd()
{
    const auto name = AskName(this, {.title = u"New Measure"_s, .label = u"&Name:"_s, .maxLength = 127});
    if (!name) return;
    // All is done on a copy: if the search for a target fails, the column that NeedColumn may have
    // added is dropped with it.
    DefinitionSet set = m_definitions;
    const ListColumn column = NeedColumn(set, *name);
    std::vector<MeasureTarget> targets = TargetsOf(set);
    const MeasureMode usual = m_drawn.empty() ? MeasureMode::Polygon : m_drawn.front();
    // Begins the search at the usual mode and goes on in a circle. From modes A, B, C with B as
    // the usual one, the order becomes B, C, own kinds, own rows, A.
    std::ranges::rotate(targets, std::ranges::find(targets, usual, &MeasureTarget::mode));
    const auto target = std::ranges::find_if(
        targets, [&](const MeasureTarget& each) { return !set.FindCalculation(each.mode, each.guid, column); });
    if (target == targets.end()) throw Failure("ids_sameluaerr");
    set.AddCalculation({.kind = UsualKind(column),
                        .guid = {},
                        .code = StartOfScript(target->mode).code,
                        .column = column,
                        .target = target->mode,
                        .targetGuid = target->guid});
    m_definitions = std::move(set);
    Fill(int(m_definitions.calculations.size()) - 1);
    // After Fill, which has loaded the new measure into the editor: Start sets the text again to
    // mark the part to be replaced and to put the cursor there.
    m_script->Start(target->mode);
}

// With the last measure for it goes an own column: it would be empty for ever.
void CMeasuresPage::OnDelete()
{
    // A copy, because the measure that it belongs to is erased below while the column is still
    // needed.
    const ListColumn column = Selected()->column;
    if (!AskYesNo(this, glossan_string("ids_deletemeasure", {m_definitions.Caption(column)}))) return;
    const int row = m_list->CurrentRow();
    m_definitions.calculations.erase(m_definitions.calculations.begin() + row);
    if (std::ranges::find(m_definitions.calculations, column, &LuaCodeObject::column) ==
        m_definitions.calculations.end())
        std::erase_if(m_definitions.columns, [&](const CustomColumnType& each) { return each.guid == column.guid; });
    m_definitions.Tidy();
    // The next measure moves up into the selection, or the previous one if the last was deleted.
    // Of 3 measures with row 2 deleted, min(2, 1) selects row 1; if none is left, -1 becomes 0.
    Fill(std::max(0, std::min(row, int(m_definitions.calculations.size()) - 1)));
}

// An own kind of object, of which the selected measure is then.
void CMeasuresPage::OnNewKind()
{
    if (CAddMeatypeDlg(this, m_definitions, m_drawn).exec() != QDialog::Accepted) return;
    // Asked only after the dialog, which replaces the whole set when it is accepted and so would
    // leave an earlier pointer dangling.
    LuaCodeObject changed = *Selected();
    changed.target = MeasureMode::CustomObject;
    changed.targetGuid = m_definitions.objectTypes.back().guid;
    Change(changed);
}

void CMeasuresPage::OnOpenScript()
{
    const QString path =
        QFileDialog::getOpenFileName(this, {}, {}, u"Lua (*.lua);;%1 (*)"_s.arg(glossan_string("ids_allfiles")));
    if (path.isEmpty()) return;
    Selected()->code = ReadScriptFile(path);
    // Brings the text into the editor, and with it the new result.
    ShowSelected();
}

// Those that are stored already may lack what they need on this machine: they don't keep the user from the rest.
void CMeasuresPage::CheckScripts()
{
    const auto& stored = m_measuring.Definitions().Get().calculations;
    for (int row = 0; const LuaCodeObject& each : m_definitions.calculations) {
        const auto before = std::ranges::find(stored, each.guid, &LuaCodeObject::guid);
        // True for a new measure, whose guid is not among the stored ones, and for one whose
        // script differs from the stored text. A change of column or type alone leads to no check.
        if (before == stored.end() || before->code != each.code) {
            // Before the checks, so that the measure at fault is the one on display when a Failure
            // leaves the loop.
            m_list->SelectRow(row);
            if (!each.code.contains("main")) throw Failure("ids_nomain");
            CheckScript(each.code);
        }
        ++row;
    }
}
