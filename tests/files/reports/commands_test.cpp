/*
 * Checks the commands that fill a report template with the selected images, and the page where
 * templates are managed. The fixture registers the commands in a table and runs them on a test
 * shell, either for the open view or for a ListOfImages that holds the selection. A finished
 * report ends up in the list of files that the OfficeProgram was asked to open, where the helpers
 * pick it up, unzip it and take out its pictures. Pictures are plain black, so that drawn
 * measurements can be recognised. Dialogs are answered by WithDialogs objects, which must exist
 * before the command runs.
 */
#include "base/files.h"
#include "files/formats/imagefile.h"
#include "files/reports/register.h"
#include "files/reports/reportpage.h"
#include "image/convert.h"
#include "measure/panes/measuretest.h"
#include "modal.h"
#include "officeprogram.h"
#include "platform/office/worddocument.h"
#include "platform/office/zipfile.h"
#include "view/imageoffile.h"
#include "view/save/save.h"
#include "view/scopeview.h"
#include "widgets/dialogs.h"

#include <QComboBox>
#include <QMenu>
#include <QMessageBox>

using namespace Qt::StringLiterals;

namespace {

PackedDib BlackPicture(int width)
{
    QImage image(width, 64, QImage::Format_RGB32);
    image.fill(Qt::black);
    return DibFromImage(image);
}

// A window whose selection is whatever a test puts into it. Commands receive it along with the
// shell and ask it for the images.
struct ListOfImages : ChildWindow {
    ListOfImages() : ChildWindow(WindowKind::Strip) {}
    QList<ChosenImage> SelectedImages() override { return images; }
    QList<ChosenImage> images;
};

class ReportCommands : public MeasureTest {
protected:
    ReportCommands()
    {
        // The template that is current by default is found by this name, see
        // AnEditionWithoutATemplateOfItsNameHasACurrentOne.
        shell.GetEdition().branding.app = u"Orvalen"_s;
        // Nobody has created this folder yet, so saving a report also has to make it.
        shell.GetServices().profile.WriteProfileString(u"QuickSave"_s, u"Path"_s, shell.Folder() + u"/captures"_s);
        RegisterReports(table, measuring);
    }

    CScopeView& OpenMeasured(int width, int lines, const QString& path = {})
    {
        CScopeView& view = Open({.image = BlackPicture(width), .path = path});
        for (int i = 0; i < lines; ++i) {
            auto line = MakeMobj(DocOf(view).Scene(), MeasureMode::Line);
            // Each line goes 30 pixels across and 40 down, so its length is exactly 50. Further
            // lines start one pixel lower, which keeps them distinct.
            line->Begin({5, 10 + i});
            line->AddPoint({35, 50 + i}, {});
            DocOf(view).AddObjectToCurrentLayer(std::move(line));
        }
        return view;
    }
    // Reads the report opened last, so a test has to make sure first that there is one.
    QByteArray Report() const { return ReadWholeFile(office.opened.value(office.opened.size() - 1)); }
    std::vector<QImage> ReportedImages() const
    {
        std::vector<QImage> images;
        // Only pictures that the report itself has added carry this name. Those belonging to the
        // template are passed over.
        for (const ZipEntry& entry : ReadZip(Report()))
            if (entry.name.contains(u"media/report"_s)) images.push_back(QImage::fromData(entry.bytes));
        return images;
    }
    static bool HasMarks(const QImage& image)
    {
        // Compares with a copy of the same size and format that is entirely black, so it makes
        // sense only for pictures that were black before.
        QImage black = image;
        black.fill(Qt::black);
        return image != black;
    }

    static constexpr int kCurrentReport = 31516;
    OfficeProgram office;
    ReportTemplates templates{shell.GetServices()};
};

} // namespace

