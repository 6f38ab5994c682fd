/*
 * Checks both forms of trigger sequences, the binary blob with its digest and the editable text,
 * and how they are kept in a profile. Each form is built and parsed back; damaged blobs give an
 * empty list, while bad text throws a Failure.
 */
#include "camera/trigger/sequence.h"

#include "base/failure.h"

#include <QCryptographicHash>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(SequenceBlob, HasItsLayoutAndRefusesDamage)
{
    const std::vector<SequenceRecord> records{{u"A"_s, {{1000, 0, 500}}}};
    const QByteArray blob = BuildSequenceBlob(records);
    // After 16 bytes of header and 16 of MD5 come little-endian numbers: one record, a name of one
    // UTF-16 unit, one step, then 1000 (e8030000), 0 and 500 (f4010000).
    EXPECT_EQ(blob.sliced(32).toHex(), "01000000"
                                       "01000000"
                                       "4100"
                                       "01000000"
                                       "e8030000"
                                       "00000000"
                                       "f4010000");
    EXPECT_EQ(ParseSequenceBlob(blob), records);
    // Flips a bit in each byte and cuts at each length, including zero.
    for (qsizetype at = 0; at < blob.size(); ++at) {
        QByteArray damaged = blob;
        damaged[at] = char(damaged[at] ^ 1);
        EXPECT_TRUE(ParseSequenceBlob(damaged).empty()) << at;
        EXPECT_TRUE(ParseSequenceBlob(blob.first(at)).empty()) << at;
    }
}

TEST(SequenceBlob, TrustsNoCount)
{
    const QByteArray body = QByteArray::fromHex("ffffffff 01000000 4100 ffffffff e8030000");
    // The digest fits the bad body, so parsing gets as far as the huge counts. Only 4 bytes are
    // left where a step takes 12, so the record keeps its name and has no steps.
    const QByteArray blob =
        BuildSequenceBlob({}).first(16) + QCryptographicHash::hash(body, QCryptographicHash::Md5) + body;
    EXPECT_EQ(ParseSequenceBlob(blob), (std::vector<SequenceRecord>{{u"A"_s, {}}}));
}

TEST(SequenceText, ReadsNamesAndSteps)
{
    const SequenceRecord run{u"My t\u00e9st run"_s, {{1000, 100, 0}, {2000, 0, 250}}};
    EXPECT_EQ(SequenceToText(run), "My t\xC3\xA9st run\r\n1000,\t100,\t0\r\n2000,\t0,\t250\r\n");
    EXPECT_EQ(ParseSequenceText(SequenceToText(run)), run);
    // The first line holds numbers only, so it is a step and the name stays empty.
    EXPECT_EQ(ParseSequenceText("\xEF\xBB\xBF"
                                "1;2;3\n\n 1 , 2\t3 "),
              (SequenceRecord{{}, {{1, 2, 3}, {1, 2, 3}}}));
    for (const char* line : {"1000,100", "-1,0,0", "12ab,0,0", "4294967296,0,0"}) {
        try {
            // The bad line is the third that isn't blank, which is the number the failure names.
            ParseSequenceText("Run\r\n\r\n1,2,3\r\n"_ba + line);
            ADD_FAILURE() << line;
        } catch (const Failure& failure) {
            EXPECT_EQ(failure.Arguments().value(0), u"3"_s) << line;
        }
    }
}

TEST(SequenceSettings, NoModelOverwritesAnother)
{
    const QTemporaryDir folder;
    Profile profile(folder.filePath(u"profile.ini"_s), false);
    const std::vector<SequenceRecord> saved{{u"Kept"_s, {{9, 9, 9}}}};
    StoreSavedSequences(profile, saved);
    // Names that would meet in one entry if slashes were cleaned up or a model shared the saved
    // list's key. All are stored before any is loaded, each with its own time from 1 to 4, so an
    // overwritten one shows.
    const QStringList models{u"Save"_s, u"a/b"_s, u"a\\b"_s, u"a//b"_s};
    for (uint32_t time = 1; const QString& model : models)
        StoreModelSequence(profile, model, {{}, {{time++, 0, 0}}});
    for (uint32_t time = 1; const QString& model : models)
        EXPECT_EQ(LoadModelSequence(profile, model), (SequenceRecord{{}, {{time++, 0, 0}}}));
    EXPECT_EQ(LoadSavedSequences(profile), saved);
}
