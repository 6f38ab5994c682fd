#include "database/dbframe.h"

#include "database/celleditor.h"
#include "database/core/records.h"
#include "database/core/schema.h"
#include "database/dblistctrl.h"
#include "database/dbsession.h"
#include "database/recordcommands.h"
#include "database/storedimages.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/shortlist.h"
#include "view/shell.h"
#include "widgets/messages.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>

using namespace Qt::StringLiterals;
using namespace std::chrono_literals;

struct CDbFrame::Page {
    std::shared_ptr<const DbResult> result;
    int index;
    std::vector<DbRecord> records;
    std::vector<DbRecord> withRefused; // what the user has entered there couldn't be stored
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
      m_receiver(std::make_unique<QObject>())
{
    Profile& profile = shell.GetServices().profile;
    m_query.formats = DbFormats::Of(profile);
    m_bar = new CDbToolBar(profile, range, m_query.formats);
    setWindowTitle(u"%1 [%2]"_s.arg(glossan_string("ids_db"), session.CurrentDb()->Settings().database));
    auto* rows = new QGridLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_list, 0, 0);
    rows->addWidget(m_bar, 1, 0);
    rows->setRowStretch(0, 1);
    setFocusProxy(m_list);
    MakeWaitingNote();

    RebuildColumns();
    m_query.findColumnId = m_bar->FindColumnId();
    ConnectList();
    ConnectToolBar();
    OnTimeRange(); // the first query
}

// Over the last records, in nobody's way: it takes neither the keys nor the mouse from the rest.
void CDbFrame::MakeWaitingNote()
{
    auto* note = new QFrame(this);
    note->setFrameStyle(QFrame::StyledPanel | QFrame::Raised);
    note->setAutoFillBackground(true);
    auto* row = new QHBoxLayout(note);
    row->addWidget(new QLabel(glossan_string("ids_dbwaiting")));
    auto* buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    row->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::rejected, this, [this] {
        ++m_lastWish;
        m_isOutdated = false;
        EndWaiting();
        m_session.Queue().Cancel(this);
    });
    static_cast<QGridLayout*>(layout())->addWidget(note, 0, 0, Qt::AlignHCenter | Qt::AlignBottom);
    note->hide();
    m_waitingNote = note;
    m_waitingTimer.setSingleShot(true);
    m_waitingTimer.callOnTimeout(note, &QWidget::show);
}