TEST_F(ReportCommands, EveryStockTemplateIsFilledCompletely)
{
    shell.GetServices().profile.Set(CExportOptionsDlg::kShowDlg, false);
    ListOfImages list;
    // One of the images has no measurements, so a template also has to cope with an image that
    // adds no rows to its table.
    for (const int lines : {2, 1, 0, 1}) // as many as the largest template takes
        list.images.push_back(ChosenImage::OfView(OpenMeasured(80, lines)));
    templates.InstallIfNone();
    // Templates with fewer places than images ask before they leave some out, and OK goes on with
    // those that fit.
    const WithDialogs<QMessageBox> user([](QMessageBox& box) { box.button(QMessageBox::Ok)->click(); });
    QMenu menu;
    table.Find({CommandOwner::View, 30650})->fill(menu, {shell, &list});
    ASSERT_EQ(menu.actions().size(), 4);
    for (int count = 0; QAction * action : menu.actions()) {
        action->trigger();
        ASSERT_EQ(office.opened.size(), ++count);
        // The last five characters are the extension, .docx or .xlsx, which must be that of the
        // chosen template.
        EXPECT_EQ(office.opened.last().right(5), action->text().right(5));
        const std::vector<ZipEntry> entries = ReadZip(Report());
        EXPECT_TRUE(entries.at(2).name == u"word/document.xml" || entries.at(2).name == u"xl/workbook.xml")
            << "desktops tell the file's type by its third entry";
        // Double braces mark the places to fill in. One that is left in any XML part would be
        // visible to the user.
        for (const ZipEntry& entry : entries)
            EXPECT_FALSE(entry.name.endsWith(u".xml"_s) && entry.bytes.contains("{{")) << qPrintable(entry.name);
    }
    EXPECT_TRUE(shell.failures.isEmpty());
}

TEST_F(ReportCommands, SaysWhichImagesFindNoRoomAndOffersATemplateThatHasIt)
{
    shell.GetServices().profile.Set(CExportOptionsDlg::kShowDlg, false);
    templates.InstallIfNone();
    ListOfImages list;
    list.images = {ChosenImage::OfView(OpenMeasured(80, 1)), ChosenImage::OfView(OpenMeasured(90, 1))};
    const Command& command = *table.Find({CommandOwner::View, kCurrentReport});
    // The third button names the template that has enough room, and its caption is built in the
    // same way as in the program.
    const QString other = glossan_string("ids_reportuse", {u"Two Images.docx"_s});
    // The current template takes one image and two are selected. Cancel makes no report, OK one
    // with the first image only, and the third button changes to the template for two.
    for (const auto& [answer, reported] : {std::pair(u"Cancel"_s, 0), {u"OK"_s, 1}, {other, 2}}) {
        QString question;
        const WithDialogs<QMessageBox> user([&, answer = answer](QMessageBox& box) {
            question = box.text();
            // Captions may contain an ampersand that marks the shortcut key, so it is removed
            // before comparing.
            for (QAbstractButton* button : box.buttons())
                if (QString(button->text()).remove(u'&') == answer) return button->click();
            FAIL() << "no button " << answer.toStdString();
        });
        office.opened.clear();
        ::Run(command, {shell, &list});
        EXPECT_EQ(question, glossan_string("ids_reportroom", {u"Orvalen.docx"_s, u"1"_s, u"2"_s, u"1"_s}));
        ASSERT_EQ(office.opened.size(), reported ? 1 : 0);
        if (!reported) continue;
        EXPECT_EQ(ReportedImages().size(), size_t(reported));
    }
}

