#include "database/dbframe.h"

#include "database/celleditor.h"
#include "database/core/records.h"
#include "database/core/schema.h"
#include "database/dblistctrl.h"
#include "database/dbnotes.h"
#include "database/dbsession.h"
#include "database/recordcommands.h"
#include "database/storedimages.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/shortlist.h"
#include "view/shell.h"
#include "widgets/messages.h"

#include <QApplication>
#include <QGridLayout>

using namespace Qt::StringLiterals;

struct CDbFrame::Page {
    std::shared_ptr<const DbResult> result;
    int index;
    std::vector<DbRecord> records;
    std::set<int> deleted; // of the records with a text that couldn't be stored
};

namespace {
// What isn't valid in this column may be in another.
void CheckFindText(const DbQuery& query, const ColumnList& columns, DbmsFamily family)
{
    try {
        BuildWhereClause(query, columns, family);
    } catch (const Failure& failure) {
        const QString searched = columns[FindColumnById(columns, query.findColumnId)].caption;
        throw Failure(failure.Key(), failure.Arguments(), glossan_string("ids_dbfindcolumn", {searched}));
    }
}
} // namespace

CDbFrame* CurrentDbFrame(Shell& shell)
{
    for (ChildWindow* window : shell.Windows())
        if (auto* frame = qobject_cast<CDbFrame*>(window)) return frame;
    return nullptr;
}

CDbFrame::CDbFrame(Shell& shell, DbSession& session, const DbPeriod& range)
    : ChildWindow(WindowKind::Database), m_shell(shell), m_session(session), m_list(new CDbListCtrl),
      m_notes(new DbNotes(*m_list)), m_receiver(std::make_unique<QObject>()), m_deletions(std::make_unique<QObject>())
{
    Profile& profile = shell.GetServices().profile;
    m_query.formats = DbFormats::Of(profile);
    m_bar = new CDbToolBar(profile, range, m_query.formats);
    setWindowTitle(u"%1 [%2]"_s.arg(glossan_string("ids_db"), session.CurrentDb()->Settings().database));
    auto* rows = new QGridLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_list, 0, 0);
    rows->addWidget(m_notes, 0, 0);
    rows->addWidget(m_bar, 1, 0);
    rows->setRowStretch(0, 1);
    // By a click on what takes no keys, such as a note or the bar, Qt gives them to the first parent that does, unless
    // this window has them already.
    setFocusProxy(m_list);
    connect(qApp, &QApplication::focusChanged, m_receiver.get(), [this](QWidget*, QWidget* now) {
        if (!now || !isAncestorOf(now)) return;
        setFocusProxy(now);
        m_notes->Place();
    });
    connect(m_notes, &DbNotes::WaitingCancelled, this, [this] {
        StayOnPage();
        m_deletions = std::make_unique<QObject>();
        m_session.Queue().Interrupt();
    });

    RebuildColumns();
    m_query.findColumnId = m_bar->FindColumnId();
    ConnectList();
    ConnectToolBar();
    OnTimeRange(); // the first query
}

CDbFrame::~CDbFrame()
{
    m_list->disconnect(this); // its editor loses the keys next, and ends
}