void CDbFrame::ConnectList()
{
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &ChildWindow::StateChanged);
    connect(m_list, &CDbListCtrl::RowsPerPageChanged, this, [this] {
        if (m_session.IsOpen()) GoToPage(m_wantedPage); // else every step of a resize would bring a message
    });
    connect(m_list, &CDbListCtrl::HeaderClicked, this, &CDbFrame::OnColumnClick);
    connect(m_list, &CDbListCtrl::CellEdited, this,
            [this](const DbCell& cell) { Post([=, this] { StoreCell(cell); }); });
    connect(m_list, &CDbListCtrl::EditEnded, this, [this] {
        if (const std::optional<int> pageIndex = std::exchange(m_heldBack, {})) GoToPage(*pageIndex);
    });
    connect(m_list, &CDbListCtrl::OrderDragged, this, &CDbFrame::OnDbColumnOrder);
    connect(m_list, &CDbListCtrl::WidthDragged, this, [this](int column, int share) {
        const auto save = [=](CDb& db) {
            DbSaveColumnWidth(db, column, share);
            return true;
        };
        Post([=, this] { m_session.Start(m_receiver.get(), save, [](JobResult<bool> saved) { saved.Take(); }); });
    });
    connect(m_list, &CDbListCtrl::CellOpened, this, [this](int recordId, int column) {
        const bool isFile = m_list->Columns()[column].kind == KindFile;
        Post([=, this, record = *m_list->FindRecord(recordId)] {
            isFile ? OpenStoredFile(*this, record, column) : OpenRecordImages(*this, record);
        });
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

void CDbFrame::Post(std::function<void()> step)
{
    m_session.Queue().Post(m_receiver.get(), std::move(step));
}

// What couldn't be stored is kept, or given to the next window.
bool CDbFrame::CanClose()
{
    if (m_session.Queue().IsHeld()) return false;
    StoreCells();
    if (m_isDisconnecting || m_list->Entries().empty()) return true;
    const QString entries = ShortList(m_list->DescribeEntries()).join(u'\n');
    return AskYesNo(this, glossan_string("ids_dbgiveup", {entries}), DefaultAnswer::No);
}

bool CDbFrame::StoreCells()
{
    m_list->EndEdit();
    return m_session.Queue().Finish(this);
}

void CDbFrame::OnDestroy()
{
    m_receiver.reset();
    m_bar->SaveFindHistory();
}

// ---- Query and pages

void CDbFrame::PostQuery(int pageIndex)
{
    m_isOutdated = true;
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
    Post([this, wish = ++m_lastWish] {
        if (wish == m_lastWish) LoadPage();
    });
    if (!m_waitingNote->isVisible() && !m_waitingTimer.isActive()) m_waitingTimer.start(1s);
}

// For a page that is no more, after a deletion or in a taller window, the last one is shown.
void CDbFrame::LoadPage()
{
    if (m_session.Queue().IsEnding()) return; // the time is for what was entered
    const bool isQuery = std::exchange(m_isOutdated, false);
    std::vector<int> refused;
    for (const CDbListCtrl::Entry& entry : m_list->Entries())
        if (entry.isRefused) refused.push_back(entry.cell.recordId);
    const auto load = [=, query = m_query, result = isQuery ? nullptr : m_result, wanted = m_wantedPage,
                       rows = m_list->RowsPerPage()](CDb& db) {
        Page page{.result = result ? result : std::make_shared<const DbResult>(DbFindRecords(db, query))};
        page.index = std::max(0, std::min(wanted, page.result->PageCount(rows) - 1));
        page.records = DbReadRecords(db, page.result->PageIds(page.index, rows));
        page.withRefused = DbReadRecords(db, refused);
        return page;
    };
    m_session.Start(m_receiver.get(), load, [=, this, wish = m_lastWish](JobResult<Page> loaded) {
        Guarded([&] { ShowPage(loaded.Take(), isQuery); });
        if (wish == m_lastWish) EndWaiting();
    });
}

void CDbFrame::ShowPage(Page page, bool isQuery)
{
    if (m_list->IsEditedOutside(page.records)) {
        m_heldBack = page.index;
        m_isOutdated |= isQuery;
        return;
    }
    m_result = page.result;
    m_pageIndex = page.index;
    m_list->SetEmptyText(glossan_string(m_result->totalCount == 0 ? "ids_dbempty" : "ids_dbnonefound"));
    m_list->ForgetRefused(page.withRefused);
    m_list->ShowRecords(std::move(page.records), m_query.formats);
    emit StateChanged();
}

// For a page that has come, or doesn't.
void CDbFrame::EndWaiting()
{
    m_wantedPage = m_pageIndex;
    m_bar->ShowPage(m_pageIndex, PageCount());
    m_waitingTimer.stop();
    if (m_waitingNote->isAncestorOf(window()->focusWidget())) m_list->setFocus();
    m_waitingNote->hide();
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
    if (query == m_query) return;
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

void CDbFrame::OnDbColumnOrder(const std::vector<int>& visibleColumns)
{
    Post([=, this] {
        Guarded([&] { m_session.Run(this, [=](CDb& db) { DbSaveColumnOrder(db, visibleColumns); }); });
        OnColumnsChanged();
    });
}

void CDbFrame::StoreCell(const DbCell& cell)
{
    const CDbListCtrl::Entry* entry = m_list->FindEntry(cell);
    if (!entry || entry->isRefused) return; // it has gone together with another
    const int column = FindColumnById(m_list->Columns(), cell.columnId);
    const auto store = [=, entered = entry->entered, known = entry->known,
                        kind = m_list->Columns()[column].kind](CDb& db) {
        return WriteCellValue(db, cell.recordId, column, ParseEditorValue(kind, entered), known);
    };
    m_session.Start(m_receiver.get(), store, [=, this, entered = entry->entered](JobResult<QVariant> stored) {
        const auto settle = [&] {
            try {
                m_list->OnStored(cell, entered, stored.Take());
            } catch (const DbLoss& loss) {
                if (m_session.AcceptsLoss(this, loss)) {
                    m_list->OnStored(cell, {}, loss.Found());
                    return StoreCell(cell);
                }
                m_list->GiveUp(cell, loss.Found());
                GoToPage(m_wantedPage); // he may have changed more
            } catch (const Cancelled&) {
                m_list->RefuseAll(); // of which the next would keep the user waiting, too
                throw;
            } catch (...) {
                m_session.IsOpen() ? m_list->Refuse(cell, entered) : m_list->RefuseAll();
                throw;
            }
        };
        if (!Guarded(settle)) m_list->Correct(cell);
    });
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
