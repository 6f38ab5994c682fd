/*
 * Shows the log, newest rows first, in pages that are as long as the list is high, so a resize
 * also changes their number. Buttons, keys, the wheel and the page box all end in TurnTo, which
 * checks range and rights and has LoadPage fill the list. The queue's signal leads to
 * InsertNewestRow, which adds new rows on top while the first page is shown. m_page counts from 0,
 * and m_pages knows how much of the log has been seen; UpdateButtons follows whenever either may
 * have changed.
 */
#include "users/syslogframe.h"

#include "platform/glossan/glossan.h"
#include "platform/quandril/quandril.h"
#include "view/save/save.h"
#include "view/shell.h"
#include "widgets/filedialogs.h"
#include "widgets/fileproperties.h"
#include "widgets/icons.h"
#include "widgets/listctrlcy.h"
#include "widgets/progressdlg.h"
#include "widgets/toolkeys.h"

#include <QApplication>
#include <QBoxLayout>
#include <QClipboard>
#include <QFileInfo>
#include <QHeaderView>
#include <QMenu>
#include <QRegularExpressionValidator>
#include <QToolBar>
#include <QWheelEvent>

using namespace Qt::StringLiterals;

namespace {
// In the order of the headings and of the texts in SetRow.
enum LogColumn { kIdColumn, kUserColumn, kDateColumn };
constexpr int kRowPadding = 6;

// Used for the rows themselves and for PageSize, which must agree or the last rows of a page would
// be cut off. A font height of 16 gives 22, so 660 pixels hold 30 rows.
int LogRowHeight(const QWidget& list)
{
    return list.fontMetrics().height() + kRowPadding;
}

// The log may name files that are gone by now or of a kind that can't be opened.
bool CanOpenLoggedFile(const QString& path)
{
    return Quandril_GetExtFmt(path) != 0 && QFileInfo(path).isFile();
}
} // namespace

CSyslogFrame::CSyslogFrame(Shell& shell, Accounts& accounts)
    : ChildWindow(WindowKind::Log), m_shell(shell), m_accounts(accounts), m_pages(accounts.Db())
{
    // Needed before SetColumnWidths, which takes the width of the first column from the total. The
    // rows themselves wait for showEvent.
    m_pages.Recount();
    setWindowTitle(glossan_string("ids_sysl"));
    setWindowIcon(ProgramIcon("view-list-text"));
    m_list = new CListCtrlCy(
        {glossan_string("ids_id"), glossan_string("ids_usr"), glossan_string("ids_date"), glossan_string("ids_sysl")});
    m_list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    m_list->setTextElideMode(Qt::ElideMiddle); // the end of a path tells most
    m_list->setContextMenuPolicy(Qt::CustomContextMenu);
    // Key presses go to the list, but wheel turns and the height that decides the page size belong
    // to its viewport, so both are watched.
    m_list->installEventFilter(this);
    m_list->viewport()->installEventFilter(this);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_list);
    layout->addWidget(CreateToolBar());
    setFocusProxy(m_list);
    LetKeysReachTools(*this);
    SetColumnWidths();

    connect(m_list, &QWidget::customContextMenuRequested, this,
            [this](QPoint position) { Guarded([&] { OnRClickList(position); }); });
    connect(m_list, &QTreeWidget::itemDoubleClicked, this, [this](const QTreeWidgetItem* item) {
        Guarded([&] {
            if (const QString path = PathOf(item); CanOpenLoggedFile(path)) m_shell.OpenPath(path);
        });
    });
    connect(&accounts.Queue(), &LogQueue::RowsWritten, this, [this] { Guarded([this] { InsertNewestRow(); }); });
    connect(&accounts, &Accounts::Restored, this, [this] {
        Guarded([this] {
            // Counting only new rows would trust the old Ids, which may stand for other rows after
            // a restore.
            m_pages.Recount();
            SetColumnWidths();
            LoadPage(0);
        });
    });
}

