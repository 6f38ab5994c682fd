/*
 * Checks that ByteReader gets back what ByteWriter wrote in either byte order, that a read beyond
 * the end fails without moving the position, and that MD5 gives a known digest for text handed
 * over in pieces.
 */
#include "base/bytes.h"
#include "base/md5.h"
#include "testprogram.h"

using namespace Qt::StringLiterals;

TEST(Bytes, ComeBackInBothOrders)
{
    for (const ByteOrder order : {ByteOrder::Little, ByteOrder::Big}) {
        ByteWriter writer(order);
        // Holds the place of a number that is known later; Patch fills it in at offset 0.
        writer.Write<uint32_t>(0);
        writer.Write<int16_t>(-2);
        writer.Write(1.5);
        writer.AppendText8(u"Gr\u00FC\u00DFe"_s, 5); // the sharp s doesn't fit whole
        // a and b take one unit each and the last character two, which would fill the 4 units
        // exactly. Still only "ab" comes back, so the field isn't used for text up to its last
        // unit.
        writer.AppendText16(u"ab\U0001F52D"_s, 4);
        writer.Patch<uint32_t>(0, 0x01020304);
        // 4 + 2 + 8 bytes of numbers, 5 of 8-bit text and 4 units of 2 bytes each: short text is
        // filled up to its field.
        EXPECT_EQ(writer.Size(), 27u);
        EXPECT_EQ(writer.Bytes()[0], order == ByteOrder::Big ? 1 : 4);

        ByteReader reader(writer.Bytes(), order);
        EXPECT_EQ(reader.Read<uint32_t>(), 0x01020304u);
        EXPECT_EQ(reader.Read<int16_t>(), -2);
        EXPECT_EQ(reader.Read<double>(), 1.5);
        EXPECT_EQ(reader.TakeText8(5), u"Gr\u00FC"_s);
        EXPECT_EQ(reader.TakeText16(4), u"ab"_s) << "half a character is none";
        EXPECT_EQ(reader.Left(), 0u);
    }
}

TEST(Bytes, NothingIsReadBehindTheEnd)
{
    const QByteArray seven(7, 'x');
    const struct {
        const char* what;
        void (*read)(ByteReader&);
    } rows[] = {
        {"number", [](ByteReader& reader) { reader.Read<uint64_t>(); }},
        {"bytes", [](ByteReader& reader) { reader.Take(SIZE_MAX); }},
        {"8-bit text", [](ByteReader& reader) { reader.TakeText8(8); }},
        {"16-bit text", [](ByteReader& reader) { reader.TakeText16(SIZE_MAX / 2 + 2); }},
        {"position", [](ByteReader& reader) { reader.Seek(8); }},
    };
    // The huge counts catch sums and products that wrap. With a 64-bit size_t, SIZE_MAX / 2 + 2
    // units times 2 bytes wraps to 2, which would seem to fit into the seven bytes.
    for (const auto& row : rows) {
        ByteReader reader(seven);
        EXPECT_EQ(FailureKeyOf([&] { row.read(reader); }), "ids_errordata") << row.what;
        EXPECT_EQ(reader.Left(), 7u) << row.what;
    }
}

TEST(Md5, KnownDigestInPieces)
{
    const std::string text = "12345678901234567890123456789012345678901234567890123456789012345678901234567890";
    Md5Context context;
    for (int round = 0; round < 2; ++round) { // a context can be used again
        md5_init(context);
        // MD5 works in blocks of 64 bytes. The 80 are split into 3 and 77, so the second piece has
        // to fill up a begun block and leave a rest.
        md5_update(context, text.data(), 3);
        md5_update(context, text.data() + 3, text.size() - 3);
        const Md5Digest digest = md5_final(context);
        EXPECT_EQ(QByteArray(reinterpret_cast<const char*>(digest.data()), 16).toHex(),
                  "57edf4a22be3c955ac49da2e2107b67a");
    }
}
