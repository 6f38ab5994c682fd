#include "widgets/dialogkeys.h"

#include "widgets/dialogs.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QComboBox>
#include <QDialog>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLayout>
#include <QMenu>
#include <QMessageBox>
#include <QPointer>
#include <QPushButton>
#include <private/qapplication_p.h>

using namespace Qt::StringLiterals;

namespace {

// On GTK's desktops, Qt gives Return to the list, check box or choice that has the focus, and even to the frame around
// a field, whose check mark it then takes away.
bool PassesReturnOn(const QWidget& widget)
{
    if (const auto* list = qobject_cast<const QComboBox*>(&widget)) return !list->isEditable();
    const auto* button = qobject_cast<const QAbstractButton*>(&widget);
    return qobject_cast<const QGroupBox*>(&widget) || qobject_cast<const CColorButton*>(&widget) ||
           (button && button->isCheckable() && !qobject_cast<const QPushButton*>(button));
}

constexpr const char* kLeft = "left"; // the control that had the keys when another window got them

bool HasTicks(const QWidget& widget)
{
    const auto* list = qobject_cast<const QAbstractItemView*>(&widget);
    return list && list->currentIndex().flags() & Qt::ItemIsUserCheckable;
}

// From a button that has become grey, Qt goes on to the next one, which may be Cancel. Space, pressed once more, is to
// change nothing: it would tick a box, or a row.
void FocusControlBefore(const QWidget& button)
{
    for (QWidget* each = button.previousInFocusChain(); each != &button; each = each->previousInFocusChain())
        if (each->focusPolicy() & Qt::TabFocus && each->isEnabled() && each->isVisible() &&
            !qobject_cast<QAbstractButton*>(each))
            return (HasTicks(*each) ? each->window() : each)->setFocus();
}

// In Qt 6.4, the Tab key keeps to the order in which the buttons were made. GNOME shows another, and OK was left out.
void LetTabFollow(const QDialogButtonBox& buttons)
{
    QWidget* before = nullptr;
    for (int i = 0; i < buttons.layout()->count(); ++i)
        if (QWidget* button = buttons.layout()->itemAt(i)->widget())
            QWidget::setTabOrder(std::exchange(before, button), button);
}

bool IsReturn(const QKeyEvent& event)
{
    return event.key() == Qt::Key_Return || event.key() == Qt::Key_Enter;
}

// In a message, Qt takes a letter for a button. Where No is proposed, it may belong to a word that was begun before the
// question came: only with Alt it means Yes.
bool MeansYesByChance(const QKeyEvent& press, const QMessageBox& box)
{
    const QKeySequence keys(Qt::ALT | Qt::Key(press.key()));
    return box.defaultButton() == box.button(QMessageBox::No) &&
           std::ranges::any_of(box.buttons(), [&](QAbstractButton* button) {
               return box.buttonRole(button) == QMessageBox::YesRole && button->shortcut() == keys;
           });
}

} // namespace

void EndTyping(QWidget& typedIn)
{
    const QPointer field(&typedIn);
    field->clearFocus();
    if (field) (field->isVisible() ? field.get() : field->parentWidget())->setFocus(); // a grid closes its editor
}

DialogKeys::DialogKeys()
{
    qApp->installEventFilter(this);
}

// X11 repeats a key by a release and a press that have the same time. Qt overlooks that when the press arrives late.
bool DialogKeys::IsHeldButton(const QKeyEvent& press) const
{
    const bool isRepeat = std::pair(press.key(), press.timestamp()) == m_released;
    return (IsReturn(press) || press.key() == Qt::Key_Space) &&
           (press.isAutoRepeat() || (isRepeat && QGuiApplication::platformName() == u"xcb"_s));
}

bool DialogKeys::eventFilter(QObject* watched, QEvent* event)
{
    if (event->type() == QEvent::KeyRelease) {
        const auto& key = *static_cast<QKeyEvent*>(event);
        m_released = {key.key(), key.timestamp()};
    }
    const bool isHeld = event->type() == QEvent::KeyPress && IsHeldButton(*static_cast<QKeyEvent*>(event));
    if (isHeld && qobject_cast<QMenu*>(watched)) return true; // the same key has opened it
    auto* widget = qobject_cast<QWidget*>(watched);
    auto* dialog = widget ? qobject_cast<QDialog*>(widget->window()) : nullptr;
    if (!dialog) return false;
    switch (event->type()) {
    case QEvent::WindowDeactivate:
        if (watched == dialog) dialog->setProperty(kLeft, QVariant::fromValue(QPointer(dialog->focusWidget())));
        break;
    case QEvent::WindowActivate:
        if (watched != dialog) break;
        if (const auto left = dialog->property(kLeft).value<QPointer<QWidget>>();
            left && qobject_cast<QAbstractButton*>(dialog->focusWidget()))
            left->isEnabled() ? left->setFocus() : FocusControlBefore(*left);
        if (!dialog->focusWidget()) {
            // Before, or what is selected in the window behind would no longer be.
            QApplicationPrivate::setFocusWidget(nullptr, Qt::ActiveWindowFocusReason);
            QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier); // Qt selects a field only after that
            watched->event(&tab); // through the application, it would also show a frame around a button
        }
        break;
    case QEvent::Show: // With a click's focus, Return would press the button again; or Cancel, once it is grey.
        if (qobject_cast<QPushButton*>(widget))
            widget->setFocusPolicy(Qt::FocusPolicy(widget->focusPolicy() & Qt::TabFocus));
        if (const auto* buttons = qobject_cast<QDialogButtonBox*>(widget)) LetTabFollow(*buttons);
        break;
    case QEvent::MouseButtonPress:
        if (qobject_cast<QPushButton*>(widget) && dialog->focusWidget()) EndTyping(*dialog->focusWidget());
        break;
    case QEvent::FocusOut:
        if (qobject_cast<QAbstractButton*>(widget) && !widget->isEnabled()) FocusControlBefore(*widget);
        break;
    case QEvent::KeyPress: {
        const auto* message = qobject_cast<QMessageBox*>(widget);
        if (message && MeansYesByChance(*static_cast<QKeyEvent*>(event), *message)) return true;
        auto* button = qobject_cast<QAbstractButton*>(widget);
        if (isHeld && (watched == dialog || (button && !button->autoRepeat())))
            return true; // it would answer the button's question
        if (!IsReturn(*static_cast<QKeyEvent*>(event))) break;
        if (PassesReturnOn(*widget))
            event->ignore(); // it goes on to the parent, and so to the dialog
        else if (button)
            button->click(); // whoever goes there with Tab means it; on Plasma, the marked one would be pressed
        else
            break;
        return true;
    }
    default:
        break;
    }
    return false;
}
