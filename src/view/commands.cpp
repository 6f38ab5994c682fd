#include "view/commands.h"

#include "base/failure.h"
#include "platform/glossan/glossan.h"
#include "widgets/icons.h"

#include <QFileInfo>
#include <QMenu>

QList<ChosenImage> Target::ChosenImages() const
{
    if (!window) return {};
    QList<ChosenImage> selected = window->SelectedImages();
    return selected.empty() ? window->AllImages() : selected;
}

std::optional<int> Command::OrderIn(const char* menuName) const
{
    if (qstrcmp(menu, menuName) == 0) return order;
    for (const MenuPlace& place : alsoIn)
        if (qstrcmp(place.menu, menuName) == 0) return place.order;
    return std::nullopt;
}

bool CommandTable::Has(Editions editions) const
{
    return editions == Editions::Both || (editions == Editions::Astronomy) == m_astronomy;
}

void CommandTable::Add(MenuRow row)
{
    if (Has(row.editions)) m_menus.push_back(std::move(row));
}

void CommandTable::Add(Command row)
{
    if (Has(row.editions)) m_commands.push_back(std::move(row));
}

void CommandTable::Add(ToolWidget row)
{
    if (Has(row.editions)) m_toolWidgets.push_back(std::move(row));
}

void CommandTable::Add(ToolBarRow row)
{
    if (Has(row.editions)) m_toolBars.push_back(std::move(row));
}

void CommandTable::Add(StatusField row)
{
    if (Has(row.editions)) m_statusFields.push_back(std::move(row));
}

void CommandTable::Add(PaneRow row)
{
    if (Has(row.editions)) m_panes.push_back(std::move(row));
}

void CommandTable::Add(PreferenceRow row)
{
    if (Has(row.editions)) m_preferences.push_back(std::move(row));
}

const Command* CommandTable::Find(CommandId id) const
{
    const auto found = std::ranges::find(m_commands, id, &Command::id);
    return found == m_commands.end() ? nullptr : &*found;
}

const FileWindowRow* CommandTable::FindFileWindow(const QString& path) const
{
    const QString extension = QFileInfo(path).suffix().toLower();
    const auto found =
        std::ranges::find_if(m_fileWindows, [&](const auto& row) { return row.extensions.contains(extension); });
    return found == m_fileWindows.end() ? nullptr : &*found;
}

bool IsEnabled(const Command& command, const Target& target)
{
    const WindowKind kind = target.window ? target.window->Kind() : WindowKind::None;
    return command.windows.Has(kind) && (!command.enabled || command.enabled(target));
}

bool Run(const Command& command, const Target& target)
{
    return IsEnabled(command, target) && Guarded([&] { command.run(target); });
}

std::function<void(const Target&)> EditCommand(EditAction action, std::function<void(const Target&)> ofImage)
{
    return [action, ofImage = std::move(ofImage)](const Target& target) {
        if (target.window && target.window->TakesEdit(action))
            target.window->Edit(action);
        else if (ofImage)
            ofImage(target);
    };
}

std::function<bool(const Target&)> EditEnabled(EditAction action, std::function<bool(const Target&)> ofImage)
{
    return [action, ofImage = std::move(ofImage)](const Target& target) {
        return (target.window && target.window->TakesEdit(action)) || (target.view && ofImage && ofImage(target));
    };
}

void AddInOrder(std::vector<PlacedItem> items, const std::function<void()>& addLine)
{
    std::ranges::stable_sort(items, {}, &PlacedItem::order);
    for (size_t i = 0; i < items.size(); ++i) {
        if (i > 0 && items[i].order / 100 != items[i - 1].order / 100) addLine();
        items[i].add();
    }
}

namespace {
void AddCommand(QMenu& menu, const Command& command, const Target& target)
{
    const QString text = command.label ? command.label(target) : glossan_string(command.text);
    const QIcon icon = command.icon ? ProgramIcon(command.icon) : QIcon();
    QAction* action;
    if (command.fill) {
        QMenu* submenu = menu.addMenu(icon, text);
        action = submenu->menuAction();
        QObject::connect(submenu, &QMenu::aboutToShow, submenu, [submenu, &command, target] {
            submenu->clear();
            Guarded([&] { command.fill(*submenu, target); });
        });
    } else {
        action = menu.addAction(icon, text);
        action->setShortcuts(command.keys);
        action->setCheckable(bool(command.checked));
        action->setChecked(command.checked && command.checked(target));
        QObject::connect(action, &QAction::triggered, &menu, [&command, target] { Run(command, target); });
    }
    action->setEnabled(IsEnabled(command, target));
}
} // namespace

void FillMenu(QMenu& menu, const CommandTable& table, const char* name, const Target& target)
{
    std::vector<PlacedItem> items;
    for (const Command& command : table.Commands())
        if (const auto order = command.OrderIn(name))
            items.push_back({*order, [&] { AddCommand(menu, command, target); }});
    for (const MenuRow& row : table.Menus())
        if (qstrcmp(row.parent, name) == 0)
            items.push_back({row.order, [&] {
                                 QMenu* submenu = menu.addMenu(glossan_string(row.text));
                                 FillMenu(*submenu, table, row.name, target);
                                 submenu->menuAction()->setVisible(!submenu->isEmpty());
                             }});
    AddInOrder(std::move(items), [&] { menu.addSeparator(); });
}
