/*
 * Drives the image database's window as a user would, against each of the two server families:
 * images go from view windows into records, come back through a row, are changed, saved back,
 * exported or deleted. The fixture makes small images and opens stored ones; dialogs are answered
 * by handler objects that have to exist before the command that brings the dialog up. Results are
 * checked in the window's list and again through Other(), which reaches the database apart from
 * that window. Failure ids collect until TakeFailures joins them with spaces, so a test takes them
 * right after the steps that cause them.
 */
#include "dbwindow.h"

#include "database/dbsheet.h"
#include "database/storedimages.h"

#include "base/md5.h"
#include "measure/document/blob.h"
#include "platform/quandril/tiffstructure.h"
#include "relay.h"
#include "view/save/save.h"
#include "view/save/savedlg.h"
#include "view/scopeview.h"
#include "view/stillimage.h"

#include <QDesktopServices>
#include <QFileInfo>
#include <tiff.h>

using namespace Qt::StringLiterals;

namespace {

// Takes the place of the desktop: a file URL given to QDesktopServices ends in Open, which keeps
// the local path for the test to look at. Qt finds Open by its name at run time, so it has to stay
// invokable and the name in the constructor must match. The handler holds for the whole process,
// hence the destructor that takes it away again.
class DesktopOfDb : public QObject {
    Q_OBJECT
public:
    DesktopOfDb() { QDesktopServices::setUrlHandler(u"file"_s, this, "Open"); }
    ~DesktopOfDb() override { QDesktopServices::unsetUrlHandler(u"file"_s); }
    Q_INVOKABLE void Open(const QUrl& url) { opened = url.toLocalFile(); }
    QString opened;
};

class StoredImages : public DbWindowTest {
protected:
    // The width decides the content too: width 4 fills the first 12 bytes with 4, 5, 6 and so on,
    // so images of different widths can be told apart by size or by pixels. Without a name the
    // path stays empty, and the image belongs to no file.
    CScopeView& OpenNew(int width, const QString& name = {}, const QByteArray& measurements = {})
    {
        PackedDib image(width, 5, 24);
        std::iota(image.EditBits(), image.EditBits() + 3 * width, uint8_t(width));
        return *m_shell.OpenImageWindow(
            {.image = image, .info = {.measurementBlob = measurements}, .path = name.isEmpty() ? name : PathOf(name)});
    }
    // Goes through Edit, so that the image counts as modified. The first byte becomes the value,
    // which a test can look for later in what was stored.
    static void Change(CScopeView& view, uint8_t value = 200)
    {
        view.Still()->Edit(u"Change"_s, [value](PackedDib& image) { return image.EditBits()[0] = value; });
    }
    // The database window has to be in front before a cell is pointed at. Each call opens another
    // window, even for the same row, and leaves it in front; callers that need the view take it
    // from Front() before the next call.
    StillImage& OpenFromRow(int row)
    {
        m_shell.Activate(&Frame());
        Settle();
        PointAtCell(row, 0);
        Do(OpenImage);
        return *Front().view->Still();
    }
    QString PathOf(const QString& name) const { return m_shell.Folder() + u'/' + name; }
};
INSTANTIATE_TEST_SUITE_P(, StoredImages, testing::ValuesIn(kTestFamilies));

TEST_P(StoredImages, FromTheWizardToTheDrop)
{
    SaveDbSettings(m_shell.GetServices().profile, m_server.Settings());
    {
        // The column dialog comes up while "add" is being pressed, so its handler reads the kind
        // through this variable, which the loop sets before each press. Both handlers end with the
        // block, before records are inserted.
        ColumnKind kind = KindText;
        const WithDialogs<CDbColumnDlg> column([&](CDbColumnDlg& dialog) {
            EnterColumn(dialog, {.kind = kind, .id = u"K%1"_s.arg(kind + 1000), .indexed = true, .decimals = 0});
            ConfirmOrCancel(dialog);
        });
        const WithDialogs<CDbSheet> wizard([&](CDbSheet& sheet) {
            FieldOf<QLineEdit>(sheet, u"password"_s).setText(m_server.Settings().password);
            sheet.next();
            for (ColumnKind each : kColumnKinds) {
                kind = each;
                PressButton(sheet, "add");
            }
            sheet.button(QWizard::FinishButton)->click();
        });
        Do(New);
    }
    ShowAllTimes();
    ReplaceFile(PathOf(u"l'été.txt"_s), "notes");
    // The rows follow the order in which the wizard added the columns, as the loop below just
    // counts columns upwards. 9007199254740993 is 2^53 + 1, which a double can't hold: a detour
    // through one would show a last digit of 2. The file cell is given a path and shows the bare
    // name, whose apostrophe is also SQL's string quote.
    const struct {
        ColumnKind kind;
        QVariant typed;
        QString shown, findText;
    } cells[] = {
        {KindText, u"細胞 \"a\" 'b' \\"_s, u"細胞 \"a\" 'b' \\"_s, u"細胞*'b' \\"_s},
        {KindSmallInt, u"-5"_s, u"-5"_s, u"-9;-1"_s},
        {KindInt32, u"70000"_s, u"70000"_s, u"> 5"_s},
        {KindBigInt, u"9007199254740993"_s, u"9007199254740993"_s, u"9007199254740993"_s},
        {KindFloat, u"1e3"_s, QLocale().toString(1000.0, 'f', 2).remove(QLocale().groupSeparator()), u"1000"_s},
        {KindDecimal, u"12"_s, u"12"_s, u">=12;<13"_s},
        {KindFile, PathOf(u"l'été.txt"_s), u"l'été.txt"_s, {}},
        {KindTimestamp, QDateTime({2024, 3, 5}, {14, 7, 9}), u"2024-03-05 14:07:09"_s, u"24-03-05 14"_s},
        {KindDate, QDate(2023, 2, 28), u"2023-02-28"_s, u"2023-2"_s},
        {KindBool, glossan_string("ids_false"), glossan_string("ids_false"), {}}};
    QVariantMap values;
    for (const auto& cell : cells)
        values[u"K%1"_s.arg(cell.kind + 1000)] = cell.typed;
    OpenNew(4);
    // A record without values comes first, so each search has something to leave out: Cells joins
    // the rows with '|' and equals the expected text only if one row is left. Columns with no
    // search text rely on the search before them.
    Insert({});
    Insert(values);
    for (int column = kFixedColumns; const auto& cell : cells) {
        SCOPED_TRACE(cell.shown.toStdString());
        if (!cell.findText.isEmpty()) Find(u"K%1"_s.arg(cell.kind + 1000), cell.findText);
        EXPECT_EQ(Cells(column++), cell.shown);
    }
    Do(Drop);
    // Dropping the database also closes its window and ends the connection, so there is nothing
    // left to disconnect from.
    EXPECT_FALSE(CurrentDbFrame(m_shell));
    EXPECT_FALSE(Can(Disconnect));
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(StoredImages, ComeBackWholeAndAreSavedBack)
{
    Create({{.id = u"Note"_s}});
    // The scale reappears in the stored TIFF as a resolution a million times smaller: 3,995,500
    // becomes 3.9955. The blob itself has to come back byte for byte.
    const QByteArray measurements = WriteScaleBlob(3'995'500);
    CScopeView& inserted = OpenNew(6, u"зерно.pnm"_s, measurements); // which that format can't hold
    Insert({});
    // Once inserted, the image is saved to its record instead of its path. That is why it counts
    // as unmodified, and why Save succeeds below without a pnm file ever appearing.
    EXPECT_FALSE(inserted.Still()->IsModified());
    Change(inserted);
    EXPECT_TRUE(Save(m_shell, inserted));
    EXPECT_FALSE(QFileInfo::exists(PathOf(u"зерно.pnm"_s)));

    StillImage& opened = OpenFromRow(0);
    CScopeView& view = *Front().view;
    EXPECT_EQ(opened.Title(), u"зерно.tif"_s);
    EXPECT_FALSE(opened.IsModified());
    EXPECT_EQ(opened.Info().measurementBlob, measurements);
    // The image column holds a reference, not the image; DbReadBlob turns it into the stored
    // bytes.
    const DbBlob stored = DbReadBlob(Other(), DbReadRecords(Other(), {1})[0].values[kImageColumn].toString());
    EXPECT_NEAR(TiffStructure(stored.data).First().Number(TIFFTAG_XRESOLUTION), 3.9955, 1e-5) << "for other programs";
    // 18 bytes are the 6 pixels of a row at 3 bytes each. A DIB row is padded to a multiple of
    // four, here 20, and the padding is left out of the comparison.
    EXPECT_EQ(std::memcmp(opened.Image().Bits(), inserted.Still()->Image().Bits(), 18), 0);
    EXPECT_EQ(opened.Image().Bits()[0], 200);
    EXPECT_EQ(TakeFailures(), QString());

    // The record goes away behind the window's back. Save has to report that and leave the image
    // modified, or the change would pass for stored.
    DbDeleteRecords(Other(), DbReadRecords(Other(), {1}));
    Change(view);
    EXPECT_FALSE(Save(m_shell, view));
    EXPECT_EQ(TakeFailures(), u"ids_dbimagegone"_s);
    EXPECT_TRUE(opened.IsModified());

    // With the database disconnected, Save falls back to asking for a file. Both answers must be
    // in place before it is called.
    Do(Disconnect);
    const auto answer = ChooseFile(PathOf(u"rescued.tif"_s));
    const WithDialogs<CSaveDlg> options([](CSaveDlg& dialog) { dialog.accept(); });
    EXPECT_TRUE(Save(m_shell, view));
    EXPECT_TRUE(QFileInfo::exists(PathOf(u"rescued.tif"_s)));
}

TEST_P(StoredImages, WithoutAFileNameAreNamedByTheirRecord)
{
    Create({{.id = u"Note"_s}});
    OpenNew(3);
    Insert({});
    StillImage& opened = OpenFromRow(0);
    // An image that never had a name takes its title from the record's number, and saving it back
    // must not change that.
    EXPECT_EQ(opened.Title(), u"ID 1"_s);
    CScopeView& view = *Front().view;
    Change(view);
    EXPECT_TRUE(Save(m_shell, view));
    EXPECT_EQ(opened.Title(), u"ID 1"_s);
}

TEST_P(StoredImages, AreNotReplacedByAnOlderWindowUnasked)
{
    Create({{.id = u"Note"_s}});
    OpenNew(6);
    Insert({});
    // Both windows load the same stored version, and each goes by the version it has loaded or
    // written itself.
    OpenFromRow(0);
    CScopeView& first = *Front().view;
    OpenFromRow(0);
    CScopeView& second = *Front().view;
    // Opens the row afresh instead of looking at either window, so it sees what the server holds.
    const auto stored = [&] { return OpenFromRow(0).Image().Bits()[0]; };
    for (const int value : {10, 11}) { // what it has written itself is no reason to ask
        Change(first, value);
        EXPECT_TRUE(Save(m_shell, first));
    }
    EXPECT_EQ(m_questions, QStringList());

    // This window still goes by the version from before 10 and 11 were written, so Save has to
    // ask. A refusal leaves 11 stored and the window modified; consent replaces it with 20.
    Change(second, 20);
    m_agrees = false;
    EXPECT_FALSE(Save(m_shell, second));
    EXPECT_TRUE(second.Still()->IsModified());
    EXPECT_EQ(m_questions, QStringList{glossan_string("ids_dbimagechanged")});
    EXPECT_EQ(stored(), 11);
    m_agrees = true;
    EXPECT_TRUE(Save(m_shell, second));
    EXPECT_EQ(stored(), 20);

    m_shell.Activate(&Frame());
    // The question about the changed image would otherwise still be in the list when the one about
    // deleting is checked.
    m_questions.clear();
    ClickCell(0, 0);
    Do(DeleteRecords); // what was saved here is no news
    EXPECT_EQ(m_questions, QStringList{glossan_string("ids_dbdeleterecord")});
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(StoredImages, RecordDialogComesBackUntilItsRecordIsStored)
{
    Create({{.id = u"Old"_s}, {.id = u"Note"_s}});
    CScopeView& view = OpenNew(4);
    int times = 0;
    // Three rounds: the first is refused for its 9000 characters, the second finds the same text
    // still in the field but loses the column "Old" just before it is accepted, the third goes
    // through. A fourth would be cancelled, so that a record that is never stored can't keep the
    // test going forever.
    const WithDialogs<CDbInserDlg> record([&](CDbInserDlg& dialog) {
        auto& note = FieldOf<QLineEdit>(dialog, u"Note"_s);
        if (++times == 1) note.setText(QString(9000, u'x')); // more than a server takes
        if (times == 2) {
            EXPECT_EQ(note.text().size(), 9000);
            note.setText(u"typed"_s);
            DbDeleteColumn(Other(), kFixedColumns);
        }
        times < 4 ? dialog.accept() : dialog.reject();
    });
    ::Run(*m_table.Find({CommandOwner::View, 31648}), Front());
    Settle();
    EXPECT_EQ(TakeFailures(), u"ids_dberror ids_dbfieldgone"_s);
    EXPECT_FALSE(view.Still()->IsModified());
    EXPECT_EQ(Front().view, &view) << "the database has a new window, which must not cover it";
    m_shell.Activate(&Frame());
    // The two refused rounds must not leave rows of their own here.
    EXPECT_EQ(CountRows(Other(), "TBIMGTX"), 1);
    Do(Refresh);
    // With "Old" gone, "Note" has moved up from column 4 to column 3.
    EXPECT_EQ(Cells(3), u"typed"_s);
}

TEST_P(StoredImages, AServerThatWasRestartedIsNotNoticed)
{
    Create({{.id = u"Note"_s}});
    const CDbFrame* frame = &Frame();
    const CScopeView& view = OpenNew(4);
    // Ending the connections makes the next command start on a dead one. Insert, edit, refresh and
    // image loading each have to connect again by themselves, without a failure and without a new
    // window.
    EndConnections();
    Insert({{u"Note"_s, u"old"_s}});
    EXPECT_EQ(Front().view, &view);
    EXPECT_FALSE(view.Still()->IsModified());

    m_shell.Activate(&Frame());
    EndConnections();
    EditCell(0, 3, u"typed"_s);
    EndConnections();
    Do(Refresh);
    EXPECT_EQ(Cells(3), u"typed"_s);
    List().SelectRow(0);
    const QList<ChosenImage> chosen = Frame().SelectedImages(); // for a report
    ASSERT_EQ(chosen.size(), 1);
    // The same loader runs twice with the connections ended in between, so it must not depend on
    // the connection it was made under.
    for (Progress progress; int width : {4, 4}) {
        EXPECT_EQ(chosen[0].load(progress).image.Width(), width);
        EndConnections();
    }
    EXPECT_EQ(&Frame(), frame);
    Do(Drop);
    EXPECT_THROW(CountRows(Other(), "TBMAINZY"), CDBException);
    EXPECT_EQ(TakeFailures(), QString());
}

TEST_P(StoredImages, StayUnsavedWhenTheServerGoesAway)
{
    Relay relay(m_server.Settings().server);
    DbSettings settings = m_server.Settings();
    // The window's session goes through the relay, while Other() reaches the server directly and
    // can still count rows once the relay has broken.
    settings.server = relay.Address();
    m_database.Session().OnDbNew(m_shell.Window(), settings, ColumnsOfEveryKind());
    Settle();
    CScopeView& view = OpenNew(4);
    // Set after the database has been created, so that the break hits the insert.
    relay.BreakAfter(300);
    Insert({});
    EXPECT_EQ(TakeFailures(), u"ids_dblost"_s);
    EXPECT_TRUE(view.Still()->IsModified());
    EXPECT_FALSE(view.Still()->GetSaveBack());
    // Counts can't be negative, so a sum of 0 means that neither table has kept half of the
    // insert.
    EXPECT_EQ(CountRows(Other(), "TBMAINZY") + CountRows(Other(), "TBIMGTX"), 0);
    Do(Disconnect);
    EXPECT_FALSE(CurrentDbFrame(m_shell));
}

TEST_P(StoredImages, SeveralShareARecordAndADamagedOneStopsNone)
{
    Create({{.id = u"Note"_s}});
    const QList<CScopeView*> views{&OpenNew(3), &OpenNew(4, u"b.png"_s)};
    {
        const WithDialogs<CDbInserDlg> record(ConfirmOrCancel);
        InsertViewsIntoDatabase(m_shell, m_database.Session(), views);
    }
    EXPECT_FALSE(views[0]->Still()->IsModified());
    EXPECT_TRUE(views[1]->Still()->IsModified()); // its file is still where it belongs
    Settle();
    EXPECT_EQ(Cells(kImageColumn), u"2"_s);

    List().SelectRow(0);
    const QList<ChosenImage> chosen = Frame().SelectedImages();
    ASSERT_EQ(chosen.size(), 2u);
    // The second image of a record gets its position in brackets: "ID 1" and "ID 1 (2)", run
    // together here.
    EXPECT_EQ(chosen[0].title + chosen[1].title, u"ID 1ID 1 (2)"_s);
    Progress progress;
    EXPECT_EQ(chosen[1].load(progress).image.Width(), 4);

    // The references of a record's images stand in one value, separated by semicolons; this cuts
    // out the first.
    const QString first = List().SelectedRecords()[0].values[kImageColumn].toString().section(u';', 0, 0);
    DbUpdateImageBlob(Other(), {"no image", first}, Md5Of(DbReadBlob(Other(), first).data));
    // The first image can't be read any more, which gives one failure, yet the second still opens
    // and ends up in front.
    EXPECT_EQ(OpenFromRow(0).Title(), u"b.png"_s);
    EXPECT_EQ(m_shell.failures.size(), 1);
}

TEST_P(StoredImages, FilesOfCellsAreOpenedSavedReplacedAndDeleted)
{
    Create({{.kind = KindFile, .id = u"Doc"_s}});
    // The file name tries to climb out of its folder. Below, canonical paths are compared, so
    // neither ".." nor a symbolic link can hide where the file really went.
    AddRecords({{{.file = {.data = "#!/bin/sh", .fileName = u"../../run.sh"_s}}}, {{}}});
    const DesktopOfDb desktop;
    QTest::mouseDClick(List().viewport(), Qt::LeftButton, {}, CellCentre(0, 3));
    Settle();
    const QFileInfo opened(desktop.opened);
    EXPECT_EQ(ReadWholeFile(desktop.opened), "#!/bin/sh");
    EXPECT_TRUE(opened.canonicalFilePath().startsWith(
        QFileInfo(m_shell.GetServices().paths.TemporaryFolder()).canonicalFilePath()));
    EXPECT_FALSE(opened.isExecutable());

    PointAtCell(1, 3);
    EXPECT_FALSE(Can(OpenFile) || Can(SaveFile) || Can(DeleteFile) || Can(OpenImage));
    // The answer to the file dialog lasts for just the one command.
    const auto doWithFile = [&](Number command, const QString& name) {
        const auto answer = ChooseFile(PathOf(name));
        Do(command);
    };
    ReplaceFile(PathOf(u"new.txt"_s), "new");
    doWithFile(ReplaceFileCell, u"new.txt"_s);
    // The name is given without a suffix; the one of the cell's file is added, which makes
    // copy.txt.
    doWithFile(SaveFile, u"copy"_s);
    EXPECT_EQ(ReadWholeFile(PathOf(u"copy.txt"_s)), "new");
    PointAtCell(0, 3);
    Do(DeleteFile);
    EXPECT_EQ(Cells(3), u"|new.txt"_s);
    // Reading the rows again shows that the change has reached the server and not just the list.
    Do(Refresh);
    EXPECT_EQ(Cells(3), u"|new.txt"_s);
    EXPECT_EQ(TakeFailures(), QString());
}

} // namespace

#include "storedimages_test.moc"
