#include "base/presets.h"
#include "testprogram.h"

namespace {
// Keeps the list as a file or a camera would, and can refuse to.
struct Shelf {
    QList<Preset> kept;
    bool full = false;

    PresetStorage Storage()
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

TEST(PresetStore, AddsUnderNewNamesUpToItsMaximum)
{
    Shelf shelf;
    PresetStore store(shelf.Storage(), 3, 8), other(shelf.Storage(), 3, 8);
    store.Add(u" Day "_qs, "1");
    EXPECT_EQ(FailureKeyOf([&] { store.Add(u"Day"_qs, ""); }), "ids_errsamename");
    EXPECT_EQ(FailureKeyOf([&] { store.Add(u"  "_qs, ""); }), "ids_errnullname");
    other.Add(u"DAY"_qs, "2");
    store.Add(u"Night and fog"_qs, "3");
    EXPECT_EQ(shelf.Names(), u"Day|DAY|Night an"_qs) << "what the other one added stays";
    EXPECT_EQ(FailureKeyOf([&] { store.Add(u"more"_qs, ""); }), "ids_presetfull");
}

TEST(PresetStore, WhatIsNotStoredIsNotShown)
{
    Shelf shelf;
    PresetStore store(shelf.Storage());
    store.Add(u"a"_qs, "1");
    shelf.full = true;
    EXPECT_EQ(FailureKeyOf([&] { store.Add(u"b"_qs, "2"); }), "ids_memory");
    EXPECT_EQ(store.All(), shelf.kept);
}
