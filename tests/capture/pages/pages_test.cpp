#include "base/files.h"
#include "capture/pages/autosheet.h"
#include "capture/pages/formatdlgs.h"
#include "capture/pages/metadatapage.h"
#include "capture/pages/schedulerows.h"
#include "capture/pages/stillpages.h"
#include "files/formats/metadatadraft.h"
#include "files/formats/naming.h"
#include "modal.h"
#include "view/fakeshell.h"
#include "view/save/savedlg.h"
#include "widgets/dialogs.h"
#include "widgets/numedit.h"

#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QMessageBox>
#include <QShortcut>
#include <QTest>
#include <QTreeWidget>

using namespace Qt::StringLiterals;

namespace {
void Type(const QWidget& dialog, const QString& field, const QString& text)
{
    auto* number = dialog.findChild<CNumEdit*>(field);
    number->selectAll();
    QTest::keyClicks(number, text);
}
} // namespace

TEST(QuickSavePage, ShowsAndStoresWhereImagesGo)
{
    FakeShell shell;
    const QString folder = shell.Folder() + u"/quick"_s;
    CQuickSavePage page(shell);
    page.findChild<CPathEdit*>()->SetPath(folder);
    page.findChild<QComboBox*>(u"subfolder"_s)->setCurrentIndex(1);
    page.findChild<QComboBox*>(u"nameFormat"_s)->setCurrentIndex(6);
    page.findChild<QComboBox*>(u"type"_s)->setCurrentText(u"jpg (JPEG)"_s);
    page.findChild<QComboBox*>(u"rawType"_s)->setCurrentText(u"raw (RAW)"_s);
    PressButton(page, "rename");
    page.findChild<QLineEdit*>(u"prefix"_s)->setText(u"a?"_s);
    EXPECT_THROW(page.Apply(), Failure);
    EXPECT_NE(shell.GetNaming().GetSaveFolder(u"QuickSave"_s, false), folder);

    page.findChild<QLineEdit*>(u"prefix"_s)->setText(u"Cell"_s);
    page.Apply();
    Naming next(shell.GetServices()); // as the next start reads it
    const QString path = next.BuildAutoSavePath({.folder = next.GetSaveFolder(u"QuickSave"_s, false)});
    EXPECT_EQ(path, u"%1/%2/Cell0001.jpg"_s.arg(folder, QDate::currentDate().toString(u"yyyyMMdd"_s)));
    EXPECT_EQ(page.findChild<QLabel*>(u"sample"_s)->text(), path);
    EXPECT_EQ(next.automatic.rawExtension, u"raw"_s);
    EXPECT_TRUE(next.renameQuickSave);
    EXPECT_NE(next.GetSaveFolder(u"Auto"_s, false), folder) << "a time-lapse has a folder of its own";
}

TEST(QuickSavePage, IsNotWidenedByALongFolderName)
{
    FakeShell shell;
    CQuickSavePage page(shell);
    const auto* sample = page.findChild<QLabel*>(u"sample"_s);
    const int width = sample->parentWidget()->minimumSizeHint().width();
    page.findChild<CPathEdit*>()->SetPath(shell.Folder() + u'/' + QString(200, u'n'));
    EXPECT_TRUE(sample->text().contains(u"nnn"_s));
    EXPECT_EQ(sample->parentWidget()->minimumSizeHint().width(), width) << "OK would lie beyond the screen";
}

TEST(MetadataPage, ShowsWholeDescriptions)
{
    for (const bool astronomy : {false, true}) {
        FakeShell shell(astronomy);
        CMetadataPage page(shell.GetServices());
        const QAbstractItemView* list = page.findChild<QTreeWidget*>();
        const QHeaderView& header = *page.findChild<QTreeWidget*>()->header();
        const int last = header.count() - 1;
        page.resize(300, 300);
        page.show();
        EXPECT_GE(header.sectionSize(last), list->sizeHintForColumn(last));
        EXPECT_EQ(header.sectionPosition(1) > 0, astronomy) << "the FITS keywords stand before";
    }
}