QToolBar* CSyslogFrame::CreateToolBar()
{
    auto* bar = new QToolBar;
    bar->setIconSize({16, 16});
    // The key gives both the text and the object name. The actions read m_page when they run, not
    // when they are made here.
    const auto add = [&](const char* icon, const char* key, const std::function<void()>& action) {
        QAction* button = bar->addAction(icon ? ProgramIcon(icon) : QIcon(), glossan_string(key), this,
                                         [action] { Guarded(action); });
        button->setObjectName(QLatin1String(key));
        return button;
    };
    m_backward << add("go-first", "ids_firp", [this] { TurnTo(0); });
    m_backward << add("go-previous", "ids_prevp", [this] { TurnTo(m_page - 1); });
    m_forward << add("go-next", "ids_nextp", [this] { TurnTo(m_page + 1); });
    m_forward << add("go-last", "ids_lasp", [this] { TurnTo(PageCount() - 1); });
    bar->addSeparator();
    QAction* go = add(nullptr, "ids_goto", [this] { OnGotoPage(); });
    m_pageBox = new QLineEdit;
    m_pageBox->setValidator(new QRegularExpressionValidator(QRegularExpression(u"[0-9]*"_s), m_pageBox));
    m_pageBox->setFixedWidth(64);
    m_pageBox->setToolTip(go->text());
    // Return goes through the button's action, so both ways share its handling of failures.
    connect(m_pageBox, &QLineEdit::returnPressed, go, &QAction::trigger);
    bar->addWidget(m_pageBox);
    bar->addSeparator();
    add("document-export", "ids_export", [this] { OnExportCsv(); });
    return bar;
}

void CSyslogFrame::SetColumnWidths()
{
    QHeaderView& header = *m_list->header();
    header.setSectionResizeMode(QHeaderView::Interactive);
    header.setStretchLastSection(true);
    // Starts from the width of the heading and widens it to the longest text.
    const auto fit = [&](LogColumn column, const QStringList& texts, int padding) {
        int width = header.sectionSizeHint(column);
        for (const QString& text : texts)
            width = std::max(width, m_list->fontMetrics().horizontalAdvance(text) + padding);
        header.resizeSection(column, width);
    };
    QStringList names;
    for (const TUserEntry& user : m_accounts.Users())
        names << user.name;
    // Ten times the total leaves room for one more digit: 4821 rows are measured as 48210.
    fit(kIdColumn, {QString::number(m_pages.TotalRows() * 10)}, 12);
    fit(kUserColumn, names, 16);
    // The second has the longest names of a day and a month.
    fit(kDateColumn, {FormatLogDate(u"2026-05-29 14:33:25"_s), FormatLogDate(u"2026-09-23 12:33:25"_s)}, 12);
}

QString CSyslogFrame::TotalText() const
{
    return u"%1: %2"_s.arg(glossan_string("ids_total")).arg(m_pages.TotalRows());
}

QString CSyslogFrame::PageText() const
{
    // Empty while not even one row fits, as there are no pages then.
    return PageSize() == 0 ? QString()
                           : u"%1: %2/%3"_s.arg(glossan_string("ids_page")).arg(m_page + 1).arg(PageCount());
}

int CSyslogFrame::PageSize() const
{
    return m_list->viewport()->height() / LogRowHeight(*m_list);
}

qint64 CSyslogFrame::PageCount() const
{
    const int size = PageSize();
    // Rounds up: 61 rows at 30 a page make (61 + 29) / 30 = 3 pages. The test for 0 avoids a
    // division by zero, and TurnTo then accepts no page.
    return size == 0 ? 0 : (m_pages.TotalRows() + size - 1) / size;
}

void CSyslogFrame::showEvent(QShowEvent*)
{
    // Coming back from another tab shows the window again, but only the first time loads a page.
    if (std::exchange(m_wasShown, true)) return;
    // Once the window has its size.
    QMetaObject::invokeMethod(
        this, [this] { Guarded([this] { LoadPage(0); }); }, Qt::QueuedConnection);
}

