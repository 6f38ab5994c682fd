/*
 * Checks that PresetStore keeps its list in step with a storage made of two functions, one that
 * reads the list and one that writes it. Shelf plays that storage in memory. Two stores on one
 * shelf stand for two users of the same list.
 */
#include "base/presets.h"
#include "testprogram.h"

using namespace Qt::StringLiterals;

namespace {
// Keeps the list as a file or a camera would, and can refuse to.
struct Shelf {
    QList<Preset> kept;
    bool full = false;

    // Both functions hold a pointer to the shelf, so it has to outlive the stores.
    PresetStorage Storage()
    {
        return {[this] { return kept; },
                [this](const QList<Preset>& presets) {
                    // Thrown before the assignment, so a refused list leaves the old one in place.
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
    // Blanks around a name are cut off before it is compared, and case counts. The 8 is the
    // longest name: "Night and fog" becomes "Night an".
    store.Add(u" Day "_s, "1");
    EXPECT_EQ(FailureKeyOf([&] { store.Add(u"Day"_s, ""); }), "ids_errsamename");
    EXPECT_EQ(FailureKeyOf([&] { store.Add(u"  "_s, ""); }), "ids_errnullname");
    other.Add(u"DAY"_s, "2");
    store.Add(u"Night and fog"_s, "3");
    EXPECT_EQ(shelf.Names(), u"Day|DAY|Night an"_s) << "what the other one added stays";
    EXPECT_EQ(FailureKeyOf([&] { store.Add(u"more"_s, ""); }), "ids_presetfull");
}

TEST(PresetStore, WhatIsNotStoredIsNotShown)
{
    Shelf shelf;
    PresetStore store(shelf.Storage());
    store.Add(u"a"_s, "1");
    shelf.full = true;
    EXPECT_EQ(FailureKeyOf([&] { store.Add(u"b"_s, "2"); }), "ids_memory");
    EXPECT_EQ(store.All(), shelf.kept);
}