TEST(AutoastroPage, KeepsNumbersThatDontApply)
{
    FakeShell shell(true);
    CAutoastroPage page(shell, true);
    page.findChild<CPathEdit*>()->SetPath(shell.Folder());
    EXPECT_TRUE(page.findChild<QLabel*>(u"sample"_s)->text().endsWith(u".fit"_s));
    Type(page, u"AutoastroInteval"_s, u"86401"_s);
    Type(page, u"AutoastroTimes"_s, u"12"_s);
    page.findChild<QLineEdit*>(u"prefix"_s)->setText(u"Sun"_s);
    EXPECT_THROW(CommitNumbers(&page), Failure);
    PressButton(page, "everyFrame");
    CommitNumbers(&page);
    page.Apply();
    const TimeLapseSettings settings = ReadTimeLapseSettings(shell.GetServices());
    EXPECT_TRUE(settings.everyFrame);
    EXPECT_EQ(settings.interval, 6);
    EXPECT_EQ(settings.shots, 12);
    EXPECT_EQ(Naming(shell.GetServices()).automatic.title, u"Sun"_s) << "also if the program is killed";
}

TEST(AutoSheet, StaysOnAPageUntilItIsInOrder)
{
    FakeShell shell;
    shell.GetServices().profile.WriteProfileString(u"Auto"_s, u"Path"_s, shell.Folder());
    CAutoSheet wizard(shell, false);
    wizard.show();
    PressButton(wizard, "avi");
    Type(wizard, u"Slot"_s, u"0"_s);
    wizard.next();
    EXPECT_EQ(wizard.currentId(), CAutoSheet::kModePage);
    Type(wizard, u"Slot"_s, u"2"_s);
    wizard.next();
    EXPECT_EQ(wizard.currentId(), CAutoSheet::kVideoPage);
    EXPECT_EQ(ReadTimeLapseSettings(shell.GetServices()).interval, 2);

    wizard.accept(); // without a name
    wizard.findChild<CPathEdit*>(u"file"_s)->SetPath(u"night."_s);
    PressButton(wizard, "compressed");
    Type(wizard, u"Quality"_s, u"240"_s);
    wizard.accept();
    EXPECT_EQ(shell.failures.join(u' '), u"ids_intminmax ids_stepdir ids_outofrange"_s);
    EXPECT_TRUE(wizard.isVisible());
    PressButton(wizard, "none");
    const QString film = shell.Folder() + u"/night.avi"_s;
    ReplaceFile(film, "of last night");
    {
        const WithDialogs<QMessageBox> hurries([](QMessageBox& box) { QTest::keyClick(&box, Qt::Key_Return); });
        wizard.accept();
    }
    EXPECT_FALSE(wizard.Video());
    ASSERT_TRUE(QFile::remove(film)) << "one more Return has deleted it";
    wizard.accept();
    ASSERT_TRUE(wizard.Video());
    EXPECT_EQ(wizard.Video()->path, film);
    EXPECT_FALSE(wizard.Video()->quality);
}

