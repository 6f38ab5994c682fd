/*
 * Works the program as its user would: finds controls by the words on them, presses and types, and
 * works in the dialogs that come up. A modal dialog keeps the call that opened it from returning,
 * so InDialog does its work from a timer that runs in the dialog's own event loop. Day holds the
 * main window and a queue of answers to messages, which must be filled before the step that brings
 * the message. The home folder outlives the window, so that Quit and then Start give the next day
 * with the same data.
 */
#include "days/day.h"

#include "camera/camerapane.h"
#include "camera/panelgroup.h"
#include "capture/live/settings.h"
#include "capture/live/videoframe.h"
#include "files/formats/imagefile.h"
#include "measure/calibration/calibrationlayer.h"
#include "measure/document/blob.h"
#include "view/save/savedlg.h"
#include "widgets/progressdlg.h"

#include <QComboBox>
#include <QDirIterator>
#include <QLabel>
#include <QListView>
#include <QMenu>
#include <QPushButton>
#include <QRegularExpression>
#include <QTabWidget>
#include <QTest>

using namespace Qt::StringLiterals;

namespace {

// Start's opener answers this id with the test's own camera and hands other ids on as they are.
const QString kPluggedIn = u"plugged-in"_s;

QString Plain(QString text)
{
    // An & goes unless a space follows it: "Save &As..." becomes "Save As", and "Black && White"
    // becomes "Black & White".
    static const QRegularExpression decoration(uR"(&(?! )|(\.\.\.|:)\s*$)"_s);
    return text.remove(decoration);
}

bool IsWorkedIn(const QWidget* widget)
{
    // OnMessage answers the message boxes, and a progress dialog that comes up first must not be
    // taken for the one that InDialog waits for.
    return qobject_cast<const QDialog*>(widget) && widget->isVisible() && !qobject_cast<const QMessageBox*>(widget) &&
           !qobject_cast<const CProgressDlg*>(widget);
}

QWidgetList ShownDialogs()
{
    QWidgetList dialogs = QApplication::topLevelWidgets();
    dialogs.removeIf(std::not_fn(IsWorkedIn));
    return dialogs;
}

} // namespace

QAbstractButton& ButtonIn(const QWidget& parent, const QString& text)
{
    // The object name serves buttons that show no text. isVisibleTo leaves out what is hidden
    // within the parent, yet doesn't ask whether the parent itself is on the screen.
    for (QAbstractButton* button : parent.findChildren<QAbstractButton*>())
        if (button->isVisibleTo(&parent) &&
            (Plain(button->text()) == text || button->accessibleName() == text || button->objectName() == text))
            return *button;
    GiveUp(u"no button "_s + text);
}

// The label's buddy, else the nearest one that stands to the right of it or below.
QWidget& ControlAfter(const QWidget& parent, const QString& label, const QMetaObject& kind)
{
    ProcessPostedEvents(); // lays them out
    // Positions in the parent's coordinates can be compared even if the widgets lie in different
    // containers.
    const auto placeOf = [&](const QWidget* widget) { return QRect(widget->mapTo(&parent, QPoint()), widget->size()); };
    QWidgetList shown = parent.findChildren<QWidget*>();
    shown.removeIf([&](const QWidget* each) { return !each->isVisibleTo(&parent); });
    // The text of a line edit is its content, which could happen to equal the label.
    const auto named = std::ranges::find(shown, label, [](const QWidget* each) {
        return qobject_cast<const QLineEdit*>(each) ? QString() : Plain(each->property("text").toString());
    });
    if (named == shown.end()) GiveUp(u"no label "_s + label);
    // A buddy of another kind, or none, leaves the choice to the positions below.
    if (const auto* text = qobject_cast<QLabel*>(*named); text && kind.cast(text->buddy())) return *text->buddy();

    const QRect from = placeOf(*named);
    shown.removeIf([&, self = *named](const QWidget* each) {
        const QRect place = placeOf(each);
        return each == self || !kind.cast(each) || place.bottom() <= from.top() || place.right() < from.left();
    });
    if (shown.isEmpty()) GiveUp(u"nothing after "_s + label);
    // Controls that begin above the label's middle count as one row, where the leftmost wins. For
    // a label from y 100 to 119 the middle is 109: tops of 96 and 104 both count as 109, and a top
    // of 130 comes after them.
    return **std::ranges::min_element(shown, {}, [&](const QWidget* each) {
        const QRect place = placeOf(each);
        return std::pair(std::max(place.top(), from.center().y()), place.left());
    });
}

void Press(const QWidget& parent, const QString& button)
{
    ProcessPostedEvents(); // shows what was just added
    // Only the enabling is waited for; a button that doesn't exist ends the wait at once, as
    // ButtonIn throws.
    WaitFor(qPrintable(button), [&] { return ButtonIn(parent, button).isEnabled(); });
    ButtonIn(parent, button).click();
}

