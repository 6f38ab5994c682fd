#include "base/presets.h"
#include "testprogram.h"

namespace {
// Keeps the list as a file or a camera would, and can refuse to.
struct Shelf {
    QList<Preset> kept;
    bool full = false;

    PresetPlace Place()
    {
        return {[this] { return kept; },
                [this](const QList<Preset>& presets) {
                    if (full) throw Failure("ids_memory");
                    kept = presets;
                }};
    }
    QString Names() const
    {
        QStringList names;
        for (const Preset& preset : kept)
            names += preset.name;
        return names.join(u'|');
    }
};
} // namespace

TEST(PresetStore, ChangesAreKeptAtOnce)
{
    Shelf shelf;
    PresetStore store(shelf.Place(), 3, 8);
    store.Save(u" Day "_qs, "1");
    store.Save(u"Night"_qs, "2");
    store.Save(u"DAY"_qs, "3");
    EXPECT_EQ(shelf.Names(), u"DAY|Night"_qs);
    EXPECT_EQ(store.Find(u"day"_qs)->data, "3");
    store.Rename(0, u"day"_qs); // its own name in other letters
    store.Move(0, 1);
    EXPECT_EQ(shelf.Names(), u"Night|day"_qs);
    EXPECT_EQ(FailureKeyOf([&] { store.Rename(0, u"Day"_qs); }), "ids_errsamename");
    EXPECT_EQ(FailureKeyOf([&] { store.Save(u"  "_qs, ""); }), "ids_errnullname");

    store.Import({{u"DAY"_qs, "4"}});
    EXPECT_EQ(shelf.Names(), u"Night|day|DAY (1)"_qs);
    EXPECT_EQ(FailureKeyOf([&] { store.Import({{u"one too many"_qs, ""}}); }), "ids_presetfull");
    store.Remove(0);
    EXPECT_EQ(PresetStore(shelf.Place()).All(), shelf.kept);
}

TEST(PresetStore, WhatIsNotKeptIsNotShown)
{
    Shelf shelf;
    PresetStore store(shelf.Place());
    store.Save(u"a"_qs, "1");
    shelf.full = true;
    EXPECT_EQ(FailureKeyOf([&] { store.Save(u"b"_qs, "2"); }), "ids_memory");
    EXPECT_EQ(store.All(), shelf.kept);
}