TEST_F(ReportCommands, ReportsInTheOrderOfSelectionAndAsksOnce)
{
    shell.GetServices().profile.Set(ReportTemplates::kCurrent, u"Two Images"_s);
    DefinitionSet definitions = measuring.Definitions().Get();
    // Hides the first column, which makes the name the first caption in the report, as checked
    // below. Without statistics the table has only the rows of the measurements.
    definitions.layout.front().visible = false;
    definitions.statistics.fill(false);
    measuring.Definitions().Set(definitions);

    LoadedImage file{BlackPicture(90), {}};
    // The file brings its measurements along as a blob, taken from another view. Its width of 90
    // tells it from the view, which is 80 wide.
    file.info.measurementBlob = WriteBlob(DocOf(OpenMeasured(90, 1)));
    ListOfImages list;
    // The view stands first in the list but was selected second, so the picture of the file has to
    // come first in the report.
    list.images = {ChosenImage::OfView(OpenMeasured(80, 2), 2),
                   {.selectionOrder = 1, .load = [=](Progress&) { return file; }}};
    int questions = 0;
    // The first run is cancelled and must make no report, the second is confirmed. Two questions
    // in the end mean one for each run, although each has two images.
    const WithDialogs<CExportOptionsDlg> answer(
        [&](QDialog& dialog) { ++questions == 1 ? dialog.reject() : dialog.accept(); });
    const Command& command = *table.Find({CommandOwner::View, kCurrentReport});
    ::Run(command, {shell, &list});
    EXPECT_TRUE(office.opened.isEmpty());
    ASSERT_TRUE(::Run(command, {shell, &list}));
    EXPECT_EQ(questions, 2);

    const std::vector<QImage> images = ReportedImages();
    ASSERT_EQ(images.size(), 2u);
    EXPECT_EQ(images[0].width(), 90);
    EXPECT_TRUE(HasMarks(images[0]) && HasMarks(images[1]));
    WordDocument document(Report());
    const std::vector<WordRow> rows = document.TableRows(); // the pictures, then captions and rows of each image
    // One row of pictures, then captions and one line for the file, then captions and two lines
    // for the view: 1 + 2 + 3.
    ASSERT_EQ(rows.size(), 6u);
    EXPECT_EQ(rows[1].Texts().first(), definitions.Caption({ListColumn::Name}));
    // The length stands in the same column as its caption, two rows below it.
    EXPECT_EQ(rows[5].Texts().indexOf(u"50.00"_s), rows[3].Texts().indexOf(u"Length"_s));
}

// The browser lists the files of images that have been measured, but not yet saved.
TEST_F(ReportCommands, AFileIsReportedAsItsWindowShowsIt)
{
    shell.GetServices().profile.Set(CExportOptionsDlg::kShowDlg, false);
    const QString path = shell.Folder() + u"/cells.png"_s;
    OpenMeasured(80, 2, path);
    ListOfImages list;
    // What the file itself yields is unmeasured, so marks in the report can only come from the
    // open window with the same path.
    list.images = {{.path = path, .load = [](Progress&) { return LoadedImage{BlackPicture(80), {}}; }}};
    ASSERT_TRUE(::Run(*table.Find({CommandOwner::View, kCurrentReport}), {shell, &list}));
    ASSERT_EQ(ReportedImages().size(), 1u);
    EXPECT_TRUE(HasMarks(ReportedImages().front()));
}

// The user goes on writing in it, and saves it there.
TEST_F(ReportCommands, AReportIsAFileOfTheUsersAndStaysAsHeLeavesIt)
{
    OpenMeasured(80, 0);
    ASSERT_TRUE(Start(kCurrentReport));
    const QString first = office.opened.value(0),
                  name = u"Report %1 Orvalen"_s.arg(QDate::currentDate().toString(Qt::ISODate));
    // The name consists of the date and the template, so a second report on the same day meets the
    // first one.
    EXPECT_EQ(first, shell.Folder() + u"/captures/"_s + name + u".docx"_s);
    EXPECT_EQ(shell.status[kSaveNoticeField], u"Saved as %1.docx in %2/captures"_s.arg(name, shell.Folder()));
    // Takes the part of the user who has written in the report. The next one must get a number and
    // leave these contents alone.
    ReplaceFile(first, "edited");
    ASSERT_TRUE(Start(kCurrentReport));
    EXPECT_EQ(office.opened.value(1), shell.Folder() + u"/captures/"_s + name + u"(1).docx"_s);
    EXPECT_EQ(ReadWholeFile(first), "edited");
}

