/*
 * Checks that calibrations, units and the nosepiece outlast restarts, a second copy of the
 * program, a stalled disk and damaged files. A Calibration keeps its state in memory and writes it
 * to three files; the tests change it, save or wait, and then look at the files or at a new
 * Calibration that loads them. Choices count the objectives first and the table's entries behind
 * them. Failures reach the fixture through a reporter that notes their keys in order. The last
 * tests look at the nosepiece file and the list of makers by themselves.
 */
#include "measure/units/calibration.h"
#include "measure/units/nosevendors.h"
#include "measure/units/unitfile.h"

#include "heldfile.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "testprogram.h"
#include "waituntil.h"

#include <QFileInfo>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

class Calibrations : public testing::Test {
protected:
    Calibrations()
    {
        glossan_init(SourcePath("lang"), u"en"_s);
        // The reporter holds this, so the destructor has to take it away before failures is gone.
        SetFailureReporter([this](const Failure& failure) { failures << QString::fromLatin1(failure.Key()); });
    }
    ~Calibrations() override { SetFailureReporter({}); }

    static NosepieceConfig TwoObjectives()
    {
        // The resolution 0 marks the second objective as not calibrated.
        return {u"ttyUSB0"_s, u"generic"_s, true, {{u"Plan 20"_s, 3e6, u"mm"_s}, {u"#2"_s, 0, {}}}};
    }
    QString Path(const QString& extension) const { return m_paths.GetUserDataFilePath(extension); }
    bool IsOnDisk(const Calibration& calibration) const
    {
        // Compares the whole file with what saving would give now, so one that is missing or half
        // written counts as not there yet.
        const auto holds = [this](const QString& extension, const QByteArray& bytes) {
            QFile file(Path(extension));
            return file.open(QIODevice::ReadOnly) && file.readAll() == bytes;
        };
        return holds(u".unit"_s, SaveUnitFile(calibration.Units())) &&
               holds(u".magn"_s, SaveCalibrationTable(calibration.Table())) &&
               holds(u".jnose"_s, WriteNosepieceFile(calibration.Nosepiece()));
    }

    QStringList failures;
    QTemporaryDir m_folder;
    Edition m_edition;
    ProgramPaths m_paths{m_folder.filePath(u"orvalen"_s), {}, m_folder.path()};
    Profile m_profile{m_folder.filePath(u"settings.conf"_s), false};
    JobRunner m_jobs;
    // Declared last, because it is made from the members above.
    Services m_services{m_edition, m_paths, m_profile, m_jobs};
};

} // namespace

TEST_F(Calibrations, AreThereAgainAtTheNextStart)
{
    {
        Calibration calibration(m_services);
        calibration.Load();
        EXPECT_EQ(calibration.GetCurrentCalibrationScale(), 0);
        calibration.Add({u"4X"_s, 1e6, u"mm"_s});
        calibration.Add({u"10X"_s, 2.5e6, u"µm"_s});
        calibration.SetNosepiece(TwoObjectives());
        calibration.Choose(2); // 4X, after two objectives
        UnitTable units = calibration.Units();
        units.decimals = 5;
        units.unitSpacing = true;
        calibration.SetUnits(units);
        // Nothing calls Save here: the changes themselves have to reach the disk.
        EXPECT_TRUE(WaitUntil([&] { return IsOnDisk(calibration); })) << "without an orderly exit";
    }
    Calibration calibration(m_services);
    calibration.Load();
    EXPECT_EQ(calibration.Choices(), (QStringList{u"Plan 20"_s, u"#2"_s, u"4X"_s, u"10X"_s}));
    EXPECT_EQ(calibration.GetCurrentCalibrationName(), u"4X"_s);
    EXPECT_EQ(calibration.GetCurrentCalibrationScale(), 1e6);
    EXPECT_EQ(calibration.Units().Current().abbreviation, u"mm"_s);
    EXPECT_EQ(calibration.Units().decimals, 5);
    EXPECT_TRUE(calibration.Units().unitSpacing);
    EXPECT_EQ(calibration.Nosepiece(), TwoObjectives());
    EXPECT_TRUE(failures.isEmpty());
}

