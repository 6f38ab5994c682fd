#include "widgets/dialogplace.h"

#include "widgets/afterpaint.h"
#include "widgets/gtkdialogs.h"
#include "widgets/plaintexts.h"

#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QFormLayout>
#include <QHeaderView>
#include <QMessageBox>
#include <QRadioButton>
#include <QScrollBar>
#include <QWindow>
#include <private/qguiapplication_p.h>
#include <xcb/xcb.h>

using namespace Qt::StringLiterals;

void MoveToCorner(QDialog& dialog)
{
    if (!dialog.testAttribute(Qt::WA_Resized)) dialog.adjustSize();
    if (!dialog.parentWidget()) return;
    const QRect window = dialog.parentWidget()->window()->geometry();
    const int margin = 2 * dialog.fontMetrics().height();
    dialog.move(std::max(window.left(), window.right() - dialog.width() - margin),
                std::max(window.top(), window.bottom() - dialog.height() - 2 * margin));
}

// An estimate: the bar is the window manager's, with its own font and buttons. Qt appends the program's name.
static int TitleBarWidth(const QDialog& dialog)
{
    QFont font = dialog.font();
    font.setBold(true);
    const QFontMetrics metrics(font);
    const QString title = u"%1 — %2"_s.arg(dialog.windowTitle(), QApplication::applicationDisplayName());
    return std::min(metrics.horizontalAdvance(title) + 7 * metrics.height(), 26 * metrics.height());
}

// Columns that share a list would get narrower than their titles.
static void ShowWholeTitles(const QHeaderView& header)
{
    if (header.orientation() != Qt::Horizontal || header.isHidden()) return;
    int fixed = 0, stretched = 0, widest = 0;
    for (int column = 0; column < header.count(); ++column) {
        if (header.isSectionHidden(column)) continue;
        const int width = header.sectionSizeHint(column);
        const bool stretches = header.sectionResizeMode(column) == QHeaderView::Stretch;
        stretches ? ++stretched : fixed += std::max(width, header.sectionSize(column));
        if (stretches) widest = std::max(widest, width);
    }
    if (!stretched) return; // the user sets the widths, and can scroll
    auto* list = static_cast<QAbstractScrollArea*>(header.parentWidget());
    const int frame = 2 * list->frameWidth() + list->verticalScrollBar()->sizeHint().width();
    list->setMinimumWidth(std::max(list->minimumWidth(), fixed + stretched * widest + frame));
}

// The room is asked of the layout, since one of a fixed size overrules the dialog's minimum.
static void MakeTitleRoom(QDialog& dialog)
{
    for (const QHeaderView* header : dialog.findChildren<QHeaderView*>())
        ShowWholeTitles(*header);
    for (QAbstractButton* button : dialog.findChildren<QAbstractButton*>())
        if (qobject_cast<QCheckBox*>(button) || qobject_cast<QRadioButton*>(button))
            button->setText(WrapTip(button->text())); // else a long one would widen the dialog beyond a small screen
    const auto strut = [&dialog] {
        return new QSpacerItem(TitleBarWidth(dialog), 0, QSizePolicy::Minimum, QSizePolicy::Fixed);
    };
    if (auto* column = qobject_cast<QVBoxLayout*>(dialog.layout()))
        column->addItem(strut());
    else if (auto* grid = qobject_cast<QGridLayout*>(dialog.layout()))
        grid->addItem(strut(), grid->rowCount(), 0, 1, -1);
    else if (auto* form = qobject_cast<QFormLayout*>(dialog.layout()))
        form->setItem(form->rowCount(), QFormLayout::SpanningRole, strut());
}

WId WindowWithKeys()
{
    xcb_connection_t* const x11 = qApp->nativeInterface<QNativeInterface::QX11Application>()->connection();
    const std::unique_ptr<xcb_get_input_focus_reply_t, decltype(&free)> answer(
        xcb_get_input_focus_reply(x11, xcb_get_input_focus(x11), nullptr), free);
    return answer ? answer->focus : 0;
}

// When a window closes, some desktops would give its keys to the program that had them last, or to a floating pane. And
// after a click behind a modal dialog, the window there may have them already: Qt refused them, and would hear nothing
// more. A keyboard grab that ends has X11 tell again who has them.
static void GiveKeysBack(QWindow& window)
{
    if (QGuiApplication::platformName() != u"xcb"_s) return;
    if (QWindow* next = window.transientParent(); next && WindowWithKeys() == window.winId()) {
        QGuiApplicationPrivate::hideModalWindow(&window); // as Qt does a moment later
        QWindow* dialog = nullptr;
        if (QGuiApplicationPrivate::instance()->isWindowBlocked(next, &dialog)) next = dialog; // one that is still open
        next->isVisible() ? next->requestActivate() : FocusGtkDialog();
    }
    if (QGuiApplication::focusWindow() != &window) return;
    window.setKeyboardGrabEnabled(true);
    window.setKeyboardGrabEnabled(false);
}

// Desktops darken the window behind a dialog that comes as a modal one. So it only becomes modal when it is there, and
// only Qt hears of that.
static void BecomeModal(QDialog& dialog)
{
    QWindow* const window = dialog.windowHandle();
    window->setModality(dialog.windowModality());
    QGuiApplicationPrivate::showModalWindow(window);
    // GNOME gives it no focus when a key was pressed meanwhile. Who works in another program keeps the keys there.
    new AfterPaint(&dialog, [&dialog] {
        if (QApplication::activeWindow() && QApplication::activeModalWidget() == &dialog) dialog.activateWindow();
    });
}

DialogFitter::DialogFitter()
{
    qApp->installEventFilter(this);
}

bool DialogFitter::eventFilter(QObject* watched, QEvent* event)
{
    const QEvent::Type type = event->type();
    if (type != QEvent::Polish && type != QEvent::Show && type != QEvent::ShowToParent) return false;
    if (auto* window = qobject_cast<QWindow*>(watched))
        connect(
            window, &QWindow::visibleChanged, window, [window] { GiveKeysBack(*window); }, Qt::SingleShotConnection);
    auto* dialog = qobject_cast<QDialog*>(watched);
    if (!dialog || event->spontaneous()) return false;
    if (type == QEvent::Polish && !qobject_cast<QMessageBox*>(dialog)) MakeTitleRoom(*dialog);
    if (type == QEvent::Show && dialog->isModal()) dialog->windowHandle()->setModality(Qt::NonModal);
    if (type == QEvent::ShowToParent && dialog->isModal()) BecomeModal(*dialog);
    return false;
}
