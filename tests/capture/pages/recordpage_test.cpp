/*
 * Checks how the recording page and the dialogs with number fields turn typed or stored settings
 * into values for recording. One test fills in the page, has Apply() refuse bad input, then reads
 * the accepted settings back through Naming. The other writes numbers outside the permitted range
 * to the profile, builds the dialogs on it and looks at what their fields show. Each case makes
 * its own FakeShell, and the profile has to be written before the page or dialog is built.
 */
#include "capture/pages/recordpage.h"

#include "capture/pages/autosheet.h"
#include "capture/pages/batchrecorddlg.h"
#include "files/formats/naming.h"
#include "testprogram.h"
#include "view/fakeshell.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDir>
#include <QLabel>
#include <QTest>

using namespace Qt::StringLiterals;

TEST(RecordPage, SaysWhereAndAsWhatRecordingsAreSaved)
{
    for (const bool astronomy : {false, true}) {
        SCOPED_TRACE(astronomy);
        FakeShell shell(astronomy);
        const QString section = astronomy ? u"Autoastro"_s : u"Auto"_s;
        // The relative path "night" typed below is resolved against this folder, so it has to be
        // stored under the section that belongs to the mode.
        shell.GetServices().profile.WriteProfileString(section, u"Path"_s, shell.Folder());
        CRecordPage page(shell);
        page.findChild<CPathEdit*>()->SetPath(u"night"_s); // beside the automatic images
        page.findChild<QComboBox*>(u"subfolder"_s)->setCurrentText(u"Date(YYYYMMDD)"_s);
        page.findChild<QComboBox*>(u"nameFormat"_s)->setCurrentIndex(6); // numbers
        page.findChild<QComboBox*>(u"type"_s)->setCurrentText(u"AVI"_s);
        auto* title = page.findChild<QLineEdit*>(u"prefix"_s);
        title->setText(u"a/b"_s);
        // A slash in the title makes Apply() throw before it stores anything: ext keeps its
        // initial value, 0 or 2 by mode, although AVI is already chosen.
        EXPECT_THROW(page.Apply(), Failure);
        EXPECT_EQ(shell.GetNaming().record.ext, astronomy ? 0 : 2) << "nothing counts yet";

        title->setText(u"Moon"_s);
        page.findChild<QCheckBox*>(u"LimitTimeOn"_s)->setChecked(true);
        auto* limit = page.findChild<CNumEdit*>(u"LimitTime"_s);
        limit->selectAll();
        // Typed key by key, since a field that merely dropped the fifth digit would leave a valid
        // 9000.
        QTest::keyClicks(limit, u"90000"_s);
        EXPECT_THROW(page.Apply(), Failure) << "it must not become 9000";
        limit->selectAll();
        QTest::keyClicks(limit, u"90"_s);
        page.Apply();
        const auto next = Naming(shell.GetServices()).MakeRecordFilePath({}); // as the next start reads it
        const QString today = QDate::currentDate().toString(u"yyyyMMdd"_s);
        EXPECT_EQ(next->path, u"%1/night/%2/Moon-0001.avi"_s.arg(shell.Folder(), today));
        EXPECT_EQ(next->limitTime, 90);
        EXPECT_EQ(next->limitFrame, 0);
    }
}

// What stands in the settings from elsewhere is brought into the range that can be typed.
TEST(RecordDialogs, Ranges)
{
    const struct {
        const char *section, *name;
        int stored, shown;
    } rows[] = {
        {"BatchRecord", "Number", 1, 2},
        {"BatchRecord", "Number", 20000, 10000},
        {"BatchRecord", "Inteval", 40000, 36000},
        {"Record", "LimitTime", 0, 1},
        {"Record", "LimitFrame", 2000000, 1000000},
        {"Auto", "Slot", 0, 1},
        {"Auto", "Times", 100000, 99999},
        {"Auto", "Quality", 24, 25},
        {"Auto", "FrameRate", 31, 30},
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.name);
        FakeShell shell;
        shell.GetServices().profile.WriteProfileInt(QLatin1String(row.section), QLatin1String(row.name), row.stored);
        CBatchRecordDlg batch(shell.GetServices().profile);
        CAutoSheet timelapse(shell, false);
        CRecordPage record(shell);
        // The three windows are searched in turn, because a row doesn't say which of them has its
        // field.
        auto* number = batch.findChild<CNumEdit*>(QLatin1String(row.name));
        if (!number) number = timelapse.findChild<CNumEdit*>(QLatin1String(row.name));
        if (!number) number = record.findChild<CNumEdit*>(QLatin1String(row.name));
        EXPECT_EQ(number->GetInt(), row.shown);
        // A stored value is clamped, but the same value given to SetValue() is refused.
        EXPECT_FALSE(number->SetValue(row.stored));
    }
}