TEST_F(Calibrations, TheObjectiveGoesBeforeTheTable)
{
    Calibration calibration(m_services);
    calibration.Add({u"4X"_s, 1e6, u"µm"_s});
    calibration.SetNosepiece(TwoObjectives());
    // Adding 4X chose it, at index 0 of the table. Two objectives now stand before it, so the same
    // choice has become 2.
    EXPECT_EQ(calibration.CurrentChoice(), 2);
    int changes = 0;
    QObject::connect(&calibration, &Calibration::Changed, &calibration, [&] { ++changes; });
    calibration.Choose(0);
    // The scale and the unit change together but are announced once.
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(calibration.GetCurrentCalibrationScale(), 3e6);
    EXPECT_EQ(calibration.Units().Current().abbreviation, u"mm"_s);
    calibration.Choose(1);
    EXPECT_EQ(calibration.GetCurrentCalibrationScale(), 0); // not calibrated: the table has no say
    EXPECT_EQ(calibration.GetCurrentCalibrationName(), u"#2"_s);

    NosepieceConfig one = TwoObjectives();
    one.SetCount(1);
    calibration.SetNosepiece(one);
    EXPECT_EQ(calibration.CurrentChoice(), -1); // nothing takes the place of what was removed
    calibration.Choose(0);
    // Without a vendor the nosepiece offers no objectives, although the configuration still holds
    // one.
    one.vendor.clear();
    calibration.SetNosepiece(one);
    EXPECT_EQ(calibration.Choices(), QStringList(u"4X"_s));
}

TEST_F(Calibrations, TwoCopiesOfTheProgramKeepWhatTheOtherAddsAndChanges)
{
    const MagnificationEntry x4{u"4X"_s, 1e6, u"mm"_s}, x10{u"10X"_s, 2e6, {}}, x20{u"20X"_s, 4e6, {}};
    const MagnificationEntry better4{u"4X"_s, 1.1e6, u"mm"_s};
    const LengthUnit foot{false, 3.28, u"foot"_s, u"ft"_s}, rod{false, 0.2, u"rod"_s, u"rd"_s};
    Calibration one(m_services), other(m_services);
    one.Load();
    one.Add(x4);
    one.Save();
    // Read before one improves 4X, so other holds the old scale from here on. Its later saves must
    // not bring that back.
    other.Load();
    const auto addUnit = [](Calibration& calibration, const LengthUnit& unit) {
        UnitTable units = calibration.Units();
        units.units.push_back(unit);
        calibration.SetUnits(units);
    };
    one.SetTable({{better4, x10}, 1});
    addUnit(one, foot);
    one.Save();
    other.Choose(-1); // this alone writes its tables
    other.Save();
    other.Add(x20);
    addUnit(other, rod);
    other.Save();
    // Now one is behind: it hasn't seen 20X or rod, and saving it again must leave both in place.
    one.Save();
    Calibration next(m_services);
    next.Load();
    EXPECT_EQ(next.Table().entries, (std::vector{better4, x10, x20}));
    // The units that a table starts with come first, so the two added ones are at the end.
    EXPECT_EQ(std::vector(next.Units().units.end() - 2, next.Units().units.end()), (std::vector{foot, rod}));
}