TEST(KeywordDialogs, RefuseWhatCantBeWritten)
{
    FakeShell shell(true);
    const struct {
        ValueKind kind;
        const char *text, *failure;
    } values[] = {
        {ValueKind::Latitude, "95", "ids_outofrange"},
        {ValueKind::Longitude, "95", ""},
        {ValueKind::Latitude, " 12.5N ", ""},
        {ValueKind::Latitude, "12.5E", "ids_inputv"},
        {ValueKind::Real, "1.5 mm", "ids_inputv"},
        {ValueKind::Int, "1.5", "ids_inputv"},
        {ValueKind::Int, "", ""},
    };
    for (const auto& row : values) {
        CEditDlg dialog(nullptr, {}, QLatin1String(row.text), row.kind);
        dialog.accept();
        EXPECT_EQ(std::exchange(shell.failures, {}).join(u' ').toStdString(), row.failure) << row.text;
        EXPECT_EQ(dialog.result() == QDialog::Accepted, !*row.failure) << row.text;
    }

    CMetadataStore store(shell.GetServices());
    const struct {
        const char *keyword, *value, *failure;
    } keywords[] = {
        {"ab12", "x", "ids_inputv"},      {"ab12", "7", ""},
        {"AB12", "8", "ids_fitssame"},    {"GAIN", "1", "ids_fitssame"},
        {"naxis1", "1", "ids_fitssame"},  {"A_B", "1", "ids_inputv"},
        {"NINECHARS", "1", "ids_inputv"}, {"END", "1", "ids_fitssame"},
    };
    for (const auto& row : keywords) {
        CFitsAddDlg dialog(nullptr, store);
        dialog.findChild<QLineEdit*>(u"keyword"_s)->setText(QLatin1String(row.keyword));
        dialog.findChild<QLineEdit*>(u"value"_s)->setText(QLatin1String(row.value));
        dialog.findChild<QComboBox*>()->setCurrentIndex(2);
        dialog.accept();
        EXPECT_EQ(std::exchange(shell.failures, {}).join(u' ').toStdString(), row.failure) << row.keyword;
    }
    ASSERT_EQ(store.keywords.size(), 1u);
    EXPECT_EQ(store.keywords[0].type, TFitsKeyword::Int);
}

TEST(KeywordDialogs, TakeTheDecimalSignOfTheLanguage)
{
    FakeShell shell(true);
    const auto restore = qScopeGuard([old = QLocale()] { QLocale::setDefault(old); });
    QLocale::setDefault(QLocale(QLocale::German));
    const struct {
        ValueKind kind;
        const char *typed, *stored;
    } values[] = {{ValueKind::Real, "12,5", "12.5"},
                  {ValueKind::Real, "12.5", "12.5"},
                  {ValueKind::Latitude, "48,137N", "48.137N"},
                  {ValueKind::Text, "Mars, east", "Mars, east"}};
    for (const auto& row : values) {
        CEditDlg dialog(nullptr, {}, QLatin1String(row.typed), row.kind);
        dialog.accept();
        EXPECT_EQ(dialog.result(), QDialog::Accepted) << row.typed;
        EXPECT_EQ(dialog.Text().toStdString(), row.stored);
    }

    CMetadataStore store(shell.GetServices());
    CFitsAddDlg dialog(nullptr, store);
    dialog.findChild<QLineEdit*>(u"keyword"_s)->setText(u"SEEING"_s);
    dialog.findChild<QLineEdit*>(u"value"_s)->setText(u"1,8"_s);
    dialog.findChild<QComboBox*>()->setCurrentIndex(1);
    dialog.accept();
    ASSERT_EQ(store.keywords.size(), 1u);
    EXPECT_EQ(store.keywords[0].value, u"1.8"_s);
}

