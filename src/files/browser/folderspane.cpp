#include "files/browser/folderspane.h"

#include "files/browser/folderturn.h"
#include "files/browser/settings.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/save/browsedfolder.h"
#include "view/save/outputnames.h"
#include "view/save/save.h"
#include "view/shell.h"
#include "widgets/icons.h"

#include <QDir>
#include <QKeyEvent>
#include <QTimer>
#include <QToolBar>
#include <QTreeWidget>
#include <QTreeWidgetItemIterator>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
QString FolderOf(const QTreeWidgetItem* item)
{
    return item ? item->data(0, Qt::UserRole).toString() : QString();
}

// Whether it has folders of its own shows when it is opened: to look into all of them would take long on a network.
QTreeWidgetItem* NewFolderItem(const QString& folder, const QString& name, const QIcon& icon)
{
    auto* item = new QTreeWidgetItem({name});
    item->setData(0, Qt::UserRole, folder);
    item->setIcon(0, icon);
    item->setToolTip(0, folder);
    item->setChildIndicatorPolicy(QTreeWidgetItem::ShowIndicator);
    return item;
}

QTreeWidgetItem* ChildNamed(QTreeWidgetItem& parent, const QString& name, bool create)
{
    for (int row = 0; row < parent.childCount(); ++row)
        if (parent.child(row)->text(0) == name) return parent.child(row);
    if (!create) return nullptr;
    auto* child = NewFolderItem(QDir(FolderOf(&parent)).filePath(name), name, ProgramIcon("folder"));
    parent.addChild(child);
    return child;
}

// Hidden folders are there only once they have been asked for.
QStringList SubfoldersOf(const QString& folder, QStringList known)
{
    const QDir parent(folder);
    known.removeIf([&](const QString& name) { return !QFileInfo(parent.filePath(name)).isDir(); });
    QStringList names = parent.entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Unsorted) + known;
    names.removeDuplicates();
    return names;
}

// known: the children that were there when the folder was looked into.
void ShowSubfolders(QTreeWidgetItem& parent, const QStringList& known, const QStringList& names)
{
    QSet<QString> missing(names.begin(), names.end());
    for (int row = parent.childCount() - 1; row >= 0; --row)
        if (const QString name = parent.child(row)->text(0); !missing.remove(name) && known.contains(name))
            delete parent.child(row);
    const QIcon icon = ProgramIcon("folder");
    for (const QString& name : missing)
        parent.addChild(NewFolderItem(QDir(FolderOf(&parent)).filePath(name), name, icon));
    parent.sortChildren(0, Qt::AscendingOrder);
    parent.setChildIndicatorPolicy(QTreeWidgetItem::DontShowIndicatorWhenChildless);
}
} // namespace

CFoldersPane::CFoldersPane(Shell& shell) : m_shell(shell), m_tree(new QTreeWidget)
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(MakeToolBar());
    layout->addWidget(m_tree);
    setFocusProxy(m_tree);
    m_tree->setHeaderHidden(true);
    m_tree->setUniformRowHeights(true);
    m_tree->setIndentation(fontMetrics().height());
    m_tree->addTopLevelItems(
        {NewFolderItem(QDir::homePath(), glossan_string("ids_foldershome"), ProgramIcon("user-home")),
         NewFolderItem(u"/"_s, glossan_string("ids_foldersroot"), ProgramIcon("drive-harddisk"))});
    connect(m_tree, &QTreeWidget::itemExpanded, this, &CFoldersPane::ListSubfolders);

    Profile& profile = shell.GetServices().profile;
    m_tree->setCurrentItem(m_tree->topLevelItem(0));
    m_backHistory << GetCurrentFolder();
    UpdateButtons();
    connect(m_tree, &QTreeWidget::currentItemChanged, this, [this] { Guarded([this] { OnFolderChosen(); }); });
    connect(m_tree, &QTreeWidget::itemDoubleClicked, this, [this, &profile] {
        if (profile.Get(BrowseSettings::kDblclickFolders)) emit BrowseRequested();
    });
    const auto remembers = [&profile] { return profile.Get(BrowseSettings::kSaveCurrentDirectory); };
    // Once the user wants it, that is the folder that he is in, and not the one from before.
    connect(&shell.Events(), &ShellEvents::PreferencesChanged, this, [=, this, &profile, did = remembers()]() mutable {
        if (!std::exchange(did, remembers()) && did) profile.Set(kBrowsedFolder, GetCurrentFolder());
    });
    if (remembers()) SelectFolder(profile.Get(kBrowsedFolder));
}

// Reads from the disk in a job: a network drive may be slow, or not answer at all.
template <class Work, class Then> void CFoldersPane::Look(Work work, Then then)
{
    constexpr std::chrono::seconds kTimeout(20);
    const auto progress =
        m_shell.GetServices().jobs.Run(this, std::move(work), [then](auto result) { then(result.Take()); });
    QTimer::singleShot(kTimeout, this, [progress] { progress->Cancel(); });
}