// A disk that stalls would freeze it.
TEST_F(ReportCommands, TheWindowDoesNotMakeTheFolderItself)
{
    OpenMeasured(80, 0);
    // While the workers are held up, nothing given to them can run. A folder that exists by then
    // could only have been made by the window's own thread.
    const auto latch = KeepWorkersBusy(shell);
    // Starts as true so that the test also fails if the timer below never fires.
    bool wasMade = true;
    // Fires as soon as the command waits with a running event loop. It looks for the folder first
    // and only then lets the workers go on, otherwise the answer would depend on their speed.
    QTimer::singleShot(0, [&] {
        wasMade = QFileInfo::exists(shell.Folder() + u"/captures"_s);
        latch->count_down();
    });
    ASSERT_TRUE(Start(kCurrentReport));
    EXPECT_FALSE(wasMade);
    EXPECT_EQ(office.opened.size(), 1);
}

TEST_F(ReportCommands, LinesStayVisibleWhenALargePictureIsPrinted)
{
    shell.GetServices().profile.Set(CExportOptionsDlg::kShowDlg, false);
    ListOfImages list;
    list.images = {ChosenImage::OfView(OpenMeasured(3500, 1))};
    ::Run(*table.Find({CommandOwner::View, kCurrentReport}), {shell, &list});
    const QImage image = ReportedImages().at(0);
    double width = 0;
    // Adds up the brightness along a short piece of one row, which gives the thickness of the line
    // in pixels even where its edges are smoothed. The line crosses this row at about x = 9,
    // within the first 17 of 3500 pixels.
    for (int x = 0; x < image.width() / 200; ++x) // across the line, away from its label
        width += image.pixelColor(x, image.height() / 4).valueF();
    // For a picture 3500 pixels wide this asks for a thickness of at least 5.
    EXPECT_GE(width, image.width() / 700.0);
}

TEST_F(ReportCommands, EqualNumbersOfSixteenBitFilesLookEqual)
{
    shell.GetServices().profile.Set(ReportTemplates::kCurrent, u"Two Images"_s);
    const auto flat = [](int bits) {
        PackedDib image(20, 10, bits);
        // Filling bytes with 4 makes every sample 0x0404, or 1028. Of 16 bits that is a brightness
        // of 4 in 255, but measured against 12 bits it would be 64, so the stored depth has to
        // decide.
        std::fill_n(image.EditBits(), image.Stride() * 10, uint8_t(4));
        return LoadedImage{image, {.storedBits = 16}};
    };
    ListOfImages list;
    for (const int bits : {12, 16}) // of the first, fewer are in use
        list.images.push_back({.load = [=](Progress&) { return flat(bits); }});
    ASSERT_TRUE(::Run(*table.Find({CommandOwner::View, kCurrentReport}), {shell, &list}));
    for (const QImage& image : ReportedImages())
        EXPECT_EQ(qRed(image.pixel(5, 5)), 4);
}

TEST_F(ReportCommands, AFileThatUsesFewOfItsBitsIsAsBrightAsInItsWindow)
{
    PackedDib image(20, 10, 12);
    // The stride counts bytes and a sample takes two of them, hence the division.
    std::fill_n(reinterpret_cast<uint16_t*>(image.EditBits()), image.Stride() / 2 * 10, uint16_t(4000));
    const QString path = shell.Folder() + u"/dim.tif"_s;
    SaveImageFile(path, image, {.storedBits = 16}, {});
    ListOfImages list;
    list.images = {ImageOfFile(path)};
    ASSERT_TRUE(::Run(*table.Find({CommandOwner::View, kCurrentReport}), {shell, &list}));
    // 4000 is nearly the maximum of 12 bits and gives about 249. Measured against the 16 bits of
    // the file it would be about 15, almost black.
    EXPECT_GT(qRed(ReportedImages().at(0).pixel(5, 5)), 240);
}

TEST_F(ReportCommands, AnEditionWithoutATemplateOfItsNameHasACurrentOne)
{
    shell.GetEdition().branding.app = u"Orvalen Accounts"_s;
    EXPECT_EQ(templates.Current(), u"Orvalen.docx"_s);
}