void CDbFrame::ConnectList()
{
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &ChildWindow::StateChanged);
    connect(m_list, &CDbListCtrl::RowsPerPageChanged, this, [this] {
        if (m_session.IsOpen()) GoToPage(m_wantedPage); // else every step of a resize would bring a message
    });
    connect(m_list, &CDbListCtrl::HeaderClicked, this, &CDbFrame::OnColumnClick);
    connect(m_list, &CDbListCtrl::CellEdited, this, &CDbFrame::Send);
    connect(m_list, &CDbListCtrl::CellRefused, this,
            [this](const DbCell& cell, const Failure& failure) { TellOf(*m_list->FindEntry(cell), failure); });
    connect(m_list, &CDbListCtrl::EditEnded, this, &CDbFrame::OnEditEnded);
    connect(m_list, &CDbListCtrl::OrderDragged, this, [this](const std::vector<int>& visibleColumns) {
        SaveLayout([=](CDb& db) { DbSaveColumnOrder(db, visibleColumns); });
    });
    connect(m_list, &CDbListCtrl::WidthDragged, this,
            [this](int column, int share) { SaveLayout([=](CDb& db) { DbSaveColumnWidth(db, column, share); }); });
    connect(m_list, &CDbListCtrl::CellOpened, this, [this](int recordId, int column) {
        const bool isFile = m_list->Columns()[column].kind == KindFile;
        const auto open = [=, this, record = *m_list->FindRecord(recordId)] {
            if (m_session.Queue().IsHeld()) return; // it is at the click before
            Guarded([&] { isFile ? OpenStoredFile(*this, record, column) : OpenRecordImages(*this, record); });
        };
        QMetaObject::invokeMethod(m_receiver.get(), open, Qt::QueuedConnection); // not inside the click
    });
    connect(m_list, &CDbListCtrl::CellMenuRequested, this, [this](int recordId, int column, QPoint global) {
        m_contextRecord = recordId;
        m_contextColumn = column;
        emit MenuRequested(m_list->Columns()[column].kind == KindFile ? kDbFileMenu : kDbRowMenu, global);
    });
    connect(m_list, &CDbListCtrl::HeaderMenuRequested, this, [this](int column, QPoint global) {
        m_contextColumn = column;
        emit MenuRequested(kDbColumnMenu, global);
    });
}

void CDbFrame::ConnectToolBar()
{
    connect(m_bar, &CDbToolBar::FirstPageWanted, this, [this] { TurnTo(0); });
    connect(m_bar, &CDbToolBar::PreviousPageWanted, this, [this] { TurnTo(m_wantedPage - 1); });
    connect(m_bar, &CDbToolBar::NextPageWanted, this, [this] { TurnTo(m_wantedPage + 1); });
    connect(m_bar, &CDbToolBar::LastPageWanted, this, [this] { TurnTo(PageCount() - 1); });
    connect(m_bar, &CDbToolBar::GotoPageWanted, this, &CDbFrame::OnGotoPage);
    connect(m_bar, &CDbToolBar::FindWanted, this, [this] {
        m_list->EndEdit();
        Guarded([this] { OnFind(); });
    });
    connect(m_bar, &CDbToolBar::TimeRangeChanged, this, &CDbFrame::OnTimeRange);
    connect(m_bar, &CDbToolBar::TimeRangeEntered, m_list, qOverload<>(&QWidget::setFocus));
}

// As the user has dragged the columns, and sees them already.
void CDbFrame::SaveLayout(const std::function<void(CDb&)>& save)
{
    const auto work = [save](CDb& db) {
        save(db);
        return true;
    };
    m_session.Queue().Post(m_receiver.get(), [=, this] {
        m_session.Start(m_receiver.get(), work, [this](JobResult<bool> saved) { Tell([&] { saved.Take(); }); });
    });
}

// What couldn't be stored is kept, or given to the next window.
bool CDbFrame::CanClose()
{
    if (m_session.Queue().IsHeld()) return false;
    m_list->EndEdit();
    StayOnPage();
    SendUnsent();
    const auto notes = m_notes->CountOthers();
    const bool isCalledOff = !m_session.Queue().Finish(this) && m_session.IsOpen();
    if (m_isDisconnecting) return true;
    const bool isDeleting = m_session.Queue().HasWorkFor(m_deletions.get());
    if (isDeleting) m_notes->BeginWaiting(); // with a Cancel for that
    if (isDeleting || m_notes->CountOthers() > notes) {
        m_shell.Activate(this); // there he sees why
        return false;
    }
    return m_list->Entries().empty() ? !isCalledOff : AskToGiveUp();
}

// The server goes on storing until he agrees.
bool CDbFrame::AskToGiveUp()
{
    const auto question = [this] {
        QStringList entries;
        for (const DbEntry& entry : m_list->Entries())
            entries << m_list->Describe(entry);
        return entries.isEmpty() ? QString() : glossan_string("ids_dbgiveup", {ShortList(entries).join(u'\n')});
    };
    if (!AskWhile(this, question)) return false;
    m_list->RefuseAll(); // another window may ask next, before this one closes
    m_session.Queue().Interrupt();
    return true;
}

bool CDbFrame::StoreCells()
{
    m_list->EndEdit();
    if (std::ranges::count(m_list->Entries(), DbEntry::Waiting, &DbEntry::state) == 0) return true;
    StayOnPage();
    return m_session.Queue().Finish(this);
}

