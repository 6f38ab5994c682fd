#include "base/files.h"
#include "harduse/workplace.h"
#include "measure/units/calibration.h"
#include "modal.h"
#include "smalldisk.h"
#include "widgets/progressdlg.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

// What is in front and has something to write.
struct Writer {
    const char* name;
    bool astronomy;
    Workplace::With with;
    void (*show)(Workplace&);
};

const Writer kWriters[] = {
    {"Image", false, Workplace::With::Nothing,
     [](Workplace& place) {
         place.OpenFile(place.Sample(0));
         place.DrawLine();
     }},
    {"Camera", false, Workplace::With::Nothing, [](Workplace& place) { place.OpenCamera(); }},
    {"Telescope", true, Workplace::With::Nothing, [](Workplace& place) { place.OpenCamera(); }},
    {"Records", false, Workplace::With::Database, [](Workplace& place) { place.OpenDatabase(); }},
    {"Log", false, Workplace::With::Accounts, [](Workplace& place) { place.OpenLog(); }},
};

// Those that write a file without asking for its name.
constexpr std::string_view kSaveAtOnce[] = {"ids_menusave",         "ids_menuquicksave",   "ids_menubatchsave",
                                            "ids_menuexternal",     "ids_menustartrecord", "ids_menustartbatchrecord",
                                            "ids_menucurrentreport"};

QMap<QString, QByteArray> Contents(const Workplace& place)
{
    QMap<QString, QByteArray> contents;
    for (const QString& path : place.Files({})) {
        const bool mayBeLost = path.contains("/cache/"_L1) || path.endsWith("/QtProject.conf"_L1);
        // The database of the accounts and its journals: the log is written a moment after each command, and SQLite
        // moves it from one file to the other when it likes.
        const bool isLog = path.endsWith(".db"_L1) || path.endsWith("-shm"_L1) || path.endsWith("-wal"_L1);
        const bool isLock = path.endsWith(".lock"_L1); // of settings that are being written, and gone at once
        if (!mayBeLost && !isLog && !isLock) contents.insert(path, ReadWholeFile(path));
    }
    return contents;
}

std::string ChangedFiles(QMap<QString, QByteArray> before, const QMap<QString, QByteArray>& after)
{
    QStringList changed;
    for (auto file = after.begin(); file != after.end(); ++file)
        if (!before.contains(file.key()) || before.take(file.key()) != *file) changed << file.key();
    return (changed + before.keys()).join(u'\n').toStdString();
}

// The user confirms every dialog.
class FullDisk : public testing::TestWithParam<size_t> {
protected:
    FullDisk()
    {
        place.onDialog = [this](QDialog& dialog) {
            const auto* files = qobject_cast<QFileDialog*>(&dialog);
            if (files && files->acceptMode() == QFileDialog::AcceptSave) m_mustBeTold = true;
            // What else is confirmed there would change the database, which lies on no disk of the user.
            const bool confirms = dialog.isModal() && (m_mustBeTold || files || !place.HasArchive());
            confirms ? place.Confirm(dialog) : dialog.reject();
        };
    }

    void ShowFront()
    {
        if (!m_windows.isEmpty() && m_windows == place.Frame().Windows() && m_active == place.Frame().ActiveWindow())
            return;
        place.Frame().CloseWindows(place.Frame().Windows());
        ProcessPostedEvents();
        front.show(place);
        m_windows = place.Frame().Windows();
        m_active = place.Frame().ActiveWindow();
    }

    void Try(const QString& name, const std::function<void()>& run, bool savesAtOnce = false)
    {
        SCOPED_TRACE(qPrintable(name));
        place.GetCalibration().Save(); // what the command before has changed; parts of it are settings
        place.GetServices().profile.Save();
        const QMap<QString, QByteArray> before = Contents(place);
        QMap<QString, QByteArray> after;
        place.warnings.clear();
        m_mustBeTold = savesAtOnce;
        {
            const SmallDisk disk(0);
            run();
            ProcessPostedEvents();
            WaitFor("the end of its work", [&] {
                return !place.Frame().findChild<CProgressDlg*>() &&
                       !(place.Camera().State() & (Recording | TimeLapse | TakingStill));
            });
            ProcessPostedEvents();
            after = Contents(place);
        }
        EXPECT_EQ(ChangedFiles(before, after), "");
        place.ForgetWarnings("ids_settingsnotsaved");
        place.warnings.removeIf([](const QString& text) { return text.endsWith(u'?'); });
        EXPECT_TRUE(!m_mustBeTold || !place.warnings.isEmpty()) << "nobody was told";
    }

    const Writer& front = kWriters[GetParam()];
    Workplace place{front.astronomy, front.with};

private:
    bool m_mustBeTold = false;
    QList<ChildWindow*> m_windows;
    ChildWindow* m_active = nullptr;
};

} // namespace

// Not a single byte can be written while a command runs. What was there stays as it was, no part of a file is left
// behind, and whoever saves something hears that it wasn't possible.
TEST_P(FullDisk, DamagesNoFileAndIsNoSecret)
{
    for (const Command& command : place.Commands().Commands()) {
        const std::string_view text = command.text;
        ShowFront();
        if (text == "ids_exit" || text == "ids_menuopenvideosource" || !IsEnabled(command, place.Front())) continue;
        if (!command.fill) {
            const bool savesAtOnce = std::ranges::count(kSaveAtOnce, text) > 0;
            Try(
                QLatin1String(command.text), [&] { ::Run(command, place.Front()); }, savesAtOnce);
            continue;
        }
        QMenu menu;
        command.fill(menu, place.Front());
        for (QAction* action : menu.actions())
            if (action->isEnabled() && !action->isSeparator()) Try(action->text(), [&] { action->trigger(); });
    }
}

INSTANTIATE_TEST_SUITE_P(, FullDisk, testing::Range<size_t>(0, std::size(kWriters)),
                         [](const auto& row) { return std::string(kWriters[row.param].name); });

TEST(FullDiskAtExit, LeavesWhatWasKeptAndIsNoSecret)
{
    Workplace place(false);
    Profile& profile = place.GetServices().profile;
    profile.WriteProfileInt(u"Test"_s, u"Value"_s, 1);
    profile.Save();
    const QMap<QString, QByteArray> before = Contents(place);
    QMap<QString, QByteArray> after;
    {
        const SmallDisk disk(0);
        profile.WriteProfileInt(u"Test"_s, u"Value"_s, 2);
        place.Exit();
        after = Contents(place);
    }
    EXPECT_EQ(ChangedFiles(before, after), "");
    for (const char* file : {"Test.conf", "test.unit", "test.magn"})
        EXPECT_FALSE(place.warnings.filter(QLatin1String(file)).isEmpty()) << file;
}
