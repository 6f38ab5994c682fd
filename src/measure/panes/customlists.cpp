/*
 * Builds the lists in which kinds of objects, columns and rows are added, renamed and deleted. One
 * widget template does the work for all three; small overloads for each record type supply the
 * texts of a row and the way to add a record. Each list changes the caller's DefinitionSet
 * directly and is then filled again from it, so the set has to outlive the widget. Renaming and
 * deleting are first tried on a copy.
 */
#include "measure/panes/customlists.h"

#include "base/failure.h"
#include "measure/panes/customobjecttype.h"
#include "platform/glossan/glossan.h"
#include "widgets/dialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"

#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {

// ---- What differs between the lists

QStringList TextsOf(const CustomObjectType& type)
{
    QStringList members;
    for (MeasureMode mode : type.members)
        members << MeasureModeName(mode);
    return {type.name, members.join(u"; "_s)};
}

// Serves columns and rows; for a kind of object the overload above is the better match and adds
// the members.
template <class Record> QStringList TextsOf(const Record& record)
{
    return {record.name};
}

// Takes over the members of the given type, so that OnRename can add the same type again under
// another name.
void AddLike(const CustomObjectType& type, const QString& name, DefinitionSet& set)
{
    set.AddObjectType(name, type.members);
}

void AddLike(const CustomColumnType&, const QString& name, DefinitionSet& set)
{
    set.AddColumn(name);
}

void AddLike(const CustomRowType&, const QString& name, DefinitionSet& set)
{
    set.AddRow(name);
}

std::optional<QString> AskDefinitionName(QWidget* parent, const QString& title, const QString& name = {})
{
    constexpr int kLongest = 127;
    return AskName(parent, {.title = title, .label = u"&Name:"_s, .text = name, .maxLength = kLongest});
}

// The pointer is there just to choose the overload by its type, and is null in OnAdd.
void AskToAdd(QWidget* parent, const CustomObjectType*, DefinitionSet& set)
{
    CAddMeatypeDlg(parent, set).exec();
}

template <class Record> void AskToAdd(QWidget* parent, const Record*, DefinitionSet& set)
{
    if (const auto name = AskDefinitionName(parent, u"Add"_s)) AddLike(Record(), *name, set);
}

// ---- What they share

template <class Record> class DefinitionList : public QWidget {
public:
    using List = std::vector<Record> DefinitionSet::*;
    DefinitionList(DefinitionSet& set, List list, const QStringList& titles)
        : m_set(set), m_records(list), m_list(new CListCtrlCy(titles)), m_rename(new QPushButton(u"&Rename..."_s)),
          m_delete(new QPushButton(u"&Delete"_s))
    {
        auto* add = new QPushButton(u"&Add..."_s);
        auto* buttons = new QHBoxLayout;
        for (QPushButton* each : {add, m_rename, m_delete}) {
            // Otherwise Enter in the dialog could press one of these buttons instead of OK.
            each->setAutoDefault(false);
            buttons->addWidget(each);
        }
        buttons->addStretch();
        auto* layout = new QVBoxLayout(this);
        layout->addWidget(m_list, 1);
        layout->addLayout(buttons);

        const auto bind = [this](QPushButton* button, void (DefinitionList::*run)()) {
            // Each handler runs inside Guarded, so an exception in it doesn't travel through Qt's
            // event loop.
            connect(button, &QPushButton::clicked, this, [=, this] { Guarded([&] { (this->*run)(); }); });
        };
        bind(add, &DefinitionList::OnAdd);
        bind(m_rename, &DefinitionList::OnRename);
        bind(m_delete, &DefinitionList::OnDelete);
        // Goes through the button, because click does nothing while that is disabled.
        connect(m_list, &QTreeWidget::itemDoubleClicked, m_rename, &QPushButton::click);
        connect(m_list, &QTreeWidget::itemSelectionChanged, this, [this] { EnableButtons(); });
    }

protected:
    void showEvent(QShowEvent* event) override
    {
        // Filled at each showing, since another page may have changed the shared set in the
        // meantime.
        Fill();
        QWidget::showEvent(event);
    }

private:
    // Takes the set as a parameter, so that the same access works on m_set and on the trial
    // copies.
    std::vector<Record>& Records(DefinitionSet& set) const { return set.*m_records; }

    void Fill(int selected = -1)
    {
        m_list->clear();
        for (const Record& each : Records(m_set))
            m_list->addTopLevelItem(new QTreeWidgetItem(TextsOf(each)));
        if (selected >= 0) m_list->SelectRow(selected);
        // Clearing has removed the selection, and the buttons have to follow even if no row is
        // selected again.
        EnableButtons();
    }

    void EnableButtons()
    {
        m_rename->setEnabled(m_list->CurrentRow() >= 0);
        m_delete->setEnabled(m_list->CurrentRow() >= 0);
    }

    void OnAdd()
    {
        AskToAdd(this, static_cast<const Record*>(nullptr), m_set);
        // A new record is the last one. After a cancelled question the last row is selected as
        // well, and an empty list gives -1, which selects none.
        Fill(int(Records(m_set).size()) - 1);
    }

    // The new name has to be one with which it could be added.
    void OnRename()
    {
        // At least 0 here, because the button is enabled only with a current row; the index below
        // relies on that.
        const int row = m_list->CurrentRow();
        Record& record = Records(m_set)[size_t(row)];
        const auto name = AskDefinitionName(this, u"Rename"_s, record.name);
        if (!name) return;
        // The record is taken out of the copy first, so that its own old name can't stand in the
        // way of the new one. If adding throws, m_set is untouched.
        DefinitionSet others = m_set;
        Records(others).erase(Records(others).begin() + row);
        AddLike(record, *name, others);
        // Read back from the copy, so the name is exactly as adding stored it. The other fields of
        // the record stay, which keeps its identity for whatever refers to it.
        record.name = Records(others).back().name;
        Fill(row);
    }

    void OnDelete()
    {
        const int row = m_list->CurrentRow();
        DefinitionSet next = m_set;
        Records(next).erase(Records(next).begin() + row);
        // Tidy runs on the copy, and the calculations it removes are counted by the difference: 5
        // before and 3 after means that 2 would be lost. Only then is the user asked, and a no
        // leaves m_set as it was.
        next.Tidy();
        const size_t lost = m_set.calculations.size() - next.calculations.size();
        const QStringList loss{Records(m_set)[size_t(row)].name, QString::number(lost)};
        if (lost > 0 && !AskYesNo(this, glossan_string("ids_deleteused", loss))) return;
        m_set = std::move(next);
        // The next row moves up into the gap. After the last of five, row 4, this gives row 3;
        // after the only one it gives -1 and nothing is selected.
        Fill(std::min(row, int(Records(m_set).size()) - 1));
    }

    DefinitionSet& m_set;
    const List m_records;
    CListCtrlCy* m_list;
    QPushButton *m_rename, *m_delete;
};

} // namespace

QWidget* MakeObjectTypeList(DefinitionSet& definitions)
{
    // The record type of the template is deduced from the member pointer, here and in the two
    // functions below.
    return new DefinitionList(definitions, &DefinitionSet::objectTypes,
                              {glossan_string("ids_name"), glossan_string("ids_members")});
}

QWidget* MakeColumnList(DefinitionSet& definitions)
{
    return new DefinitionList(definitions, &DefinitionSet::columns, {glossan_string("ids_column")});
}

QWidget* MakeRowList(DefinitionSet& definitions)
{
    return new DefinitionList(definitions, &DefinitionSet::rows, {glossan_string("ids_row")});
}
