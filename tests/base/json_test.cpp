/*
 * Checks that Json values survive being written and read again, and that damaged text, wrong types
 * and missing members end in a Failure. The values are built in memory, dumped and parsed. The
 * tagged and the digested form put 16 bytes before the text, which have to match when it is read.
 */
#include "base/json.h"

#include "base/failure.h"

#include <QCryptographicHash>
#include <gtest/gtest.h>

TEST(Json, HasTheLayoutOfTheFiles)
{
    // Keys come out sorted by character code, "Z" before "name", and 0x80000001 must stay
    // 2147483649 instead of turning negative.
    const Json json = Json::Object({{"vec", Json::Array(std::vector{0x80000001u, 2u})},
                                    {"name", QStringLiteral("µm \"😀\"")},
                                    {"Z", Json::Array()},
                                    {"real", 2.0},
                                    {"on", true}});
    EXPECT_EQ(json.Dump().toStdString(), R"({
    "Z": [],
    "name": "µm \"😀\"",
    "on": true,
    "real": 2.0,
    "vec": [
        2147483649,
        2
    ]
})");
    EXPECT_EQ(Json::Parse(json.Dump()).Dump(Json::Layout::Compact).toStdString(),
              R"({"Z":[],"name":"µm \"😀\"","on":true,"real":2.0,"vec":[2147483649,2]})");
}

TEST(Json, ReadsOnlyWhatIsThere)
{
    const Json json = Json::Parse(R"({"cut": -2.9, "huge": 1e300, "yes": true, "text": "1", "list": [7]})");
    EXPECT_EQ(json["cut"].ToInt(), -2);
    // Converting a double beyond the range of int is undefined in C++, so 1e300 has to be held at
    // INT_MAX.
    EXPECT_EQ(json["huge"].ToInt(), INT_MAX);
    EXPECT_EQ(json["yes"].ToInt(), 1);
    EXPECT_THROW(json["text"].ToInt(), Failure);
    EXPECT_THROW(json["cut"].ToBool(), Failure);
    EXPECT_THROW(json["list"]["missing"].ToString(), Failure);
    EXPECT_THROW(json.Items(), Failure);

    Json list = json["list"];
    list.Append(8);
    EXPECT_EQ(json["list"].Items().size(), 1u);

    for (const char* damaged : {"", "[1,", "[] // comment", "\"\xff\"", "1e999"})
        EXPECT_THROW(Json::Parse(damaged), Failure) << damaged;
    // Code that calls itself for each level would run out of stack at this depth.
    EXPECT_EQ(Json::Parse(QByteArray(200'000, '[') + QByteArray(200'000, ']')).Items().size(), 1u);
}

TEST(Json, TagAndDigestAreChecked)
{
    const QByteArray tag = QByteArray::fromHex("0031cbd111389d4e88b7aecfc849a9f0");
    EXPECT_EQ(WriteTaggedJson(tag, Json::Array()), tag + "[]");
    // The 7 bytes take in the zero and "rest", which are ignored after the text.
    EXPECT_TRUE(ReadTaggedJson(tag, tag + QByteArray("[]\0rest", 7)).IsArray());
    EXPECT_THROW(ReadTaggedJson(tag, QByteArray(16, 'x') + "[]"), Failure);

    const QByteArray digest = QCryptographicHash::hash("[]", QCryptographicHash::Md5);
    EXPECT_EQ(WriteDigestedJson(Json::Array()), digest + "[]");
    EXPECT_TRUE(ReadDigestedJson(digest + "[]").IsArray());
    EXPECT_THROW(ReadDigestedJson(digest + "{}"), Failure);
    EXPECT_THROW(ReadDigestedJson("[]"), Failure);
}