void CFoldersPane::ListSubfolders(QTreeWidgetItem* parent)
{
    QStringList known;
    for (int row = 0; row < parent->childCount(); ++row)
        known << parent->child(row)->text(0);
    const QTreeWidgetItem* top = parent;
    while (top->parent())
        top = top->parent();
    const QString folder = FolderOf(parent);
    const auto list = [=](Progress&) { return SubfoldersOf(folder, known); };
    Look(AskFolder(folder, list), [=, this](const QStringList& names) {
        QTreeWidgetItem* item = ItemOf(folder, top == m_tree->topLevelItem(0), false);
        if (!item) return;
        const QTreeWidgetItem* above = m_tree->currentItem();
        while (above && above != item)
            above = above->parent();
        const bool isInSight = m_tree->viewport()->rect().intersects(m_tree->visualItemRect(m_tree->currentItem()));
        ShowSubfolders(*item, known, names);
        if (above && isInSight) m_tree->scrollToItem(m_tree->currentItem()); // others came in before it
    });
}

void CFoldersPane::Refresh()
{
    for (QTreeWidgetItemIterator item(m_tree); *item; ++item)
        if ((*item)->isExpanded()) ListSubfolders(*item);
}

// While the browser is in front, F5 is its command, which refreshes both.
void CFoldersPane::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_F5)
        Refresh();
    else if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        emit BrowseRequested();
    else
        QWidget::keyPressEvent(event);
}

QTreeWidgetItem* CFoldersPane::ItemOf(const QString& folder, bool belowHome, bool create)
{
    QTreeWidgetItem* item = m_tree->topLevelItem(belowHome ? 0 : 1);
    for (const QString& name : folder.mid(FolderOf(item).size()).split(u'/', Qt::SkipEmptyParts))
        if (item) item = ChildNamed(*item, name, create);
    return item;
}

QWidget* CFoldersPane::MakeToolBar()
{
    auto* bar = new QToolBar;
    bar->setIconSize({16, 16});
    const auto add = [=, this](const char* icon, const char* text, std::function<void()> run) {
        QAction* action = bar->addAction(ProgramIcon(icon), glossan_string(text), this, [run] { Guarded(run); });
        action->setObjectName(QLatin1String(icon));
        bar->widgetForAction(action)->installEventFilter(this);
        return action;
    };
    m_back = add("go-previous", "ids_back", [this] { Back(); });
    m_forward = add("go-next", "ids_forward", [this] { Forward(); });
    bar->addSeparator();
    add("view-list-icons", "ids_browse", [this] { emit BrowseRequested(); });
    m_browseSaved = add("folder-pictures", "ids_browse", [this] { SelectFolder(AutoSaveFolder(true)); });
    bar->addSeparator();
    m_openSaved = add("folder-open", "ids_open", [this] { OpenOutputFolder(m_shell, AutoSaveFolder(false)); });
    m_openRecorded = add("folder-videos", "ids_open",
                         [this] { OpenOutputFolder(m_shell, m_shell.GetNaming().GetRecordFolder(false)); });
    return bar;
}

// The tips name folders that many dialogs can change.
bool CFoldersPane::eventFilter(QObject*, QEvent* event)
{
    if (event->type() != QEvent::ToolTip) return false;
    Guarded([this] {
        for (QAction* action : {m_browseSaved, m_openSaved})
            action->setToolTip(action->text() + u' ' + AutoSaveFolder(false));
        m_openRecorded->setToolTip(m_openRecorded->text() + u' ' + m_shell.GetNaming().GetRecordFolder(false));
    });
    return false;
}

QString CFoldersPane::AutoSaveFolder(bool create) const
{
    Naming& naming = m_shell.GetNaming();
    const QString folder = naming.AppendOutputSubfolder(naming.GetSaveFolder(naming.AutomaticSection(), false),
                                                        naming.automatic.subfolderMode);
    if (create) MakeFolderInJob(m_shell, folder);
    return folder;
}

void CFoldersPane::UpdateButtons()
{
    m_back->setEnabled(m_backHistory.size() > 1);
    m_forward->setEnabled(!m_forwardHistory.isEmpty());
}

QString CFoldersPane::GetCurrentFolder() const
{
    return FolderOf(m_tree->currentItem());
}

void CFoldersPane::SelectFolder(const QString& folder)
{
    if (folder.isEmpty()) return;
    Look(AskFolder(folder, [folder](Progress&) { return QFileInfo(folder).isDir(); }),
         [=, this, choice = ++m_choices](bool isThere) {
             if (!isThere || choice != m_choices) return;
             const QString path = QDir::cleanPath(QDir(folder).absolutePath());
             QTreeWidgetItem* item = ItemOf(path, (path + u'/').startsWith(QDir::homePath() + u'/'), true);
             m_tree->setCurrentItem(item);
             m_tree->scrollToItem(item); // opens those above it, which are then listed
         });
}

void CFoldersPane::OnFolderChosen()
{
    ++m_choices;
    const QString folder = GetCurrentFolder();
    Profile& profile = m_shell.GetServices().profile;
    if (profile.Get(BrowseSettings::kSaveCurrentDirectory)) profile.Set(kBrowsedFolder, folder);
    if (!m_backHistory.endsWith(folder)) m_backHistory << folder;
    UpdateButtons();
    emit FolderChanged(folder);
}

void CFoldersPane::Back()
{
    m_forwardHistory << m_backHistory.takeLast();
    SelectFolder(m_backHistory.last());
    UpdateButtons();
}

void CFoldersPane::Forward()
{
    SelectFolder(m_forwardHistory.takeLast());
    UpdateButtons();
}
