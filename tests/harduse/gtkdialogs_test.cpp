/*
 * Tests the file dialogs that GTK draws by sending real key presses to their X windows with
 * xdotool, and then looks at what the program or the QFileDialog has made of them. Tests with a
 * Workplace answer each dialog in onDialog. The others start a zero timer before exec(), so that
 * their steps run inside the dialog's own event loop, and they end with reject() or a confirmation
 * so that exec() returns. Each test needs the xcb platform and is skipped elsewhere.
 */
#include "app/settings.h"
#include "files/formats/imagefile.h"
#include "harduse/workplace.h"
#include "platform/glossan/glossan.h"
#include "silentdrive.h"
#include "waituntil.h"
#include "widgets/dialogplace.h"
#include "widgets/filedialogs.h"

#include <QFileDialog>
#include <QMessageBox>
#include <QProcess>
#include <QTemporaryDir>

#pragma push_macro("signals") // GLib has a field of this name
#undef signals
#include <gtk/gtk.h>
#pragma pop_macro("signals")

using namespace Qt::StringLiterals;

// GTK's dialog has no widgets that a test could use.
static bool PressInGtkDialog(QDialog& dialog, const QStringList& keys)
{
    // xdotool chains its commands: search finds the visible window by its title, windowfocus gives
    // it the keyboard, and the keys follow. If no window matches, the exit code isn't 0 and the
    // result is false. With no keys at all, the call only focuses the window and tells whether it
    // is there.
    const QStringList focus{u"search"_s, u"--onlyvisible"_s, u"--name"_s, dialog.windowTitle(), u"windowfocus"_s};
    return QProcess::execute(u"xdotool"_s, focus + keys) == 0;
}

// It may not be there yet, or still be reading its folder and not take the first Return.
static void ConfirmGtkDialog(QDialog& dialog, QStringList keys)
{
    // This failure also keeps the loop below from starting, so the dialog is rejected at once.
    if (dialog.findChild<QLineEdit*>()) ADD_FAILURE() << "this dialog is Qt's";
    for (int tries = 0; tries < 100 && !testing::Test::HasFailure(); ++tries) {
        // Once the keys have been delivered, only Return is repeated, since a name typed twice
        // would be a different name. Until then the whole sequence is tried again. Each try gives
        // the dialog a second to close.
        if (PressInGtkDialog(dialog, keys)) keys = QStringList{u"key"_s, u"Return"_s};
        if (QTest::qWaitFor([&dialog] { return !dialog.isVisible(); }, 1000)) return;
    }
    ADD_FAILURE() << "no keys close the dialog " << qPrintable(dialog.windowTitle());
    // Without this, the caller would stay in the dialog's event loop after the failure.
    dialog.reject();
}

// It needs a display, so ./test runs it once more on a virtual one.
TEST(GtkDialogs, OpenAndSaveAPictureByKeysBesideASilentDrive)
{
    if (QGuiApplication::platformName() != u"xcb"_s) GTEST_SKIP() << "no display";
    Workplace user(false);
    const QString folder = user.Path(u"cells"_s), drive = folder + u"/drive"_s, opened = folder + u"/IMG_2.PNG"_s;
    QDir().mkdir(folder);
    for (const QString& name : {folder + u"/IMG_1.PNG"_s, opened})
        SaveImageFile(name, Workplace::Picture(0), {}, {});
    user.GetServices().profile.Set(ShellSettings::kOpenFolder, folder);
    user.onDialog = [&](QDialog& dialog) {
        QTest::qWait(1000); // until the files are listed
        {
            // It lasts only to the end of this block, so Return is sent and the picture is read
            // after it is gone.
            const SilentDrive silent(folder);
            PressInGtkDialog(dialog, {u"key"_s, u"Down"_s});
            QTest::qWait(500);
            EXPECT_FALSE(silent.HasFrozenWindow());
        }
        ConfirmGtkDialog(dialog, {u"key"_s, u"Return"_s});
    };
    user.Choose("ids_menuopen");
    // A dialog that failed opens no picture, so there is nothing to wait for.
    ASSERT_FALSE(HasFailure());
    WaitFor("the picture", [&] { return user.Front().window && user.Front().window->Path() == opened; });

    QDir().mkdir(drive);
    // This one is on a folder beside the pictures and lasts until the test ends, so both names are
    // typed and the picture is saved in its presence.
    const SilentDrive silent(drive);
    QStringList names{u"IMG_1.PNG"_s, u"12\" wafer.tif"_s}; // the first one isn't replaced
    user.onDialog = [&](QDialog& dialog) {
        const auto* files = qobject_cast<QFileDialog*>(&dialog);
        if (!files) return dialog.accept(); // the compression
        // One name left means that the dialog has come back after IMG_1.PNG was refused; it should
        // still propose that file in the same folder.
        if (names.size() == 1) {
            EXPECT_EQ(files->selectedFiles().value(0).toStdString(), folder.toStdString() + "/IMG_1.PNG");
        }
        // The line break at the end is typed as Return, so name and confirmation go out in one
        // call.
        ConfirmGtkDialog(dialog, {u"type"_s, names.takeFirst() + u'\n'});
    };
    user.Choose("ids_menusaveas");
    EXPECT_EQ(user.Front().window->Path().toStdString(), folder.toStdString() + "/12\" wafer.tif");
    EXPECT_FALSE(silent.HasFrozenWindow());
}

