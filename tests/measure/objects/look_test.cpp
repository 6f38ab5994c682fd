/*
 * Takes the defaults for measuring through a settings file and back, and looks up modes among
 * their kinds. The tests of the first group either save a whole MeasureDefaults or store raw
 * numbers, load them into a new object and compare that object, or the number stored after saving
 * again. Names of entries are checked apart from values, since a renamed entry would still survive
 * a round trip. The last test needs a Desk in place of a profile, as its constructor loads the
 * texts.
 */
#include "base/profile.h"
#include "objecttest.h"

#include <QTemporaryDir>

namespace {

// A profile in a folder that vanishes with the test. The folder must stay declared before the
// profile: the path of the file comes from it, and as members go in the opposite order, the
// profile is gone before its folder is removed.
struct Settings {
    QTemporaryDir folder;
    Profile profile{folder.filePath(QStringLiteral("settings.ini")), false};

    void Set(const char* name, int value)
    {
        profile.WriteProfileInt(QStringLiteral("layerdll"), QLatin1String(name), value);
    }
    // -999 stands for an entry that doesn't exist, which tells it from a stored 0; no row may
    // store or expect -999 itself.
    int Get(const char* name) const
    {
        return profile.GetProfileInt(QStringLiteral("layerdll"), QLatin1String(name), -999);
    }
    MeasureDefaults Load() const
    {
        MeasureDefaults defaults;
        defaults.LoadMeasureSettings(profile);
        return defaults;
    }
};

} // namespace

TEST(MeasureDefaults, ComeBackAsTheyWere)
{
    Settings settings;
    const MeasureDefaults fresh;
    EXPECT_EQ(settings.Load().looks, fresh.looks);
    EXPECT_EQ(fresh.Of(LookType::Line).pen.color, qRgb(255, 0, 0));
    EXPECT_EQ(fresh.Of(LookType::Parallel).auxiliaryPen.style, 2);

    MeasureDefaults changed;
    // The first look is passed over and keeps its defaults, so the comparison below holds whether
    // or not that one is stored.
    for (ObjectLook& look : std::span(changed.looks).subspan(1))
        look.pen.color = qRgb(1, 2, 3);
    changed.Of(LookType::Circle).cross = true;
    changed.Of(LookType::Circle).diameter = false;
    changed.Of(LookType::Rectangle).labelItems = Bit(LabelItem::Perimeter);
    changed.text = {QStringLiteral("Serif"), 30, true, true, qRgb(4, 5, 6), 2};
    changed.scaleBar = {50, 200, qRgb(1, 1, 1), qRgb(2, 2, 2), false, true, 0, 2, 3};
    changed.freehandSpacing = 7;
    changed.namePrefixes[3] = QStringLiteral("Line ");
    changed.SaveMeasureSettings(settings.profile);
    const MeasureDefaults loaded = settings.Load();
    EXPECT_EQ(loaded.looks, changed.looks);
    EXPECT_EQ(loaded.text, changed.text);
    EXPECT_EQ(loaded.scaleBar, changed.scaleBar);
    EXPECT_EQ(loaded.freehandSpacing, 7);
    EXPECT_EQ(loaded.namePrefixes, changed.namePrefixes);

    // The profile still holds the changed values, so saving the defaults has to replace them and
    // take the prefix away again.
    fresh.SaveMeasureSettings(settings.profile);
    EXPECT_EQ(settings.Load().namePrefixes, fresh.namePrefixes);
    EXPECT_EQ(settings.Get("NamePrefix3"), -999); // only while the user has one of his own
}

// The names are put together from a type and a property, and stand in users' settings.
TEST(MeasureDefaults, AreStoredUnderTheirNames)
{
    Settings settings;
    MeasureDefaults().SaveMeasureSettings(settings.profile);
    for (const char* name :
         {"POINT_len", "ANGLE_Marker", "ANGLE4P_arrow", "ANGLE4P_logpen.lopnWidth.x", "ARC_labelMix", "ANNULUS_bBrush",
          "TWOCIRCLE_logbrush.lbColor", "CIRCLEHOLLOWNESS_logpen.lopnColor", "CIRCLE_bDiameter", "CIRCLE_labelpos",
          "PARALLEL_blogpenx", "PARALLEL_logpenx.lopnStyle", "PARALLELANY_cumulative", "SCALEBAR_bkmode",
          "SCALEBAR_fnWeight", "SCALEBAR_hstyle", "SCALEBAR_mag", "CURVE2_bConnectionPoint", "LINE_auxiliary"})
        EXPECT_NE(settings.Get(name), -999) << name;
}

TEST(MeasureDefaults, ImpossibleSettingsAreBroughtIntoTheirRange)
{
    const struct {
        const char* name;
        int stored, written;
    } rows[] = {
        {"LINE_logpen.lopnStyle", 5, 0},
        {"LINE_logpen.lopnWidth.x", 9, 0},
        {"LINE_arrow2", 99, 5},
        {"ANGLE4P_arrow", 300, 2},
        {"CURVE2_labelMix", 2, 0x4000}, // as it was once stored
        {"VERTICALANY_labelMix", 4, 0x200000},
        {"LINE_labelMix", 0x206, 4}, // a line has no area
        {"LINE_labelMix", 0, 0},
        {"POLY_Random_Connection", 12, 10},
        {"TEXT_logfont.lfHeight", 200, -144},
        {"TEXT_logfont.lfHeight", -2, -4},
        {"TEXT_logfont.lfWeight", 600, 400},
        {"TEXT_format", 3, 1},
        {"SCALEBAR_logpen.lopnWidth.x.Percent", 500, 100},
        {"SCALEBAR_fontsizePercent", 500, 400},
        {"SCALEBAR_fontsizePercent", -5, 400},
        {"SCALEBAR_fontsizePercent", 10, 25},
        {"SCALEBAR_rotate", 9, 3},
        {"Cursor", 7, 3},
    };
    for (const auto& row : rows) {
        // A new profile for each row, so that a value left by one can't pass for the result of the
        // next.
        Settings settings;
        settings.Set(row.name, row.stored);
        // Saving again shows the corrected value as it is stored: for a line, 0x206 is 0x200 + 4 +
        // 2, and just the 4 comes back.
        settings.Load().SaveMeasureSettings(settings.profile);
        EXPECT_EQ(settings.Get(row.name), row.written) << row.name << " " << row.stored;
    }
    Settings old;
    old.Set("SCALEBAR_nohstyle", 1);
    EXPECT_EQ(old.Load().scaleBar.ticks, 0);
}

TEST(MobjKinds, AreFoundByTheirMode)
{
    for (const MobjKind& kind : MobjKinds())
        EXPECT_EQ(KindOf(kind.mode).mode, kind.mode);
    // A number that belongs to no mode gives None.
    EXPECT_EQ(KindOf(MeasureMode(-1)).mode, MeasureMode::None);
    EXPECT_EQ(FindKind(ObjectClass::Circle, 8)->mode, MeasureMode::Annulus3);
    EXPECT_FALSE(FindKind(ObjectClass::Circle, 9));

    const Desk texts;
    EXPECT_EQ(MeasureModeName(MeasureMode::Circle2), u"Circle (2 Points)");
    EXPECT_EQ(MeasureModeName(MeasureMode::Curve2), u"Curve (Multipoint Connection)");
    EXPECT_EQ(MeasureModeName(MeasureMode::Arrow), u"");
}