bool CSyslogFrame::eventFilter(QObject*, QEvent* event)
{
    // Set within Guarded, so that even a failed turn of the wheel counts as taken and doesn't
    // scroll the list. Resize events go on to the list.
    bool isTaken = false;
    Guarded([&] {
        if (event->type() == QEvent::Resize) {
            // Behind another tab the window is small, and new rows have pushed out old ones that now fit again.
            const bool lacksRows = m_list->topLevelItemCount() < std::min<qint64>(PageSize(), m_pages.TotalRows());
            // If the list was cut to 5 rows and now has room for 30 of 200, it is filled again.
            // Other pages stay as they are, and before the first showing there is nothing to
            // refill.
            if (m_wasShown && m_page == 0 && lacksRows) LoadPage(0);
            UpdateButtons();
        }
        if (event->type() == QEvent::KeyPress) isTaken = OnListKey(static_cast<QKeyEvent*>(event)->key());
        if (event->type() != QEvent::Wheel) return;
        isTaken = true;
        m_wheelAngle += static_cast<QWheelEvent*>(event)->angleDelta().y(); // touchpads send small parts of a step
        // A step is 120, so four parts of 30 turn one page. Upwards is positive and leads to newer
        // rows. The sum starts again at 0, so even a large turn moves by one page.
        if (std::abs(m_wheelAngle) >= QWheelEvent::DefaultDeltasPerStep)
            TurnTo(m_page + (std::exchange(m_wheelAngle, 0) > 0 ? -1 : 1));
    });
    return isTaken;
}

bool CSyslogFrame::OnListKey(int key)
{
    // A key at either end gives a page that TurnTo ignores, but it still counts as taken. Other
    // keys go on to the list.
    const std::pair<int, qint64> pages[] = {{Qt::Key_Home, 0},
                                            {Qt::Key_PageUp, m_page - 1},
                                            {Qt::Key_PageDown, m_page + 1},
                                            {Qt::Key_End, PageCount() - 1}};
    const auto* found = std::ranges::find(pages, key, &std::pair<int, qint64>::first);
    if (found == std::end(pages)) return false;
    TurnTo(found->second);
    return true;
}

void CSyslogFrame::OnGotoPage()
{
    // Pages are typed from 1: 3 gives page 2 here. An empty box gives -1, which TurnTo ignores.
    TurnTo(m_pageBox->text().toLongLong() - 1); // what is no number gives 0
}

// With 300 rows, the last of 10 pages is 9. If the window grows to 60 rows a page, only 5 remain;
// going back asks for 8, which becomes 4.
void CSyslogFrame::TurnTo(qint64 page)
{
    // A window that has grown may show a page beyond the last one; the way back stays open.
    if (page >= PageCount() && page == m_page - 1) page = PageCount() - 1;
    if (page == m_page || page < 0 || page >= PageCount()) return;
    // The right may have been lost since the window opened. It is checked only when a page will
    // really be loaded.
    m_accounts.RequireAdministrator();
    LoadPage(page);
}

void CSyslogFrame::LoadPage(qint64 page)
{
    m_pages.CountNewRows(); // of another copy of the program
    // Read before anything changes, so that a failure leaves the shown page and its number as they
    // were.
    const std::vector<LogRow> rows = m_pages.Rows(page * PageSize(), PageSize());
    m_page = page;
    m_list->clear();
    for (const LogRow& row : rows)
        SetRow(m_list->topLevelItemCount(), row);
    UpdateButtons();
}