void CDbFrame::OnEnding()
{
    m_list->EndEdit();
    StayOnPage();
    SendUnsent();
}

void CDbFrame::OnDestroy()
{
    m_receiver.reset();
    m_deletions.reset();
    m_wish.reset();
    m_bar->SaveFindHistory();
}

// What fails without the user waiting for it is told without holding him up.
void CDbFrame::Tell(const std::function<void()>& result)
{
    try {
        result();
    } catch (const Failure& failure) {
        m_notes->Add({failure});
    }
}

void CDbFrame::TellOf(const DbEntry& entry, const Failure& failure, std::function<void(bool)> answer)
{
    if (m_list->IsRefused(entry.cell)) // else he has given it up, or sent another, which tells itself
        m_notes->Add({failure, std::move(answer), entry.cell, m_list->Describe(entry)});
}

// ---- Query and pages

void CDbFrame::PostQuery(int pageIndex)
{
    m_isResultOld = true;
    GoToPage(pageIndex);
}

void CDbFrame::OnRefresh()
{
    m_bar->FollowToday();
    PostQuery(m_wantedPage);
}

int CDbFrame::PageCount() const
{
    return m_result ? m_result->PageCount(m_list->RowsPerPage()) : 0;
}

// By the bar, whose buttons leave the keys where they are.
void CDbFrame::TurnTo(int pageIndex)
{
    m_list->EndEdit();
    GoToPage(std::max(0, std::min(pageIndex, PageCount() - 1)));
}

void CDbFrame::GoToPage(int pageIndex)
{
    m_wantedPage = pageIndex;
    m_bar->ShowPage(m_wantedPage, PageCount());
    m_wish = std::make_unique<QObject>(); // the one before goes, with its work
    m_session.Queue().Post(m_wish.get(), [this] { LoadPage(); });
    m_notes->BeginWaiting();
}

// For a page that is no more, after a deletion or in a taller window, the last one is shown.
void CDbFrame::LoadPage()
{
    std::vector<int> refused;
    for (const DbEntry& entry : m_list->Entries())
        if (entry.state != DbEntry::Waiting) refused.push_back(entry.cell.recordId);
    const auto load = [=, query = m_query, wanted = m_wantedPage, rows = m_list->RowsPerPage(),
                       result = m_isResultOld ? nullptr : m_result](CDb& db) {
        Page page;
        page.result = result ? result : std::make_shared<const DbResult>(DbFindRecords(db, query));
        page.index = std::max(0, std::min(wanted, page.result->PageCount(rows) - 1));
        page.records = DbReadRecords(db, page.result->PageIds(page.index, rows));
        page.deleted = {refused.begin(), refused.end()};
        for (const DbRecord& record : DbReadRecords(db, refused))
            page.deleted.erase(record.id);
        return page;
    };
    m_session.Start(m_wish.get(), load, [this](JobResult<Page> loaded) {
        m_isHeldBack = false;
        try {
            Tell([&] { ShowPage(loaded.Take()); });
        } catch (const Cancelled&) { // with a command that waited for it
            return GoToPage(m_wantedPage);
        }
        m_isHeldBack ? m_notes->EndWaiting() : StayOnPage();
    });
}

void CDbFrame::ShowPage(Page page)
{
    m_list->ForgetDeleted(page.deleted);
    SendUnsent();
    m_isHeldBack = m_list->IsEditedOutside(page.records);
    if (m_isHeldBack) return;
    m_result = page.result;
    m_isResultOld = false;
    m_pageIndex = page.index;
    m_list->SetEmptyText(glossan_string(m_result->totalCount == 0 ? "ids_dbempty" : "ids_dbnonefound"));
    m_list->ShowRecords(std::move(page.records), m_query.formats);
    emit StateChanged();
}

// Nothing else is wanted any more.
void CDbFrame::StayOnPage()
{
    m_wish.reset();
    m_wantedPage = m_pageIndex;
    m_bar->ShowPage(m_pageIndex, PageCount());
    m_notes->EndWaiting();
}