TEST(GtkDialogs, ATypedNameOpensThatFileOrNone)
{
    if (QGuiApplication::platformName() != u"xcb"_s) GTEST_SKIP() << "no display";
    Workplace user(false);
    const QString folder = user.Path(u"cells"_s) + u'/';
    QDir().mkdir(folder);
    // The names are easily confused: "cells.png" is also the end of "blue cells.png", "étude.png"
    // that of "une étude.png", and "IMG_2" begins two names. Matching by a part of the name could
    // open the wrong file.
    for (const QString& name :
         {u"blue cells.png"_s, u"cells.png"_s, u"une étude.png"_s, u"étude.png"_s, u"IMG_2.PNG"_s, u"IMG_20.PNG"_s})
        SaveImageFile(folder + name, Workplace::Picture(0), {}, {});
    user.GetServices().profile.Set(ShellSettings::kOpenFolder, folder);
    // Ctrl+Shift+U, the hexadecimal digits e9 and a space are GTK's way to enter U+00E9, which is
    // "é"; the rest of the name is typed as usual.
    const QStringList accented{u"key"_s, u"ctrl+shift+u"_s, u"e"_s, u"9"_s, u"space"_s, u"type"_s, u"tude.png"_s};
    // Four entries serve three openings: lost.png brings a message, after which the same command
    // has to ask again and gets cells.png. The last entry has neither the capitals nor the
    // extension of IMG_2.PNG and must still find it, not IMG_20.PNG.
    QList<QStringList> typed{
        {u"type"_s, u"lost.png"_s}, {u"type"_s, u"cells.png"_s}, accented, {u"type"_s, u"img_2"_s}};
    QString message;
    user.onDialog = [&](QDialog& dialog) {
        if (const auto* box = qobject_cast<QMessageBox*>(&dialog))
            message = box->text();
        else if (!typed.isEmpty())
            return ConfirmGtkDialog(dialog, typed.takeFirst());
        // Message boxes end here, and so does a file dialog that comes after the entries are used
        // up.
        dialog.reject();
    };
    for (const QString& name : {u"cells.png"_s, u"étude.png"_s, u"IMG_2.PNG"_s}) {
        user.Choose("ids_menuopen");
        WaitFor("the picture", [&] { return user.Front().window && user.Front().window->Path() == folder + name; });
    }
    // Only the last message is kept, so this also shows that none came after the one about
    // lost.png.
    EXPECT_EQ(message, glossan_string("ids_filenofound", {folder + u"lost.png"_s}));
}

