#include "days/day.h"

#include "base/files.h"
#include "count/countlayer.h"
#include "count/resultpane.h"
#include "database/dbframe.h"
#include "database/dblistctrl.h"
#include "database/dbsession.h"
#include "database/testdb.h"
#include "files/browser/folderspane.h"
#include "image/convert.h"
#include "measure/panes/measurelayer.h"
#include "officeprogram.h"
#include "platform/office/worddocument.h"
#include "platform/office/zipfile.h"
#include "widgets/timefield.h"

#include <QAction>
#include <QStyle>
#include <QTabBar>
#include <QWizard>

using namespace Qt::StringLiterals;

namespace {

// The database comes first: it sets the environment, which no thread may be reading.
class PathologyDay : protected TestDb, public Day {
protected:
    static constexpr QSize kFrame{640, 360};
    static constexpr QRect kNucleusLine{100, 120, 201, 1};
    const QString kCase = u"H-1042"_s;

    PathologyDay() : TestDb(FamilyPostgreSql) {}

    void ChooseSmallFrames()
    {
        Pick(Panel(u"Capture and Resolution"_s), u"Live"_s, u"1280"_s);
        Pick(Panel(u"Digital Binning"_s), u"Number"_s, u"2"_s);
        WaitFor("small frames", [&] { return Live().Source().Copy().Width() == kFrame.width(); });
    }

    // Of the live picture; the automatic exposure changes neither.
    double BlueToRed()
    {
        const PixelValue mean = MeanOf(Live().Source().Copy(), {{}, kFrame});
        return double(mean.blue) / mean.red;
    }
    double CornerToCentre()
    {
        const PackedDib frame = Live().Source().Copy();
        return double(MeanOf(frame, {0, 0, 64, 36}).red) / MeanOf(frame, {288, 162, 64, 36}).red;
    }

    void BalanceWhite()
    {
        const double yellowish = BlueToRed();
        Press(Panel(u"White Balance"_s), u"Once"_s);
        WaitFor("a whiter picture", [&] { return BlueToRed() > 1.05 * yellowish; });
    }

    void FlattenField()
    {
        const double shaded = CornerToCentre();
        Press(Panel(u"Flat Field Correction"_s), u"Capture"_s);
        Press(Panel(u"Flat Field Correction"_s), u"Enable"_s);
        WaitForFrames(3); // until the sample is back
        WaitFor("brighter corners", [&] { return CornerToCentre() > 1.05 * shaded; });
    }

    // Gives the rows of the exported list.
    QList<QByteArray> CountNuclei()
    {
        Choose(u"Auto"_s, [&](QDialog& count) {
            InDialog([&] { PickFromMenu(count, u"Add"_s, u"OTSU Dark"_s); },
                     [](QDialog& method) {
                         Type(method, u"Category"_s, u"Nuclei"_s);
                         Press(method, u"OK"_s);
                     });
            const CountLayer& layer = *FrontView().FindLayer<CountLayer>();
            WaitFor("the count", [&] { return layer.Result().segmentation && !layer.IsBusy(); });
            count.reject();
        });
        const auto& pane = *Frame().findChild<CCountResultPane*>();
        InDialog([&] { pane.findChild<QAction*>(u"ids_exportcsv"_s)->trigger(); }, EnterFile(File(u"nuclei.csv"_s)));
        return ReadWholeFile(File(u"nuclei.csv"_s)).split('\n');
    }

    // The length in the report's row of the line.
    double ReportedLength()
    {
        const OfficeProgram office;
        Choose(u"Current Report"_s, [](QDialog& labels) { Press(labels, u"OK"_s); });
        const QByteArray report = ReadWholeFile(office.opened.value(0));
        EXPECT_TRUE(std::ranges::any_of(ReadZip(report), [](const ZipEntry& entry) {
            return entry.name.contains(u"media/report"_s) && QImage::fromData(entry.bytes).size() == kFrame;
        }));
        WordDocument document(report);
        qsizetype column = -1;
        for (const WordRow& row : document.TableRows()) {
            if (row.Texts().contains(u"L1"_s)) return row.Texts().value(column).toDouble();
            column = std::max(column, row.Texts().indexOf(u"Length"_s));
        }
        return 0;
    }

    void EnterServer(const QDialog& dialog, const QString& password)
    {
        Pick(dialog, u"ODBC Driver"_s, Settings().driver);
        Type(dialog, u"Server"_s, Settings().server);
        Type(dialog, u"Password"_s, password);
        Type(dialog, u"Database"_s, Settings().database);
    }