void CSyslogFrame::InsertNewestRow()
{
    if (!m_accounts.CurrentUser().IsAdministrator()) return; // any more
    // Counted on every page, so that the total and the number of pages stay right; only the first
    // page also gets the rows.
    const qint64 count = m_pages.CountNewRows();
    if (m_page == 0) {
        // Equal numbers mean that the log was empty or was counted anew, so what the list shows no
        // longer holds.
        if (count == m_pages.TotalRows()) m_list->clear();
        // With 3 new rows they go to the places 0, 1 and 2 and push the others down; the loop
        // below then drops what no longer fits. More rows than a page holds are never read.
        for (int index = 0; const LogRow& row : m_pages.Rows(0, std::min<qint64>(count, PageSize())))
            SetRow(index++, row);
        while (m_list->topLevelItemCount() > PageSize())
            delete m_list->topLevelItem(m_list->topLevelItemCount() - 1);
    }
    UpdateButtons();
}

void CSyslogFrame::SetRow(int index, const LogRow& row)
{
    auto* item = new QTreeWidgetItem({QString::number(row.id), row.createBy, FormatLogDate(row.createDate), row.log});
    // The width of 0 doesn't matter, as SetColumnWidths sets the columns; the height is the one
    // that PageSize reckons with.
    for (int column = 0; column < item->columnCount(); ++column)
        item->setSizeHint(column, {0, LogRowHeight(*m_list)});
    m_list->insertTopLevelItem(index, item);
}

void CSyslogFrame::UpdateButtons()
{
    for (QAction* button : std::as_const(m_backward))
        button->setEnabled(m_page > 0);
    for (QAction* button : std::as_const(m_forward))
        button->setEnabled(m_page + 1 < PageCount());
    // The texts for the status fields depend on the same numbers.
    emit StateChanged();
}

QString CSyslogFrame::PathOf(const QTreeWidgetItem* item)
{
    // There is no item below the last row, which gives an empty path like a row without a file.
    const QString path = item ? GetRowPath(m_accounts.Db(), item->text(kIdColumn).toLongLong()) : QString();
    // Only absolute paths without control characters, such as line breaks, are taken. To the
    // callers the rest is as good as no file.
    const bool isFullPath = path.startsWith(u'/') && std::ranges::none_of(path, [](QChar c) { return c < u' '; });
    return isFullPath ? path : QString();
}

void CSyslogFrame::OnRClickList(QPoint position)
{
    const QString path = PathOf(m_list->itemAt(position));
    if (path.isEmpty()) return;
    const QFileInfo file(path);
    QMenu menu(this);
    // The actions refer to the path and the file here by reference. That holds because exec
    // returns only after the menu has closed.
    const auto add = [&](const QString& text, bool enabled, const std::function<void()>& action) {
        menu.addAction(text, this, [action] { Guarded(action); })->setEnabled(enabled);
    };
    add(u"&Open"_s, CanOpenLoggedFile(path), [&] { m_shell.OpenPath(path); });
    menu.addSeparator();
    add(u"&File Properties..."_s, file.exists(), [&] { ShowFileProperties(this, path); });
    menu.addSeparator();
    add(u"Cop&y Full Path"_s, true, [&] { QApplication::clipboard()->setText(path); });
    // Enabled even when the file is gone, as its folder may still exist. For /a/b/c.txt that is
    // /a/b, while a folder opens itself.
    add(u"&Open Containing Folder"_s, true, [&] { OpenFolder(file.isDir() ? path : file.path()); });
    glossan_menu(&menu);
    menu.exec(m_list->viewport()->mapToGlobal(position));
}

void CSyslogFrame::OnExportCsv()
{
    m_accounts.RequireAdministrator();
    const QString path = AskSavePath(this, {glossan_string("ids_csvfiles"), u"csv"_s});
    if (path.isEmpty()) return;
    Shell& shell = m_shell; // outlives this window, which may be closed meanwhile
    // The job has its own copy of the path, and progress and notice belong to the shell, so
    // nothing of this window is needed once the job runs.
    RunWithProgress(shell.GetServices().jobs, shell.Window(), glossan_string("ids_exportinglog"),
                    WithWholeLog(m_accounts, [path](const SqliteFile& file, Progress& progress) {
                        ExportLogCsv(file, path, progress);
                    }));
    ShowSavedNotice(shell, path);
}