void Type(const QWidget& parent, const QString& label, const QString& text)
{
    auto& edit = After<QLineEdit>(parent, label);
    if (!edit.isEnabled()) GiveUp(label + u" is disabled"_s);
    // The keys then replace the old text. They go in one by one, so that validators and textEdited
    // take part, which setText would pass by.
    edit.selectAll();
    QTest::keyClicks(&edit, text);
}

void Pick(const QWidget& parent, const QString& label, const QString& entry)
{
    auto& list = After<QComboBox>(parent, label);
    const int index = list.findText(entry, Qt::MatchStartsWith);
    if (index < 0 || !list.isEnabled()) GiveUp(u"%1 doesn't offer %2"_s.arg(label, entry));
    list.setCurrentIndex(index);
    // Qt sends this signal only for a choice by the user, not for setCurrentIndex.
    emit list.activated(index);
}

void PickTab(const QWidget& parent, const QString& title)
{
    for (QTabWidget* tabs : parent.findChildren<QTabWidget*>())
        for (int i = 0; i < tabs->count(); ++i)
            if (Plain(tabs->tabText(i)) == title) return tabs->setCurrentIndex(i);
    GiveUp(u"no tab "_s + title);
}

void PickFromMenu(const QWidget& parent, const QString& button, const QString& item)
{
    QMenu& menu = *dynamic_cast<QPushButton&>(ButtonIn(parent, button)).menu();
    // The menu is never popped up, so a menu that is filled on this signal would otherwise be
    // found empty.
    emit menu.aboutToShow();
    for (QAction* action : menu.actions())
        if (Plain(action->text()) == item && action->isEnabled()) return action->trigger();
    GiveUp(u"%1 doesn't offer %2"_s.arg(button, item));
}

void InDialog(const std::function<void()>& action, const DialogWork& work)
{
    // Dialogs that are open already don't count, which lets one InDialog run within the work of
    // another.
    const QWidgetList before = ShownDialogs();
    std::exception_ptr failure;
    bool isDone = false;
    QTimer watch;
    watch.callOnTimeout([&] {
        for (QWidget* widget : ShownDialogs()) {
            if (before.contains(widget)) continue;
            // The work may run event loops of its own, in which the timer would start it a second
            // time.
            watch.stop();
            // The work closes the dialog, which may delete it; the pointer is then null and reject
            // is left out.
            const QPointer dialog(static_cast<QDialog*>(widget));
            try {
                work(*dialog);
            } catch (...) { // it must not cross the dialog's event loop
                failure = std::current_exception();
                if (dialog) dialog->reject();
            }
            isDone = true;
            return;
        }
    });
    watch.start(1);
    // With a modal dialog this returns after the work is done. With another it returns at once,
    // and the timer fires during the wait below.
    action();
    WaitFor("a dialog", [&] { return isDone; });
    if (failure) std::rethrow_exception(failure);
}

DialogWork EnterFile(const QString& path)
{
    // The path is copied into the function, which runs after EnterFile has returned.
    return [path](QDialog& dialog) {
        dialog.findChild<QListView*>(u"listView"_s)->clearSelection(); // typing does so only in an active window
        After<QLineEdit>(dialog, u"File name"_s).setText(path);
        dialog.accept();
    };
}

PixelValue MeanOf(const PackedDib& image, const QRect& area)
{
    // In 16 bits a sum could pass the range of int after some 32,768 bright pixels. The area must
    // not be empty, as its size is the divisor.
    int64_t red = 0, green = 0, blue = 0;
    for (int y = area.top(); y <= area.bottom(); ++y)
        for (int x = area.left(); x <= area.right(); ++x) {
            const PixelValue pixel = PixelAt(image, x, y);
            red += pixel.red;
            green += pixel.green;
            blue += pixel.blue;
        }
    const int count = area.width() * area.height();
    return {int(red / count), int(green / count), int(blue / count)};
}

SavedPicture::SavedPicture(const QString& path)
{
    OpenedImage opened = OpenImageFile(path);
    image = opened.image;
    info = opened.info;
    scale = ReadScaleBlob(info.measurementBlob);
}

Day::Day(bool astronomy) : m_astronomy(astronomy)
{
    // The settings below are reached through the window's services, so the window has to exist
    // first.
    Start();
    window->GetServices().profile.Set(CaptureSettings::kEverySimulated, true);
    window->GetServices().profile.WriteProfileString(u"QuickSave"_s, u"Path"_s, home.path());
    emit Camera().DevicesChanged();
}

void Day::TearDown()
{
    EXPECT_TRUE(m_answers.empty()) << "a message didn't come";
    // A test may have quit by itself, which leaves no window.
    if (window) Quit();
}

void Day::Start(bool withAccounts)
{
    // The camera is looked up when the opener is called, so PlugIn can set it long after Start.
    const auto opener = [this](const QString& id) {
        return id == kPluggedIn ? trelm_device(m_pluggedIn) : trelm_device(id);
    };
    window = std::make_unique<MainWindow>(home.path(), m_astronomy, opener, withAccounts);
    Frame().resize(1366, 740);
    Frame().show();
}