void CDbFrame::OnGotoPage()
{
    const int pageIndex = m_bar->TakePageText().toInt() - 1;
    if (pageIndex >= 0 && pageIndex < PageCount() && pageIndex != m_wantedPage) TurnTo(pageIndex);
}

QString CDbFrame::TotalText() const
{
    if (!m_result) return {};
    const QString found = u"%1: %2"_s.arg(glossan_string("ids_total")).arg(m_result->FoundCount());
    return m_result->FoundCount() == m_result->totalCount ? found : u"%1/%2"_s.arg(found).arg(m_result->totalCount);
}

QString CDbFrame::PageText() const
{
    if (PageCount() == 0) return {};
    return u"%1: %2/%3"_s.arg(glossan_string("ids_page")).arg(m_pageIndex + 1).arg(PageCount());
}

// ---- What is searched for

// A text that is refused leaves the search as it was, so that a refresh still works.
void CDbFrame::OnFind()
{
    Profile& profile = m_shell.GetServices().profile;
    DbQuery query = m_query;
    query.findColumnId = m_bar->FindColumnId();
    if (query.findColumnId.isEmpty()) return;
    query.findText = m_bar->TakeFindText();
    query.sqlSearch = profile.Get(kDbSqlSearch);
    if (query == m_query && !m_isResultOld) return;
    profile.Set(kDbFindColumn, query.findColumnId);
    CheckFindText(query, m_list->Columns(), m_session.CurrentDb()->Family());
    if (!query.findText.isEmpty() || !m_query.findText.isEmpty()) PostQuery(0);
    m_query = query;
}

void CDbFrame::OnTimeRange()
{
    const DbPeriod range = m_bar->TimeRange();
    if (range.from == m_query.timeFrom && range.to == m_query.timeTo) return;
    m_query.timeFrom = range.from;
    m_query.timeTo = range.to;
    PostQuery(0);
}

void CDbFrame::OnColumnClick(int column)
{
    if (const ColumnConfig& clicked = m_list->Columns()[column]; IsSortColumn(clicked)) {
        m_query.descending = m_query.orderColumnId == clicked.id && !m_query.descending;
        m_query.orderColumnId = clicked.id;
        PostQuery(0);
    }
    m_list->ShowSortMark(m_query.orderColumnId, m_query.descending); // the header has set one of its own
}

void CDbFrame::OnOptionsChanged()
{
    const Profile& profile = m_shell.GetServices().profile;
    if (const DbFormats formats = DbFormats::Of(profile); std::exchange(m_query.formats, formats) != formats)
        GoToPage(m_wantedPage);
    if (!m_query.findText.isEmpty() && m_query.sqlSearch != profile.Get(kDbSqlSearch)) OnFind();
}

// ---- Columns and cells

void CDbFrame::RebuildColumns()
{
    m_list->RebuildColumns(m_session.CurrentDb()->Columns());
    m_bar->FillFindColumnCombo(m_list->Columns());
    const int sorted = FindColumnById(m_list->Columns(), m_query.orderColumnId);
    if (sorted >= 0 && !m_list->Columns()[sorted].visible) {
        m_query.orderColumnId.clear();
        m_query.descending = false;
        PostQuery(m_wantedPage);
    }
    m_list->ShowSortMark(m_query.orderColumnId, m_query.descending);
}

void CDbFrame::OnColumnsChanged()
{
    RebuildColumns();
    GoToPage(m_wantedPage);
}

void CDbFrame::OnEditEnded()
{
    DropNotes();
    if (std::exchange(m_isHeldBack, false)) GoToPage(m_wantedPage);
}

void CDbFrame::Send(const DbCell& cell)
{
    m_session.Queue().Post(m_receiver.get(), [=, this] { StoreCell(cell); });
}

// What had no connection goes with the first that has one.
void CDbFrame::SendUnsent()
{
    for (const DbCell& cell : m_list->TakeUnsent())
        Send(cell);
    DropNotes();
}

// They go when their text is corrected, stored or given up.
void CDbFrame::DropNotes()
{
    m_notes->Keep([this](const DbCell& cell) { return m_list->IsRefused(cell); });
}