    // With a mistyped password at first, which must not cost the column.
    void CreateDatabase()
    {
        int round = 0;
        const WithDialogs<QWizard> steps([&](QWizard& wizard) {
            if (++round > 2) return wizard.reject();
            EnterServer(wizard, round == 1 ? u"mistyped"_s : Settings().password);
            wizard.next();
            if (round == 1)
                InDialog([&] { Press(wizard, u"Add"_s); },
                         [](QDialog& column) {
                             Type(column, u"ID"_s, u"Case"_s);
                             Type(column, u"Display name"_s, u"Case"_s);
                             Press(column, u"OK"_s);
                         });
            wizard.accept();
        });
        Choose(u"New"_s, "view.database.setup");
        EXPECT_EQ(std::exchange(window->failures, {}).size(), 1);
    }

    void WaitForRecords(int count)
    {
        WaitFor("the records", [&] {
            const CDbFrame* records = CurrentDbFrame(Frame());
            return records && records->Session().Queue().IsEmpty() && records->List().topLevelItemCount() == count;
        });
    }

    CDbListCtrl& FindInDatabase()
    {
        ConnectDb(Settings())->Connection().Execute({u"UPDATE TBMAINZY SET CTIME = CTIME - INTERVAL '3 days'"_s});
        Choose(u"Connect"_s, [&](QDialog& dialog) {
            EnterServer(dialog, Settings().password);
            Press(dialog, u"OK"_s);
        });
        WaitForRecords(0);
        CDbFrame& records = *CurrentDbFrame(Frame());
        EXPECT_TRUE(records.List().EmptyText().contains(u"time range"_s)) << "it shows only today, and has to say so";
        records.findChild<TimeField*>(u"from"_s)->SetTime(QDateTime::currentDateTime().addDays(-7));
        WaitForRecords(1);
        EXPECT_EQ(records.List().topLevelItem(0)->text(kFixedColumns), kCase);
        records.List().SelectRow(0);
        return records.List();
    }

    void FindInBrowser()
    {
        Choose(u"Browse"_s);
        Frame().findChild<CFoldersPane*>()->SelectFolder(File());
        ChildWindow& browser = *Frame().ActiveWindow();
        WaitFor("the picture", [&] { return browser.AllImages().size() == 1; });
        browser.Edit(EditAction::SelectAll);
    }

    // In metres.
    static double LengthIn(CScopeView& view)
    {
        CMeasureDoc& measured = view.FindLayer<MeasureLayer>()->Document();
        if (measured.GetObjectCount() != 1) return 0;
        const auto& ends = measured.Layers().at(0)->GetObjects().front()->Points();
        return QLineF(ends.front(), ends.back()).length() / measured.Scene().scale;
    }

    void ExpectWholePaneTitles()
    {
        ProcessPostedEvents();
        for (const QTabBar* bar : Frame().findChildren<QTabBar*>(Qt::FindDirectChildrenOnly))
            for (int tab = 0; bar->isVisible() && tab < bar->count(); ++tab)
                EXPECT_GE(bar->tabRect(tab).width() -
                              bar->style()->pixelMetric(QStyle::PM_TabBarTabHSpace, nullptr, bar),
                          bar->fontMetrics().size(Qt::TextShowMnemonic, bar->tabText(tab)).width());
    }
};

} // namespace

TEST_F(PathologyDay, ThePictureIsFoundAgainWithItsMeasurements)
{
    OpenCamera(u"Simulated microscope camera"_s);
    const double scale = Calibrate() / 6;
    const double length = (kNucleusLine.width() - 1) / scale;
    ChooseSmallFrames();
    BalanceWhite();
    FlattenField();

    Opened([&] { Choose(u"Capture Image"_s); });
    ChildWindow* slide = Frame().ActiveWindow();
    Camera().Close();
    DrawLine(kNucleusLine);
    const QList<QByteArray> nuclei = CountNuclei();
    EXPECT_GT(nuclei.size(), 100);
    EXPECT_TRUE(nuclei.first().startsWith("Nuclei,"));
    EXPECT_NEAR(ReportedLength(), length * 1e6, 0.006);
    const SavedPicture saved = SaveAs(u"slide.tif"_s);
    EXPECT_NEAR(saved.scale / scale, 1, 1e-6);

    CreateDatabase();
    Frame().Activate(slide);
    Choose(u"Insert into Database"_s, [&](QDialog& record) {
        record.findChild<QLineEdit*>(u"Case"_s)->setText(kCase);
        Press(record, u"OK"_s);
    });

    Quit();
    Start();
    FindInBrowser();
    EXPECT_NEAR(LengthIn(Opened([&] { Choose(u"Open"_s, "browser"); })), length, 1e-9);
    ExpectWholePaneTitles();
    CDbListCtrl& records = FindInDatabase();
    EXPECT_NEAR(ReportedLength(), length * 1e6, 0.006);
    const int record = records.SelectedRecords().at(0).id;
    EXPECT_NEAR(LengthIn(Opened([&] { emit records.CellOpened(record, kImageColumn); })), length, 1e-9);
    EXPECT_TRUE(ImageFromDib(SaveAs(u"stored.tif"_s).image) == ImageFromDib(saved.image));
}

#include "moc_officeprogram.cpp"
