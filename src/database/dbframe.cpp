#include "database/dbframe.h"

#include "database/celleditor.h"
#include "database/core/records.h"
#include "database/core/schema.h"
#include "database/dblistctrl.h"
#include "database/dbsession.h"
#include "database/recordcommands.h"
#include "database/storedimages.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/progressdlg.h"

#include <QScopedValueRollback>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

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
    : ChildWindow(WindowKind::Database), m_shell(shell), m_session(session), m_list(new CDbListCtrl)
{
    Profile& profile = shell.GetServices().profile;
    m_query.formats = DbFormats::Of(profile);
    m_bar = new CDbToolBar(profile, range, m_query.formats);
    setWindowTitle(u"%1 [%2]"_s.arg(glossan_string("ids_db"), session.CurrentDb()->Settings().database));
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(m_list, 1);
    rows->addWidget(m_bar);
    setFocusProxy(m_list);

    RebuildColumns();
    m_query.findColumnId = m_bar->FindColumnId();
    ConnectList();
    ConnectToolBar();
    connect(&session, &DbSession::Idle, this, &CDbFrame::DoPostedWork);
    OnTimeRange(); // the first query
}

void CDbFrame::ConnectList()
{
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &ChildWindow::StateChanged);
    connect(m_list, &CDbListCtrl::RowsPerPageChanged, this, [this] {
        if (m_session.IsOpen()) GoToPage(m_pageIndex); // else every step of a resize would bring a message
    });
    connect(m_list, &CDbListCtrl::HeaderClicked, this, &CDbFrame::OnColumnClick);
    connect(m_list, &CDbListCtrl::CellEdited, this, &CDbFrame::OnCellEdited);
    connect(m_list, &CDbListCtrl::OrderDragged, this, &CDbFrame::OnDbColumnOrder);
    connect(m_list, &CDbListCtrl::WidthDragged, this, [this](int column, int share) {
        Post(Work::Change, [=, this] { m_session.Run(this, [=](CDb& db) { DbSaveColumnWidth(db, column, share); }); });
    });
    connect(m_list, &CDbListCtrl::CellOpened, this, [this](int recordId, int column) {
        const bool isFile = m_list->Columns()[column].kind == KindFile;
        Post(Work::Change, [=, this, record = *m_list->FindRecord(recordId)] {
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
    connect(m_bar, &CDbToolBar::FirstPageWanted, this, [this] { GoToPage(0); });
    connect(m_bar, &CDbToolBar::PreviousPageWanted, this, [this] { GoToPage(m_pageIndex - 1); });
    connect(m_bar, &CDbToolBar::NextPageWanted, this, [this] { GoToPage(m_pageIndex + 1); });
    connect(m_bar, &CDbToolBar::LastPageWanted, this, [this] { GoToPage(PageCount() - 1); });
    connect(m_bar, &CDbToolBar::GotoPageWanted, this, &CDbFrame::OnGotoPage);
    connect(m_bar, &CDbToolBar::FindWanted, this, [this] { Guarded([this] { OnFind(); }); });
    connect(m_bar, &CDbToolBar::TimeRangeChanged, this, &CDbFrame::OnTimeRange);
    connect(m_bar, &CDbToolBar::TimeRangeEntered, m_list, qOverload<>(&QWidget::setFocus));
}

// ---- Posted work

// Of queries, and of fills, only the last is done.
void CDbFrame::Post(Work kind, std::function<void()> work)
{
    if (kind != Work::Change) std::erase_if(m_posted, [kind](const auto& posted) { return posted.first == kind; });
    m_posted.emplace_back(kind, std::move(work));
    QMetaObject::invokeMethod(this, &CDbFrame::DoPostedWork, Qt::QueuedConnection);
}

void CDbFrame::DoPostedWork()
{
    if (m_working || m_session.IsBusy()) return;
    const QScopedValueRollback working(m_working, true);
    while (!m_posted.empty() && !m_closed) {
        const auto work = std::move(m_posted.front().second);
        m_posted.pop_front();
        Guarded(work);
    }
}

// What is being typed into a cell is written first. If that fails, it is kept, or given to the next window.
bool CDbFrame::CanClose()
{
    if (m_working || m_session.IsBusy()) return false;
    m_list->EndEdit(true);
    std::erase_if(m_posted, [](const auto& posted) { return posted.first != Work::Change; });
    DoPostedWork();
    return m_isDisconnecting || m_list->RefusedValues().empty() || m_list->GivesUpRefused();
}

void CDbFrame::OnDestroy()
{
    m_closed = true;
    m_bar->SaveFindHistory();
}

// ---- Query and pages

void CDbFrame::PostQuery(bool keepPage)
{
    m_keepPage &= keepPage;
    Post(Work::Query, [this] { OnDbQuery(); });
}

void CDbFrame::OnRefresh()
{
    m_bar->FollowToday();
    PostQuery(true);
}

void CDbFrame::OnDbQuery()
{
    const bool keepPage = std::exchange(m_keepPage, true);
    m_result = m_session.Run(this, [query = m_query](CDb& db) { return DbFindRecords(db, query); });
    m_list->SetEmptyText(glossan_string(m_result->totalCount == 0 ? "ids_dbempty" : "ids_dbnonefound"));
    if (!keepPage) m_pageIndex = 0;
    std::erase_if(m_posted, [](const auto& posted) { return posted.first == Work::Fill; }); // of the old result
    FillPage(m_pageIndex);
    if (const std::vector<int> refused = m_list->RecordsOfRefused(); !refused.empty())
        m_list->KeepRefusedOf(m_session.Run(this, [refused](CDb& db) { return DbReadRecords(db, refused); }));
}

int CDbFrame::PageCount() const
{
    return m_result ? m_result->PageCount(m_list->RowsPerPage()) : 0;
}

void CDbFrame::GoToPage(int pageIndex)
{
    Post(Work::Fill, [this, pageIndex] { FillPage(pageIndex); });
}

// For a page that is no more, after a deletion or in a taller window, the last one is shown.
void CDbFrame::FillPage(int pageIndex)
{
    if (!m_result) return;
    pageIndex = std::max(0, std::min(pageIndex, PageCount() - 1));
    const std::vector<int> ids = m_result->PageIds(pageIndex, m_list->RowsPerPage());
    auto records = m_session.Run(this, [ids](CDb& db) { return DbReadRecords(db, ids); });
    m_pageIndex = pageIndex;
    m_list->ShowRecords(std::move(records), m_query.formats);
    m_ownValues.clear();
    m_bar->ShowPage(m_pageIndex, PageCount());
    emit StateChanged();
}

void CDbFrame::OnGotoPage()
{
    const int pageIndex = m_bar->PageText().toInt() - 1;
    if (pageIndex >= 0 && pageIndex < PageCount() && pageIndex != m_pageIndex) GoToPage(pageIndex);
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
    if (!query.findText.isEmpty() || !m_query.findText.isEmpty()) PostQuery(false);
    m_query = query;
}

void CDbFrame::OnTimeRange()
{
    const DbPeriod range = m_bar->TimeRange();
    if (range.from == m_query.timeFrom && range.to == m_query.timeTo) return;
    m_query.timeFrom = range.from;
    m_query.timeTo = range.to;
    PostQuery(false);
}

void CDbFrame::OnColumnClick(int column)
{
    if (const ColumnConfig& clicked = m_list->Columns()[column]; IsSortColumn(clicked)) {
        m_query.descending = m_query.orderColumnId == clicked.id && !m_query.descending;
        m_query.orderColumnId = clicked.id;
        PostQuery(false);
    }
    m_list->ShowSortMark(m_query.orderColumnId, m_query.descending); // the header has set one of its own
}

void CDbFrame::OnOptionsChanged()
{
    const Profile& profile = m_shell.GetServices().profile;
    if (const DbFormats formats = DbFormats::Of(profile); std::exchange(m_query.formats, formats) != formats)
        GoToPage(m_pageIndex);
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
        PostQuery(true);
    }
    m_list->ShowSortMark(m_query.orderColumnId, m_query.descending);
}

void CDbFrame::OnColumnsChanged()
{
    RebuildColumns();
    GoToPage(m_pageIndex);
}

void CDbFrame::OnDbColumnOrder(const std::vector<int>& visibleColumns)
{
    Post(Work::Change, [=, this] {
        Guarded([&] { m_session.Run(this, [=](CDb& db) { DbSaveColumnOrder(db, visibleColumns); }); });
        OnColumnsChanged();
    });
}

void CDbFrame::OnCellEdited(int recordId, int column, const QVariant& entered, const QVariant& known)
{
    Post(Work::Change, [=, this] {
        const bool isSettled = Guarded([&] {
            try {
                const QVariant value = ParseEditorValue(m_list->Columns()[column].kind, entered);
                const auto own = m_ownValues.find({recordId, column}); // stored since the user went back to the cell
                ChangeCell(recordId, column, own == m_ownValues.end() ? known : own->second,
                           [=](CDb& db, const QVariant& replaced) {
                               return WriteCellValue(db, recordId, column, value, replaced);
                           });
            } catch (const Failure&) {
                CProgressDlg::DeliverHeldInput(); // to the next cells
                throw;
            }
        });
        if (!isSettled) m_list->Refuse(recordId, column, entered); // also when the user didn't wait for the server
    });
}

void CDbFrame::ChangeCell(int recordId, int column, const QVariant& known,
                          const std::function<QVariant(CDb&, const QVariant& known)>& change)
{
    try {
        const QVariant stored = m_session.RunAsking(this, known, change);
        m_list->ShowValue(recordId, column, stored);
        m_ownValues[{recordId, column}] = stored;
    } catch (const LossDeclined&) {
        GoToPage(m_pageIndex); // shows what another user has stored there
    }
}

// ---- Selected records

const DbRecord* CDbFrame::ContextRow() const
{
    return m_list->FindRecord(m_contextRecord);
}

QList<ChosenImage> CDbFrame::SelectedImages()
{
    if (m_closed) return {};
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