// Else what is typed next still goes into the name.
TEST(GtkDialogs, ReturnClosesThemAtOnce)
{
    if (QGuiApplication::platformName() != u"xcb"_s) GTEST_SKIP() << "no display";
    const QTemporaryDir folder;
    bool isAtOnce = false;
    for (int tries = 0; tries < 10 && !isAtOnce; ++tries) { // a busy machine is slow, but not every time
        QFileDialog dialog = MakeFileDialog(nullptr, u"New file"_s, {folder.path()});
        dialog.setAcceptMode(QFileDialog::AcceptSave);
        dialog.selectFile(u"first"_s);
        QTimer::singleShot(0, &dialog, [&] {
            QTest::qWait(1000); // until GTK has read the folder
            PressInGtkDialog(dialog, {u"key"_s, u"Return"_s});
            // The limit is a fifth of a second, as a dialog that closes late is what this test
            // looks for. One quick try out of ten is enough.
            isAtOnce = QTest::qWaitFor([&] { return !dialog.isVisible(); }, 200);
            dialog.reject();
        });
        dialog.exec();
    }
    EXPECT_TRUE(isAtOnce);
}

// Such as the question at a logout.
TEST(GtkDialogs, HaveTheKeysAgainAfterAMessage)
{
    if (QGuiApplication::platformName() != u"xcb"_s) GTEST_SKIP() << "no display";
    const DialogFitter fitter;
    QWidget window;
    window.show();
    QFileDialog dialog = MakeFileDialog(&window, u"New file"_s, {QDir::homePath()});
    QTimer::singleShot(0, &dialog, [&] {
        // Empty keys: this waits until the dialog's window exists and gives it the focus, so that
        // the message has something to take it from.
        EXPECT_TRUE(WaitUntil([&] { return PressInGtkDialog(dialog, {}); }));
        QMessageBox message(&window);
        message.setWindowTitle(u"Question"_s);
        // open() returns at once, unlike exec(), so the steps below go on with both windows on the
        // screen.
        message.open();
        EXPECT_TRUE(WaitUntil([&] { return PressInGtkDialog(message, {}) && message.isActiveWindow(); }));
        // Away from the dialog: without a window manager, it would get keys that nobody has.
        const QStringList escape{u"mousemove"_s, u"9999"_s, u"9999"_s, u"key"_s, u"Escape"_s};
        // Escape is sent without a search for a window, so it goes to whichever has the keyboard.
        // That the dialog closes after the message shows that it has got the keys back.
        const auto closes = [&escape](const QDialog& shown) {
            return QProcess::execute(u"xdotool"_s, escape) == 0 && !shown.isVisible();
        };
        EXPECT_TRUE(WaitUntil([&] { return closes(message); }));
        EXPECT_TRUE(WaitUntil([&] { return closes(dialog); }));
        dialog.reject();
    });
    dialog.exec();
    // Finally the keyboard has to be back at the window that the dialog belongs to.
    EXPECT_TRUE(WaitUntil([&] { return WindowWithKeys() == window.winId(); }));
}

TEST(GtkDialogs, ATypedFolderIsTakenAsItIs)
{
    if (QGuiApplication::platformName() != u"xcb"_s) GTEST_SKIP() << "no display";
    const QTemporaryDir folder;
    // Both folders in slides begin with "o", so completing "slides/" by itself would add a letter
    // that nobody typed.
    for (const QString& slide : {u"slides/o1"_s, u"slides/others"_s, u"scans"_s})
        QDir(folder.path()).mkpath(slide);
    for (const QString& scan : {u"scans/pcb_1.tif"_s, u"scans/pcb_2.tif"_s})
        ASSERT_TRUE(QFile(folder.filePath(scan)).open(QFile::WriteOnly));
    const auto choose = [&](const QString& typed) {
        QFileDialog dialog = MakeFileDialog(nullptr, u"Folder"_s, {QDir::homePath()}, {});
        dialog.setFileMode(QFileDialog::Directory);
        QTimer::singleShot(0, &dialog, [&] { ConfirmGtkDialog(dialog, {u"type"_s, folder.filePath(typed)}); });
        // Only the last part of the path is compared. It would be empty if the path still ended in
        // a slash, and it is empty if nothing was chosen.
        return QFileInfo(ChooseOpenPaths(dialog).value(0)).fileName().toStdString();
    };
    EXPECT_EQ(choose(u"slides/"_s), "slides");
    EXPECT_EQ(choose(u"slides/other"_s), "others"); // the beginning of a name is completed
    // Still two folders: typing "slides/other" has completed a name and not created a folder.
    EXPECT_EQ(QDir(folder.filePath(u"slides"_s)).entryList(QDir::Dirs | QDir::NoDotAndDotDot).size(), 2);

    QFileDialog saving = MakeFileDialog(nullptr, u"New file"_s, {QDir::homePath()}, {});
    saving.setAcceptMode(QFileDialog::AcceptSave);
    QTimer::singleShot(0, &saving, [&] {
        EXPECT_TRUE(WaitUntil([&] { return PressInGtkDialog(saving, {u"type"_s, folder.filePath(u"scans/"_s)}); }));
        QTest::qWait(1000); // until GTK has read the folder
        // A list of completions would be a window of its own with the program's name as its title,
        // so here the search has to fail. The anchors leave out longer titles that contain the
        // name.
        const QStringList nameless{u"search"_s, u"--onlyvisible"_s, u"--name"_s, u"^test_harduse$"_s};
        EXPECT_NE(QProcess::execute(u"xdotool"_s, nameless), 0) << "a list of names covers the folders";
        PressInGtkDialog(saving, {u"key"_s, u"Return"_s});
        QTest::qWait(1000);
        // "pcb_" is the common beginning of both files in scans, which a completion could have put
        // into the name.
        EXPECT_NE(QFileInfo(saving.selectedFiles().value(0)).fileName(), u"pcb_"_s) << "nobody has given this name";
        saving.reject();
    });
    saving.exec();
}

