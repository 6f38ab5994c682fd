#include "capture/targetpage.h"

#include "capture/targetlist.h"
#include "platform/glossan/glossan.h"
#include "view/shell.h"
#include "widgets/chosenfile.h"
#include "widgets/dialogs.h"
#include "widgets/filedialogs.h"
#include "widgets/listctrlcy.h"
#include "widgets/messages.h"

#include <QBoxLayout>
#include <QHeaderView>

using namespace Qt::StringLiterals;

namespace {
constexpr int kNumberColumnWidth = 50;

FileType TargetFileType()
{
    return {glossan_dlgtext("IDD_TARGET", u"Target Files"_s), u"tgt"_s};
}
} // namespace

CTargetPage::CTargetPage(Shell& shell)
    : m_shell(shell), m_names(TargetNameList(shell.GetServices().paths)),
      m_list(new CListCtrlCy({glossan_string("ids_index"), glossan_string("ids_name")}))
{
    m_list->setSelectionMode(QAbstractItemView::SingleSelection);
    m_list->header()->setSectionResizeMode(0, QHeaderView::Interactive);
    m_list->setColumnWidth(0, kNumberColumnWidth);
    connect(m_list, &QTreeWidget::itemSelectionChanged, this, &CTargetPage::UpdateButtons);

    auto* buttons = new QVBoxLayout;
    auto* layout = new QHBoxLayout(this);
    layout->addWidget(m_list);
    layout->addLayout(buttons);
    AddButton(*buttons, "add", u"Add..."_s, [this] { Add(); });
    m_remove = AddButton(*buttons, "remove", u"Remove"_s, [this] { Remove(); });
    m_up = AddButton(*buttons, "up", u"Up"_s, [this] { Move(-1); });
    m_down = AddButton(*buttons, "down", u"Down"_s, [this] { Move(1); });
    buttons->addStretch();
    AddButton(*buttons, "import", u"Import..."_s, [this] { Import(); });
    AddButton(*buttons, "export", u"Export..."_s, [this] { Export(); });
    FillList(-1);
    glossan_dialog(this, "IDD_TARGET");
}

void CTargetPage::Apply()
{
    ApplyTargetList(m_shell, m_names);
}

void CTargetPage::Add()
{
    const auto name = AskName(this, {.title = glossan_string("ids_target"), .maxLength = kMaxTargetLength});
    if (!name) return;
    if (m_names.contains(*name)) return ShowMessage(this, glossan_string("ids_sametarget", {*name}));
    m_names << *name;
    OnEdited(m_list->CurrentRow());
    m_list->scrollToBottom();
}

void CTargetPage::Remove()
{
    m_names.removeAt(m_list->CurrentRow());
    OnEdited();
}

void CTargetPage::Move(int by)
{
    const int from = m_list->CurrentRow(), to = from + by;
    if (to < 0 || to >= m_names.size()) return;
    m_names.swapItemsAt(from, to);
    OnEdited(to);
}

void CTargetPage::Import()
{
    const QString path = AskOpenPath(this, TargetFileType());
    if (path.isEmpty()) return;
    const auto names = std::make_shared<QStringList>();
    WorkOnFile(this, path, [=] { *names = LoadTargetFile(path); });
    m_names = *names;
    OnEdited();
}

void CTargetPage::Export()
{
    if (const QString path = AskSavePath(this, TargetFileType()); !path.isEmpty())
        WorkOnFile(this, path, [path, names = m_names] { SaveTargetFile(path, names); });
}

void CTargetPage::OnEdited(int selected)
{
    FillList(selected);
    emit Modified();
}

void CTargetPage::FillList(int selected)
{
    m_list->clear();
    for (int number = 0; const QString& name : std::as_const(m_names))
        m_list->addTopLevelItem(new QTreeWidgetItem({QString::number(++number), name}));
    if (selected >= 0) m_list->SelectRow(selected);
    UpdateButtons();
}

void CTargetPage::UpdateButtons()
{
    const bool hasSelection = m_list->CurrentRow() >= 0;
    m_remove->setEnabled(hasSelection);
    for (QPushButton* button : {m_up, m_down})
        button->setEnabled(hasSelection && m_names.size() >= 2);
}