TEST(MetadataPage, EditsFieldsAndKeywords)
{
    {
        FakeShell microscope;
        EXPECT_EQ(CMetadataPage(microscope.GetServices()).findChild<QTreeWidget*>()->topLevelItemCount(), 13);
    }
    FakeShell shell(true);
    CMetadataPage page(shell.GetServices());
    auto* list = page.findChild<QTreeWidget*>();
    const auto row = [&](const QString& text) { return list->findItems(text, Qt::MatchExactly).at(0); };
    const auto open = [&](const QString& text) { emit list->itemDoubleClicked(row(text), CMetadataPage::kValue); };
    QStringList names{u"one"_s, u"two"_s};
    const WithDialogs<CFitsAddDlg> adds([&](CFitsAddDlg& dialog) {
        dialog.findChild<QLineEdit*>(u"keyword"_s)->setText(names.takeFirst());
        dialog.accept();
    });
    const WithDialogs<CEditDlg> edits([](CEditDlg& dialog) {
        dialog.findChild<QLineEdit*>()->setText(u"a=b; c"_s);
        dialog.accept();
    });
    const WithDialogs<QMessageBox> agrees([](QMessageBox& box) { box.button(QMessageBox::Yes)->click(); });

    for (const QString& text : {u"[Add]"_s, u"[Add]"_s, u"TWO"_s, u"TELESCOP"_s, u"EXPTIME"_s})
        open(text);
    EXPECT_EQ(row(u"EXPTIME"_s)->text(CMetadataPage::kValue), u"[Auto]"_s);
    list->setCurrentItem(row(u"GAIN"_s), CMetadataPage::kExif);
    for (const Qt::Key key : {Qt::Key_Right, Qt::Key_Space}) // to its check box
        QTest::keyClick(list, key);
    for (const QString& text : {u"GAIN"_s, u"[Add]"_s, u"ONE"_s}) {
        list->setCurrentItem(row(text));
        emit list->findChild<QShortcut*>()->activated();
    }
    EXPECT_EQ(list->topLevelItemCount(), 61 + 1 + 1);
    page.Apply();

    const CMetadataStore stored(shell.GetServices());
    EXPECT_EQ(stored.FindMetadataField(u"telescope"_s).value, u"a=b; c"_s);
    EXPECT_FALSE(stored.FindMetadataField(u"gain"_s).enabled);
    ASSERT_EQ(stored.keywords.size(), 1u);
    EXPECT_EQ(stored.keywords[0].keyword + stored.keywords[0].value, u"twoa=b; c"_s);
}

TEST(MetadataPage, ChangesHoldAtOnceButOnlyAppliedOnesOutlastTheRun)
{
    for (const bool applies : {false, true}) {
        FakeShell shell(true);
        const auto writesGain = [&] {
            return CMetadataStore(shell.GetServices()).FindMetadataField(u"gain"_s).enabled;
        };
        CMetadataPage page(shell.GetServices());
        page.findChild<QTreeWidget*>()
            ->findItems(u"GAIN"_s, Qt::MatchExactly)
            .at(0)
            ->setCheckState(CMetadataPage::kEnabled, Qt::Unchecked);
        EXPECT_FALSE(writesGain());
        CMetadataPage again(shell.GetServices()); // after Cancel
        if (applies) QObject::connect(&again, &CMetadataPage::Modified, [&] { again.Apply(); });
        again.show();
        DropMetadataDraft(shell.GetServices().profile);
        EXPECT_EQ(writesGain(), !applies);
    }
}

TEST(FormatDialogs, StoreTheChoiceAndGoBackToTheDefaults)
{
    FakeShell shell;
    Profile& profile = shell.GetServices().profile;
    CRawDlg raw(nullptr, profile);
    raw.findChild<QComboBox*>(u"byteOrder"_s)->setCurrentIndex(1);
    raw.findChild<QComboBox*>(u"zeroPadding"_s)->setCurrentIndex(0);
    raw.accept();
    EXPECT_TRUE(LoadSaveOptions(profile, kRawFileType).bigEndian);
    EXPECT_FALSE(LoadSaveOptions(profile, kRawFileType).zeroPadding);
    EXPECT_TRUE(LoadSaveOptions(profile, kFitsFileType).zeroPadding);
    CRawDlg again(nullptr, profile);
    PressButton(again, "defaults");
    again.accept();
    EXPECT_FALSE(LoadSaveOptions(profile, kRawFileType).bigEndian);
    EXPECT_TRUE(LoadSaveOptions(profile, kRawFileType).zeroPadding);

    CFitsDlg fits(nullptr, profile);
    fits.findChild<QComboBox*>(u"zeroPadding"_s)->setCurrentIndex(0);
    fits.accept();
    EXPECT_FALSE(AutomaticSaveOptions(profile, kFitsFileType).zeroPadding);
}

TEST(FormatDialogs, AChoiceWhileSavingIsForThatPictureUnlessTicked)
{
    CSaveDlg dialog(nullptr, *GetFormatInfo(kRawFileType), ChoicesOf(kRawFileType), {}, {});
    EXPECT_FALSE(dialog.KeepsOptions());
    PressButton(dialog, "asDefaults");
    EXPECT_TRUE(dialog.KeepsOptions());
}
