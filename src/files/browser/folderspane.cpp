#include "files/browser/folderspane.h"

#include "files/browser/settings.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/save/browsedfolder.h"
#include "view/save/save.h"
#include "view/shell.h"
#include "widgets/icons.h"

#include <QDir>
#include <QEvent>
#include <QToolBar>
#include <QTreeWidget>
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

// Brings the children of an item up to date. Hidden folders are there only once they have been asked for.
QHash<QString, QTreeWidgetItem*> ListSubfolders(QTreeWidgetItem& parent, const QString& wanted = {})
{
    QHash<QString, QTreeWidgetItem*> children;
    for (int row = parent.childCount() - 1; row >= 0; --row) {
        QTreeWidgetItem* child = parent.child(row);
        if (QFileInfo(FolderOf(child)).isDir())
            children[child->text(0)] = child;
        else
            delete child;
    }
    const QDir folder(FolderOf(&parent));
    QStringList names = folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Unsorted);
    if (!wanted.isEmpty()) names << wanted;
    const QIcon icon = ProgramIcon("folder");
    for (const QString& name : names)
        if (!children.contains(name))
            parent.addChild(children[name] = NewFolderItem(folder.filePath(name), name, icon));
    parent.sortChildren(0, Qt::AscendingOrder);
    parent.setChildIndicatorPolicy(QTreeWidgetItem::DontShowIndicatorWhenChildless);
    return children;
}
} // namespace

CFoldersPane::CFoldersPane(Shell& shell) : m_shell(shell), m_tree(new QTreeWidget)
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(MakeToolBar());
    layout->addWidget(m_tree);
    m_tree->setHeaderHidden(true);
    m_tree->setUniformRowHeights(true);
    m_tree->setIndentation(fontMetrics().height());
    m_tree->addTopLevelItems(
        {NewFolderItem(QDir::homePath(), glossan_string("ids_foldershome"), ProgramIcon("user-home")),
         NewFolderItem(u"/"_s, glossan_string("ids_foldersroot"), ProgramIcon("drive-harddisk"))});
    connect(m_tree, &QTreeWidget::itemExpanded, this, [](QTreeWidgetItem* item) { ListSubfolders(*item); });

    Profile& profile = shell.GetServices().profile;
    m_tree->setCurrentItem(m_tree->topLevelItem(0));
    if (profile.Get(BrowseSettings::kSaveCurrentDirectory)) SelectFolder(profile.Get(kBrowsedFolder));
    m_backHistory << GetCurrentFolder();
    UpdateButtons();
    connect(m_tree, &QTreeWidget::currentItemChanged, this, [this] { Guarded([this] { OnFolderChosen(); }); });
    connect(m_tree, &QTreeWidget::itemDoubleClicked, this, [this, &profile] {
        if (profile.Get(BrowseSettings::kDblclickFolders)) emit BrowseRequested();
    });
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
    m_openSaved = add("folder-open", "ids_open", [this] { OpenFolder(AutoSaveFolder(true)); });
    m_openRecorded = add("folder-videos", "ids_open", [this] { OpenFolder(m_shell.GetNaming().GetRecordFolder()); });
    return bar;
}

// The tips name folders that many dialogs can change.
bool CFoldersPane::eventFilter(QObject*, QEvent* event)
{
    if (event->type() != QEvent::ToolTip) return false;
    Guarded([this] {
        for (QAction* action : {m_browseSaved, m_openSaved})
            action->setToolTip(action->text() + u' ' + AutoSaveFolder(false));
        m_openRecorded->setToolTip(m_openRecorded->text() + u' ' +
                                   m_shell.GetNaming().GetSaveFolder(u"Record"_s, false));
    });
    return false;
}

QString CFoldersPane::AutoSaveFolder(bool create) const
{
    return m_shell.GetNaming().GetSaveFolder(m_shell.GetServices().Astronomy() ? u"Autoastro"_s : u"Auto"_s, create);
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
    if (!QFileInfo(folder).isDir()) return;
    const QString path = QDir(folder).absolutePath();
    QTreeWidgetItem* item = m_tree->topLevelItem((path + u'/').startsWith(QDir::homePath() + u'/') ? 0 : 1);
    for (const QString& name : path.mid(FolderOf(item).size()).split(u'/', Qt::SkipEmptyParts))
        item = ListSubfolders(*item, name).value(name);
    m_tree->setCurrentItem(item);
    m_tree->scrollToItem(item);
}

void CFoldersPane::OnFolderChosen()
{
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