void Day::Quit()
{
    // After a failure the window is just destroyed, since closing it could ask questions that have
    // no answer in the queue.
    if (!HasFailure()) {
        EXPECT_TRUE(Frame().close());
    }
    EXPECT_EQ(window->failures.join(u' ').toStdString(), "");
    window.reset();
}

void Day::OnMessage(QMessageBox& box)
{
    // A box without the expected button gives null too and counts as unexpected; the answer then
    // stays in the queue.
    QAbstractButton* answer = m_answers.empty() ? nullptr : box.button(m_answers.front());
    if (!answer) {
        ADD_FAILURE() << "unexpected message: " << box.text().toStdString();
        return box.reject();
    }
    // Taken out before the click, which may bring the next message at once.
    m_answers.pop_front();
    answer->click();
}

void Day::ShowLive()
{
    Frame().Activate(CurrentVideoFrame(Frame()));
}

void Day::Choose(const QString& command, const char* menu)
{
    const Command& found = EnabledCommand(qPrintable(command), [&](const Command& row) {
        return row.run && (!menu || row.OrderIn(menu)) &&
               Plain(row.label ? row.label(Front()) : glossan_string(row.text)) == command;
    });
    // The :: passes by the Run that testing::Test has of its own.
    if (!::Run(found, Front())) GiveUp(command + u" failed: "_s + window->failures.join(u' '));
}

void Day::Choose(const QString& command, const DialogWork& work)
{
    InDialog([&] { Choose(command); }, work);
}

CScopeView& Day::Opened(const std::function<void()>& action)
{
    ChildWindow* opened = nullptr;
    // Ends the connection when the function is left, also by an exception, before the variable
    // that the handler writes to is gone.
    const QObject listener;
    QObject::connect(&Frame().Events(), &ShellEvents::WindowOpened, &listener, [&](ChildWindow* it) { opened = it; });
    action();
    WaitFor("a new window", [&] { return opened != nullptr; });
    Frame().Activate(opened);
    return FrontView();
}

void Day::OpenCamera(const QString& name)
{
    Press(*Frame().findChild<CCameraPane*>(), name);
    // The name is compared as well, because a camera that was open before would meet the first
    // condition.
    WaitFor("the camera", [&] { return Camera().IsOpen() && Camera().Device().name == name; });
    WaitForFrames(1);
}

void Day::PlugIn(std::shared_ptr<ISarnixCamera> camera)
{
    // Must be set before Open, whose id leads the opener to it.
    m_pluggedIn = std::move(camera);
    Camera().Open({kPluggedIn, m_pluggedIn->Model().name});
    WaitFor("the camera", [&] { return Camera().IsOpen() && Camera().Device().id == kPluggedIn; });
}

double Day::Calibrate()
{
    double pixels = 0;
    WillAnswer(QMessageBox::Yes); // though the video is not at 100%
    Choose(u"Calibrate"_s, [&](QDialog& dialog) {
        pixels = Live().FindLayer<CalibrationLayer>()->Line().length();
        Type(dialog, u"Magnification"_s, u"50X"_s);
        Type(dialog, u"Actual Length"_s, u"80"_s); // micrometres
        Press(dialog, u"OK"_s);
    });
    // The line is declared to be 80 micrometres long: 400 pixels would give 400 / 80e-6 =
    // 5,000,000 pixels per metre.
    return pixels / 80e-6;
}

void Day::DrawLine(const QRect& line)
{
    Choose(u"Horizontal"_s, "measure.line");
    // A width of 201 from x = 100 puts the ends at 100 and 300, so the line is 200 long. The 0.4
    // moves each click off the pixel's corner into the pixel.
    for (const QPoint end : {line.topLeft(), line.topRight()})
        ClickImage(end + QPointF(0.4, 0.4));
}

QStringList Day::Files(const QString& pattern) const
{
    QStringList paths;
    for (QDirIterator it(m_files.path(), {pattern}, QDir::Files, QDirIterator::Subdirectories); it.hasNext();)
        paths << it.next();
    // QDirIterator promises no order.
    paths.sort();
    return paths;
}

SavedPicture Day::SaveAs(const QString& name)
{
    // Accepts the save options as they are offered, for as long as this function runs.
    const WithDialogs<CSaveDlg> options([](CSaveDlg& dialog) { dialog.accept(); });
    Choose(u"Save As"_s, EnterFile(File(name)));
    // The file may come after the command has returned. The name should be new, or an older file
    // would end the wait.
    WaitFor(qPrintable(name), [&] { return QFile::exists(File(name)); });
    return SavedPicture(File(name));
}

CScopeView& Day::Open(const QString& path)
{
    return Opened([&] { Frame().OpenPath(path); });
}