TEST_F(Calibrations, ADiskThatStallsHoldsNobodyAndGetsAllInTheEnd)
{
    Calibration calibration(m_services);
    calibration.Add({u"4X"_s, 1e6, u"mm"_s});
    calibration.Save();
    // Optional, so that the file can be let go before the test ends.
    std::optional<HeldFile> held(Path(u".magn"_s));
    QElapsedTimer time;
    time.start();
    calibration.Add({u"10X"_s, 2e6, u"mm"_s});
    calibration.SetNosepiece(TwoObjectives());
    // Two objectives and then 4X at 2 make 10X number 3.
    calibration.Choose(3);
    EXPECT_LT(time.elapsed(), 20'000) << "whoever waits for the file is held for 45 s";
    EXPECT_EQ(calibration.GetCurrentCalibrationName(), u"10X"_s);
    held.reset();
    // Has to write what piled up while the file was held, without another change to set it off.
    calibration.Save();
    EXPECT_TRUE(IsOnDisk(calibration));
    EXPECT_TRUE(failures.isEmpty());
}

TEST_F(Calibrations, DamagedFilesAreKeptAside)
{
    const QByteArray damaged("not what it should be");
    for (const QString& extension : {u".unit"_s, u".magn"_s, u".jnose"_s})
        ReplaceFile(Path(extension), damaged);
    Calibration calibration(m_services);
    calibration.Load();
    EXPECT_EQ(failures, QStringList(3, u"ids_ownfiledamaged"_s));
    calibration.Add({u"4X"_s, 1e6, {}});
    calibration.Save();
    // The bytes are kept under another name before a new table takes the place of the damaged one.
    // That table starts empty, hence the single entry below.
    EXPECT_EQ(ReadWholeFile(Path(u".magn.damaged"_s)), damaged);
    EXPECT_EQ(LoadCalibrationTable(ReadWholeFile(Path(u".magn"_s))).entries.size(), 1u);
}

TEST_F(Calibrations, AFileThatCantBeReadIsNotTakenForADamagedOne)
{
    const QString path = Path(u".magn"_s);
    MakeFolder(path); // can't be read, also where the user is root
    Calibration calibration(m_services);
    calibration.Load();
    calibration.Save();
    // Empties the list for the second half. The single key also shows that saving without a change
    // adds no complaint.
    EXPECT_EQ(std::exchange(failures, {}), QStringList{u"ids_ownfileunread"_s});
    calibration.Add({u"4X"_s, 1e6, {}});
    calibration.Save();
    // The new entry can't be stored and the user is told so, but once for both saves.
    calibration.Save(); // as at the end
    EXPECT_EQ(failures, QStringList{u"ids_ownfilenotkept"_s});
    EXPECT_TRUE(QFileInfo(path).isDir());
}

TEST_F(Calibrations, NothingIsAddedTwiceOrWithoutRoom)
{
    Calibration calibration(m_services);
    // SetTable takes the entries as they are, even 1023 of the same name. The next one fills the
    // table at 1024.
    MagnificationTable full{std::vector<MagnificationEntry>(1023, {u"other"_s, 1, {}}), 5};
    calibration.SetTable(full);
    calibration.Add({u"10X"_s, 2, {}});
    // Names are compared without regard to case. The table is already full here, so the name must
    // be checked before the room.
    EXPECT_EQ(FailureKeyOf([&] { calibration.Add({u"10x"_s, 3, {}}); }), "ids_calibratedlgmagnificationexists");
    EXPECT_EQ(FailureKeyOf([&] { calibration.Add({u"20X"_s, 3, {}}); }), "ids_magnificationsfull");
    // The refused entries leave 10X chosen.
    EXPECT_EQ(calibration.GetCurrentCalibrationScale(), 2);
}

TEST_F(Calibrations, TheAstronomyEditionHasNone)
{
    // Has to be set before the Calibration is made and loaded.
    m_edition.features.astronomy = true;
    Calibration calibration(m_services);
    calibration.Load();
    calibration.Save();
    EXPECT_FALSE(QFileInfo::exists(Path(u".unit"_s)));
}

TEST(Objectives, AreReadFromTheirFile)
{
    const NosepieceConfig config{u"COM3"_s, u"sunny2"_s, false, {{u"A"_s, 1, u"µm"_s}}};
    const QByteArray file = WriteNosepieceFile(config);
    EXPECT_TRUE(file.startsWith("\x87\x8E\x9E\x5D"));
    // The resolution 1 is written as the eight bytes of a double in hex, lowest byte first:
    // 3ff0000000000000 turned round.
    EXPECT_TRUE(file.contains("\"000000000000f03f\""));
    EXPECT_EQ(ParseNosepieceFile(file), config);

    const auto changed = [&file](const char* from, const char* to) {
        // A copy, so that each change starts from the intact file.
        QByteArray other = file;
        return ParseNosepieceFile(other.replace(from, to));
    };
    // Without its key, electric falls back to true although the file was written with false. An
    // empty name falls back to the objective's number.
    EXPECT_TRUE(changed("electric", "other").electric);
    EXPECT_EQ(changed("000000000000f03f", "0").objectives[0].resolution, 0);
    EXPECT_EQ(changed("\"A\"", "\"\"").objectives[0].name, u"#1"_s);
    // Renaming a needed key or breaking the syntax spoils the file. "gone" isn't hex, so the
    // number fails here, while the "0" above passes.
    for (const char* needed : {"vendor", "com", "vec", "xy", "unit", "f03f", "{"})
        EXPECT_EQ(FailureKeyOf([&] { changed(needed, "gone"); }), "ids_errordata") << needed;
    EXPECT_EQ(FailureKeyOf([&] { ParseNosepieceFile(file.first(10)); }), "ids_errordata");
}

TEST(Objectives, AMakersEditionOffersOnlyItsOwnNosepiece)
{
    EXPECT_EQ(BuildNosepieceVendorList(u"KIRVEL"_s).size(), 1u);
    // A maker without an edition of its own gets four to choose from.
    EXPECT_EQ(BuildNosepieceVendorList(u"Somebody"_s).size(), 4u);
}