void CDbFrame::StoreCell(const DbCell& cell)
{
    const DbEntry* entry = m_list->FindEntry(cell);
    const QVariant entered = !entry ? QVariant() : entry->state == DbEntry::Waiting ? entry->entered : entry->earlier;
    if (!entered.isValid()) return; // it has gone together with another
    const DbEntry sent{cell, entered, entry->known};
    const ColumnKind kind = m_list->Columns()[FindColumnById(m_list->Columns(), cell.columnId)].kind;
    const auto store = [=, value = ParseEditorValue(kind, entered)](CDb& db) {
        const int column = FindColumnById(db.Columns(), cell.columnId); // the table may have changed since
        if (column < 0) throw Failure("ids_dbcolumngone");
        return WriteCellValue(db, cell.recordId, column, value, sent.known);
    };
    m_session.Start(m_receiver.get(), store, [=, this](JobResult<QVariant> stored) {
        try {
            m_list->OnStored(cell, entered, stored.Take());
            SendUnsent();
        } catch (const Cancelled&) { // the user doesn't want to wait for it, but nor to lose it
            m_session.IsOpen() ? Send(cell) : m_list->LeaveUnsent();
        } catch (const DbLoss& loss) {
            m_list->ShowValue(cell, loss.Found()); // for who gives his own up
            m_list->Refuse(cell, entered);
            TellOf(sent, loss, [=, this](bool agrees) { OnLossAnswered(cell, loss.Found(), agrees); });
        } catch (const Failure& failure) {
            m_session.IsOpen() ? m_list->Refuse(cell, entered) : m_list->LeaveUnsent();
            TellOf(sent, failure);
        }
    });
}

// found: what another user has stored there.
void CDbFrame::OnLossAnswered(const DbCell& cell, const QVariant& found, bool replaces)
{
    if (!replaces) {
        m_list->GiveUp(cell, found);
        return GoToPage(m_wantedPage); // he may have changed more
    }
    m_list->SetKnown(cell, found);
    if (m_list->SendAgain(cell)) Send(cell);
}

void CDbFrame::ChangeCell(int recordId, int column, const QVariant& known,
                          const std::function<QVariant(CDb&, const QVariant& known)>& change)
{
    try {
        m_list->ShowValue({recordId, m_list->Columns()[column].id}, m_session.RunAsking(this, known, change));
    } catch (const LossDeclined&) {
        GoToPage(m_wantedPage); // shows what another user has stored there
    }
}

// ---- Selected records

void CDbFrame::DeleteRecords(const std::vector<DbRecord>& known)
{
    const auto work = [known](CDb& db) {
        DbDeleteRecords(db, known);
        return true;
    };
    const auto settle = [=, this](JobResult<bool> deleted) {
        try {
            deleted.Take();
        } catch (const Cancelled&) { // he only didn't want to wait for it, when he closed the window
            return DeleteRecords(known);
        } catch (const DbLoss& loss) {
            if (!m_wish && !m_session.Queue().HasWorkFor(m_deletions.get())) m_notes->EndWaiting();
            const auto answer = [=, this](bool agrees) {
                agrees ? DeleteRecords(loss.Found().value<std::vector<DbRecord>>()) : OnRefresh();
            };
            return m_notes->Add({loss, answer});
        } catch (const Failure& failure) {
            m_notes->Add({failure});
        }
        m_session.IsOpen() ? OnRefresh() : StayOnPage();
    };
    m_notes->BeginWaiting();
    m_session.Queue().Post(m_deletions.get(), [=, this] { m_session.Start(m_deletions.get(), work, settle); });
}

const DbRecord* CDbFrame::ContextRow() const
{
    return m_list->FindRecord(m_contextRecord);
}

QList<ChosenImage> CDbFrame::SelectedImages()
{
    if (!m_receiver) return {};
    return ChooseStoredImages(*m_session.CurrentDb(), m_list->SelectedRecords());
}

bool CDbFrame::TakesEdit(EditAction action)
{
    if (action == EditAction::Cut || action == EditAction::Paste) return false;
    return action == EditAction::SelectAll || m_list->CurrentRow() >= 0;
}

void CDbFrame::Edit(EditAction action)
{
    if (action == EditAction::Copy) m_list->CopySelectedRows();
    if (action == EditAction::Delete) DeleteSelectedRecords(*this);
    if (action == EditAction::SelectAll) m_list->selectAll();
    if (action == EditAction::SelectNone) m_list->clearSelection();
}