TEST_F(ReportCommands, AMissingTemplateIsToldAndCostsNoEditedOne)
{
    OpenMeasured(80, 0);
    ASSERT_TRUE(Start(kCurrentReport)); // installs the stock templates, and asks nothing
    // Marks the template as changed by the user. Installing the stock once more would overwrite
    // this.
    ReplaceFile(templates.PathOf(u"Orvalen.docx"_s), "edited");
    // No such template exists, so the command has to fail with one message instead of quietly
    // taking another or installing the stock again.
    shell.GetServices().profile.Set(ReportTemplates::kCurrent, u"gone.xlsx"_s);
    EXPECT_FALSE(Start(kCurrentReport));
    EXPECT_EQ(shell.failures.size(), 1);
    EXPECT_EQ(ReadWholeFile(templates.PathOf(u"Orvalen.docx"_s)), "edited");
}

TEST_F(ReportCommands, StockNamesAreDecoded)
{
    const QTemporaryDir stock;
    // After the @ a name is written as UTF-16 in hexadecimal, the low byte first, so 4100 is A.
    // The next three are left out: an incomplete group, no characters at all and a digit that
    // isn't hexadecimal. The fifth would lead out of the folder as "../A", and a.txt is no
    // template. A name without @ is taken as it is.
    for (const char* name :
         {"@410042004300.docx", "@41004.docx", "@.docx", "@4G00.docx", "@2E002E002F004100.docx", "R&D.xlsx", "a.txt"})
        ReplaceFile(stock.filePath(QLatin1String(name)), "x");
    // Installs into the same folder that the fixture's templates use, which is why these show the
    // result.
    ReportTemplates(shell.GetServices(), stock.path()).InstallIfNone();
    EXPECT_EQ(templates.Names(), QStringList({u"ABC.docx"_s, u"R&D.xlsx"_s}));
    EXPECT_FALSE(QFile::exists(templates.PathOf(u"../A.docx"_s)));
    // Templates exist by now, so the stock of the program isn't added to them.
    templates.InstallIfNone();
    EXPECT_EQ(templates.Names().size(), 2);
}

TEST_F(ReportCommands, ThePageClonesDeletesAndResets)
{
    CReportPage page(shell.GetServices());
    auto* list = page.findChild<QComboBox*>();
    EXPECT_EQ(list->currentText(), templates.PathOf(u"Orvalen.docx"_s));

    // The first name contains a slash and the second is in use, so each brings a message and
    // another question. The third is accepted, without its final dot, which leaves just one
    // between name and extension.
    QStringList messages, typed{u"a/b"_s, u"Two Images"_s, u"Cells copy."_s};
    const WithDialogs<QMessageBox> agree([&](QMessageBox& box) {
        messages << box.text();
        // Questions are agreed to with Yes. Plain messages have no such button and are closed with
        // OK.
        box.button(box.button(QMessageBox::Yes) ? QMessageBox::Yes : QMessageBox::Ok)->click();
    });
    const WithDialogs<CNameDlg> name([&](CNameDlg& dialog) {
        dialog.findChild<QLineEdit*>()->setText(typed.takeFirst());
        dialog.accept();
    });
    PressButton(page, "clone");
    EXPECT_EQ(messages, QStringList({glossan_string("ids_filenr"), glossan_string("ids_errsamename")}));
    EXPECT_EQ(office.opened, QStringList{templates.PathOf(u"Cells copy.docx"_s)});
    EXPECT_EQ(list->currentIndex(), 1);

    // Four stock templates and the clone make five, so one remains. The button is then disabled,
    // as there always has to be a template to report with.
    for (int i = 0; i < 4; ++i)
        PressButton(page, "delete");
    EXPECT_FALSE(page.findChild<QPushButton*>(u"delete"_s)->isEnabled());
    page.Apply();
    EXPECT_EQ(templates.Names(), QStringList{u"Up to Four Images.docx"_s});
    // The template that was current is gone, so the remaining one takes its place.
    EXPECT_EQ(templates.Current(), u"Up to Four Images.docx"_s);

    // A file put into the folder by hand. After the reset the list has four entries again, as many
    // as the stock, so this one doesn't add to them.
    ReplaceFile(templates.PathOf(u"own.xlsx"_s), "x");
    PressButton(page, "reset");
    EXPECT_EQ(list->count(), 4);
    EXPECT_EQ(list->currentIndex(), 3);
}

#include "moc_officeprogram.cpp"
