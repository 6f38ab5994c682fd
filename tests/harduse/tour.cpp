#include "harduse/tour.h"

#include "camera/panelgroup.h"
#include "harduse/idlehands.h"
#include "modal.h"

#include <QComboBox>
#include <QDialogButtonBox>
#include <QDockWidget>
#include <QMenu>
#include <QMenuBar>
#include <QMessageBox>
#include <QScopeGuard>
#include <QTabWidget>
#include <QWizard>
#include <set>

using namespace Qt::StringLiterals;

namespace {

QList<QPointer<QTabWidget>> TabsOrNone(const QWidget& dialog)
{
    QList<QPointer<QTabWidget>> tabs = Within<QTabWidget>(dialog);
    if (tabs.isEmpty()) tabs << nullptr;
    return tabs;
}

class Tour : public QObject {
public:
    Tour(Workplace& place, const InFront& front, const std::function<void(QWidget&)>& look)
        : m_place(place), m_walk(place, front), m_look(look)
    {
        m_place.onDialog = [this](QDialog& dialog) { Visit(dialog); };
        qApp->installEventFilter(this);
    }
    ~Tour() override
    {
        m_place.onDialog = [](QDialog& dialog) { dialog.reject(); };
    }

    void LookAtPanes();
    void Run()
    {
        m_walk.ShowFront();
        LookAtPanes();
        for (QAction* menu : m_place.Frame().menuBar()->actions())
            Open(*menu->menu());
        for (const Command& command : m_place.Commands().Commands()) {
            m_walk.ShowFront();
            if (!IsEnabled(command, m_place.Front())) continue;
            command.fill ? Open(command) : m_walk.Run(command);
            ProcessPostedEvents();
        }
    }

private:
    void Open(QMenu& menu);
    void Open(const Command& command);
    void Visit(QDialog& dialog);
    void UseEverything(QWidget& window);
    bool eventFilter(QObject* watched, QEvent* event) override;

    Workplace& m_place;
    CommandWalk m_walk;
    const std::function<void(QWidget&)>& m_look;
    bool m_isInDialog = false;
    std::set<QString> m_used; // the dialogs whose buttons were tried
};

void Tour::LookAtPanes()
{
    for (const QPointer<CPanelGroup>& group : Within<CPanelGroup>(m_place.Frame()))
        group->SetOpen(true);
    for (const QPointer<QDockWidget>& pane : Within<QDockWidget>(m_place.Frame())) {
        pane->show();
        pane->raise();
        ProcessPostedEvents();
        m_look(*pane);
        UseEverything(*pane);
    }
    m_look(m_place.Frame());
}

void Tour::Open(QMenu& menu)
{
    menu.popup({}); // eventFilter looks at it
    ProcessPostedEvents();
    for (QAction* action : menu.actions())
        if (action->menu() && action->isEnabled()) Open(*action->menu());
    menu.close();
}

void Tour::Open(const Command& command)
{
    QMenu menu;
    command.fill(menu, m_place.Front());
    m_look(menu);
    for (QAction* action : menu.actions())
        if (action->isEnabled() && action->text().endsWith("..."_L1)) action->trigger();
}

void Tour::Visit(QDialog& dialog)
{
    const QPointer open(&dialog);
    const bool isNested = std::exchange(m_isInDialog, true);
    const QScopeGuard leave([&] { m_isInDialog = isNested; });
    m_look(dialog);
    if (qobject_cast<QFileDialog*>(&dialog)) return m_place.Confirm(dialog); // what follows it may have words, too
    if (auto* wizard = qobject_cast<QWizard*>(&dialog))
        for (int page = -1; std::exchange(page, wizard->currentId()) != page;) {
            m_look(dialog);
            wizard->button(QWizard::NextButton)->click();
        }
    if (!qobject_cast<QMessageBox*>(&dialog) &&
        m_used.insert(QLatin1String(dialog.metaObject()->className()) + dialog.windowTitle()).second)
        for (const QPointer<QTabWidget>& tabs : TabsOrNone(dialog))
            for (int page = 0; open && page < (tabs ? tabs->count() : 1); ++page) {
                if (tabs) tabs->setCurrentIndex(page);
                m_look(dialog);
                UseEverything(dialog);
                if (open) UseEverything(dialog); // the buttons for what was added
            }
    if (open && isNested) {
        for (QLineEdit* edit : dialog.findChildren<QLineEdit*>())
            if (edit->text().isEmpty()) edit->setText(u"1"_s);
        return m_place.Confirm(dialog); // what it adds to a list can be edited then
    }
    if (open) dialog.reject();
}

// Presses what may open a dialog or a menu, or bring other words.
void Tour::UseEverything(QWidget& window)
{
    const QPointer open(&window);
    QList<QPointer<QAbstractButton>> buttons = Within<QAbstractButton>(window);
    std::ranges::stable_partition(buttons, [](const auto& each) { return each->text().endsWith("..."_L1); });
    for (const QPointer<QAbstractButton>& button : buttons) { // one of the others may close it
        if (!open || !open->isVisible()) return;
        if (!button || !button->isVisible() || !button->isEnabled() ||
            qobject_cast<QDialogButtonBox*>(button->parent()) || qobject_cast<CPanelGroup*>(button->parent()) ||
            button->inherits("QDockWidgetTitleButton"))
            continue;
        button->click();
        ProcessPostedEvents();
    }
    if (open && open->isVisible()) m_look(window);
}

bool Tour::eventFilter(QObject* watched, QEvent* event)
{
    auto* menu = event->type() == QEvent::Show ? qobject_cast<QMenu*>(watched) : nullptr;
    if (menu)
        QMetaObject::invokeMethod(
            menu,
            [this, menu] {
                m_look(*menu);
                const QList<QAction*> all = menu->actions();
                const QList<QPointer<QAction>> actions(all.begin(), all.end()); // the first may delete the others
                menu->close();
                if (!m_isInDialog) return; // Run goes through the commands of the main window
                for (const QPointer<QAction>& action : actions)
                    if (action && action->isEnabled() && action->text().endsWith("..."_L1)) action->trigger();
            },
            Qt::QueuedConnection);
    return false;
}

} // namespace

void TourWindows(Workplace& place, const InFront& front, const std::function<void(QWidget&)>& look)
{
    Tour(place, front, look).Run();
}

void TourCamera(Workplace& place, const QString& id, const std::function<void(QWidget&)>& look)
{
    static constexpr InFront kNothing{"", [](Workplace&) {}};
    place.OpenCamera(id);
    Tour(place, kNothing, look).LookAtPanes();
}