static bool HasDarkGtkWindow()
{
    // Only the list is freed at the end of the scope; the windows in it belong to GTK.
    g_autoptr(GList) windows = gtk_window_list_toplevels();
    for (const GList* each = windows; each; each = each->next) {
        auto* const window = static_cast<GtkWidget*>(each->data);
        // It starts with an alpha of 0, so a window whose theme lacks this colour isn't taken for
        // a dark one. Green stands for the brightness: 0.2 counts as dark, 0.9 doesn't.
        GdkRGBA color{};
        gtk_style_context_lookup_color(gtk_widget_get_style_context(window), "theme_bg_color", &color);
        if (gtk_widget_get_visible(window) && color.alpha > 0 && color.green < 0.5) return true;
    }
    return false;
}

// On GNOME, Qt takes the program's colours from GTK's, and may keep them.
TEST(GtkDialogs, AreDarkWithTheProgramAndChangeNoOtherColours)
{
    if (QGuiApplication::platformName() != u"xcb"_s) GTEST_SKIP() << "no display";
    // Set before the dialog is made, so that it finds the program dark already.
    QApplication::setPalette(QPalette(Qt::black));
    QFileDialog dialog = MakeFileDialog(nullptr, u"New file"_s, {QDir::homePath()});
    QTimer::singleShot(0, &dialog, [&] {
        EXPECT_TRUE(WaitUntil(HasDarkGtkWindow));
        gboolean isAllDark = FALSE;
        // This setting holds for all GTK windows of the process, so it has to stay off while the
        // dialog itself is dark.
        g_object_get(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", &isAllDark, nullptr);
        EXPECT_FALSE(isAllDark);
        dialog.reject();
    });
    dialog.exec();
    QApplication::setPalette(QPalette()); // the desktop's again
}

#if QT_VERSION >= QT_VERSION_CHECK(6, 5, 0) // the older one takes no colours from GTK
// On GTK's desktops, for one of which ./test runs these, Qt has made GTK's theme before the first dialog.
TEST(GtkDialogs, LeaveTheProgramToFollowTheDesktopsColours)
{
    if (QGuiApplication::platformName() != u"xcb"_s) GTEST_SKIP() << "no display";
    const auto isDark = [] { return QApplication::palette().window().color().lightness() < 128; };
    const auto setTheme = [](const char* name) {
        g_object_set(gtk_settings_get_default(), "gtk-theme-name", name, nullptr);
    };
    // The dialog is gone again at the end of this line and is never shown; making it must not keep
    // the palette from following the theme.
    MakeFileDialog(nullptr, u"New file"_s, {QDir::homePath()});
    EXPECT_FALSE(isDark());
    setTheme("HighContrastInverse");
    EXPECT_TRUE(WaitUntil(isDark));
    // Going back to a light theme shows that the colours follow more than once, and leaves the
    // program light.
    setTheme("Adwaita");
    EXPECT_TRUE(WaitUntil([&] { return !isDark(); }));
}
#endif
