#include "base/md5.h"
#include "database/core/timerange.h"
#include "database/relay.h"
#include "onservers.h"

#include <QRandomGenerator>

using namespace Qt::StringLiterals;

INSTANTIATE_TEST_SUITE_P(Both, OnServer, testing::ValuesIn(kTestFamilies), TestFamilyName);

namespace {
const QString kAwkwardText = u"Ёж 細胞 O'Brien \"q\" \\' \\ ? {fn now()} %s %1\n; DROP TABLE TBIMGTX; -- "_s;

QByteArray NoiseBytes(qsizetype size)
{
    QByteArray bytes(size + 4, 0);
    QRandomGenerator(size).fillRange(reinterpret_cast<quint32*>(bytes.data()), bytes.size() / 4);
    return bytes.left(size);
}
} // namespace

TEST_P(OnServer, ValuesOfEveryKindComeBackAsTheyWent)
{
    const std::map<int, QVariant> rows[] = {
        {{ColText, kAwkwardText},
         {ColSmall, -32768ll},
         {ColInt, 2147483647ll},
         {ColBig, 9007199254740993ll},
         {ColFloat, 0.1 + 0.2},
         {ColDecimal, u"-12345678901234567890123456789.125"_s},
         {ColTime, ClockReading({2024, 3, 5}, {14, 7, 9})},
         {ColDate, QDate(1899, 12, 31)},
         {ColBool, true}},
        {{ColText, QString(GetParam() == FamilyMySql ? 768 : 8000, u'細')},
         {ColBig, qlonglong(INT64_MIN)},
         {ColFloat, -1.5e300},
         {ColDecimal, u"0.500"_s},
         {ColBool, false}},
        {{ColText, u""_s}},
    };
    const int edited = Insert({});
    for (const auto& row : rows) {
        std::map<int, DbCellValue> cells;
        for (const auto& [column, value] : row)
            cells[column] = {value};
        const QVariantList inserted = ValuesOf(Insert(cells));
        for (int column = ColText; column <= ColBool; ++column) {
            if (column == ColFile) continue;
            SCOPED_TRACE(column);
            const QVariant value = cells[column].value;
            EXPECT_EQ(inserted[column].typeId(), value.typeId());
            EXPECT_EQ(inserted[column], value) << inserted[column].toString().toStdString();
            EXPECT_EQ(Write(edited, column, value), value);
            EXPECT_EQ(Write(edited, column, value), value) << "an unchanged row isn't a deleted one";
        }
        const QDateTime now = QDateTime::currentDateTime();
        EXPECT_LT(std::abs(inserted[kTimeColumn].toDateTime().secsTo(ClockReading(now.date(), now.time()))), 600);
    }
    EXPECT_EQ(Write(edited, ColDecimal, u"2.34567"_s), u"2.346"_s);
}

TEST_P(OnServer, StoredBytesComeBackIdentical)
{
    // Around the sizes of the pieces, and more than MariaDB takes unless it is told.
    for (const qsizetype size : {1, 32768, 32769, GetParam() == FamilyMySql ? (16 << 20) + 32768 : 5 << 20}) {
        SCOPED_TRACE(size);
        const DbBlob image{NoiseBytes(size), {}, kAwkwardText};
        const DbBlob read = DbReadBlob(*db, FilesOf(Insert({}, {image}), kImageColumn).at(0));
        EXPECT_TRUE(read.data == image.data);
        EXPECT_EQ(read.fileName, kAwkwardText);
    }
}

TEST_P(OnServer, AnImageIsSavedBackUnlessItsRecordIsGone)
{
    const int id = Insert({}, {{"first"}, {"second"}});
    const QStringList images = FilesOf(id, kImageColumn);
    for (const char* known : {"second", "edited"})
        DbUpdateImageBlob(*db, {"edited", images.at(1)}, Md5Of(known));
    EXPECT_EQ(DbReadBlob(*db, images[0]).data, "first");
    EXPECT_EQ(DbReadBlob(*db, images[1]).data, "edited");

    DbDeleteRecords(*ConnectDb(settings), DbReadRecords(*db, {id}));
    EXPECT_EQ(FailureKeyOf([&] { DbUpdateImageBlob(*db, {"late", images[1]}, Md5Of("edited")); }), "ids_dbimagegone");
    EXPECT_EQ(FailureKeyOf([&] { DbReadBlob(*db, images[1]); }), "ids_dbgone");
    EXPECT_EQ(FailureKeyOf([&] { WriteCellValue(*db, id, ColInt, 1ll, {}); }), "ids_dbgone");
    EXPECT_EQ(FailureKeyOf([&] { DbReplaceFile(*db, id, ColFile, {"late", {}, u"a.txt"_s}, {}); }), "ids_dbgone");
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 0);
}

TEST_P(OnServer, AFileCellHasOneStoredFile)
{
    const ColumnConfig column = db->Columns()[ColFile];
    const int id = Insert({{ColFile, {.file = {"one", {}, u"it's*Ж𠮷.txt"_s}}}});
    EXPECT_EQ(GetDbCellText(column, ValuesOf(id)[ColFile], {}), u"it's_Ж𠮷.txt"_s);

    const QVariant first = ValuesOf(id)[ColFile];
    const QVariant replaced = DbReplaceFile(*db, id, ColFile, {"two", {}, QString(250, u'x') + u".pdf"_s}, first);
    EXPECT_EQ(GetDbCellText(column, replaced, {}), QString(215, u'x') + u".pdf"_s);
    EXPECT_EQ(DbReadBlob(*db, FilesOf(id, ColFile).at(0)).data, "two");
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 1);

    EXPECT_THROW(DbReplaceFile(*db, id, ColFile, {"late", {}, u"a.txt"_s}, first), DbLoss);
    EXPECT_EQ(DbReadBlob(*db, FilesOf(id, ColFile).at(0)).data, "two");

    EXPECT_EQ(DbReplaceFile(*db, id, ColFile, {}, replaced), u""_s);
    EXPECT_EQ(DbReplaceFile(*db, id, ColFile, {}, replaced), u""_s) << "somebody else has deleted it, too";
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 0);
}

TEST_P(OnServer, DeletingTakesTheFilesOfTheseRecordsOrNothing)
{
    std::vector<int> ids;
    for (int i = 0; i < 3; ++i)
        ids.push_back(Insert({{ColFile, {.file = {"doc", {}, u"d"_s}}}}, {{"a"}, {"b"}}));
    DbSaveColumnVisible(*db, {{ColFile, false}});
    Execute(u"CREATE TABLE KEEPER (ID INT, FOREIGN KEY (ID) REFERENCES TBMAINZY (CID))"_s);
    Execute(u"INSERT INTO KEEPER VALUES (%1)"_s.arg(ids[1]));
    EXPECT_THROW(DbDeleteRecords(*db, DbReadRecords(*db, ids)), CDBException);
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 9);

    const std::vector<DbRecord> others = DbReadRecords(*db, {ids[0], ids[2]});
    Write(ids[2], ColText, u"still needed"_s);
    EXPECT_EQ(FailureKeyOf([&] { DbDeleteRecords(*db, others); }), "ids_dbrecordchanged");
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 9);

    DbDeleteRecords(*db, DbReadRecords(*db, {ids[0], ids[2]}));
    EXPECT_EQ(DbReadRecords(*db, ids).size(), 1);
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 3);
    EXPECT_EQ(DbReadBlob(*db, FilesOf(ids[1], ColFile).at(0)).data, "doc");
}

TEST_P(OnServer, AnImageThatWasSavedAgainIsNotDeletedUnread)
{
    const int id = Insert({}, {{"first"}, {"second"}});
    const QString image = FilesOf(id, kImageColumn).at(1);
    QVariant found;
    for (const char* saved : {"better", "best"}) {
        const std::vector<DbRecord> known = DbReadRecords(*db, {id});
        DbUpdateImageBlob(*ConnectDb(settings), {saved, image}, Md5Of(DbReadBlob(*db, image).data));
        try {
            DbDeleteRecords(*db, known);
        } catch (const DbLoss& loss) {
            found = loss.Found();
        }
        ASSERT_EQ(DbReadBlob(*db, image).data, saved);
    }
    DbDeleteRecords(*db, found.value<std::vector<DbRecord>>());
    EXPECT_EQ(CountRows(*db, "TBMAINZY") + CountRows(*db, "TBIMGTX"), 0);
}

TEST_P(OnServer, ARefusedRecordLeavesNoFiles)
{
    EXPECT_THROW(Insert({{ColText, {QString(8001, u'x')}}}, {{"image"}}), CDBException);
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 0);
    EXPECT_TRUE(db->IsOpen());

    EXPECT_EQ(FilesOf(Insert({}, std::vector<DbBlob>(20, {"x"})), kImageColumn).size(), 20);
    EXPECT_EQ(FailureKeyOf([&] { Insert({}, std::vector<DbBlob>(21, {"x"})); }),
              GetParam() == FamilyMySql ? "ids_dbmanyimages" : "nothing failed");
}

// What others write must count as changed also where the server's own comparison sees no difference.
TEST_P(OnServer, OnlyWhatTheUserKnowsIsReplaced)
{
    const struct {
        int column;
        QVariant read, changed, wanted;
    } rows[] = {
        {ColText, u"cell"_s, u"cell "_s, u"mine"_s},
        {ColText, u"cell"_s, u"Cell"_s, u"mine"_s},
        {ColText, {}, u""_s, u"mine"_s},
        {ColText, u"cell"_s, {}, u"mine"_s},
        {ColSmall, {}, 0ll, 1ll},
        {ColBig, 9007199254740992ll, 9007199254740993ll, 1ll},
        {ColFloat, 0.3, 0.1 + 0.2, 1.0},
        {ColDecimal, u"12345678901234567890.001"_s, u"12345678901234567890.002"_s, u"1.000"_s},
        {ColTime, ClockReading({2024, 3, 5}, {14, 7, 9}), ClockReading({2024, 3, 5}, {14, 7, 10}),
         ClockReading({2025, 1, 1})},
        {ColDate, QDate(2024, 3, 5), QDate(2024, 3, 6), QDate(2025, 1, 1)},
        {ColBool, {}, false, true},
    };
    const std::shared_ptr<CDb> other = ConnectDb(settings);
    for (const auto& [column, read, changed, wanted] : rows) {
        SCOPED_TRACE(column);
        const int id = Insert({{column, {read}}});
        const QVariant known = ValuesOf(id)[column];
        WriteCellValue(*other, id, column, changed, known);
        try {
            WriteCellValue(*db, id, column, wanted, known);
            ADD_FAILURE() << "replaced " << changed.toString().toStdString();
        } catch (const DbLoss& loss) {
            EXPECT_EQ(loss.Found(), changed);
            EXPECT_EQ(ValuesOf(id)[column], changed);
            EXPECT_EQ(WriteCellValue(*db, id, column, wanted, loss.Found()), wanted);
        }
    }
}

// Both add their marks to the same places: what one of them replaces unread is missing in the end.
TEST_P(OnServer, TwoClientsAtOnceLoseNothing)
{
    constexpr int kRounds = 15;
    const int shared = Insert({}, {{"-"}});
    const QString image = FilesOf(shared, kImageColumn).at(0);
    const auto untilStored = [](const std::function<void()>& change) {
        for (bool stored = false; !stored;) {
            try {
                change();
                stored = true;
            } catch (const DbLoss&) { // the other was quicker
            }
        }
    };
    const auto markIn = [&](CDb& own, const QString& mark) {
        DbInsertRecord(own, own.Columns(), std::vector<DbCellValue>(std::size(kColumnKinds)), {{"image"}});
        const auto read = [&](int column) { return DbReadRecords(own, {shared}).at(0).values[column]; };
        untilStored([&] {
            const QVariant known = read(ColText);
            WriteCellValue(own, shared, ColText, known.toString() + mark, known);
        });
        untilStored([&] {
            const QVariant known = read(ColFile);
            const QString name = GetDbCellText(own.Columns()[ColFile], known, {});
            DbReplaceFile(own, shared, ColFile, {"doc", {}, name + mark}, known);
        });
        untilStored([&] {
            const QByteArray known = DbReadBlob(own, image).data;
            DbUpdateImageBlob(own, {known + mark.toUtf8(), image}, Md5Of(known));
        });
    };
    const auto client = [&](const std::shared_ptr<CDb>& own, const QString& mark) {
        for (int round = 0; round < kRounds; ++round)
            markIn(*own, mark);
    };
    {
        std::jthread other([&, own = ConnectDb(settings)] { EXPECT_NO_THROW(client(own, u"b"_s)); });
        client(db, u"a"_s);
    }
    EXPECT_EQ(CountRows(*db, "TBMAINZY"), 2 * kRounds + 1);
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 2 * kRounds + 3) << "with one save mark";
    const QVariantList values = ValuesOf(shared);
    for (const QString& marked :
         {values[ColText].toString(), GetDbCellText(db->Columns()[ColFile], values[ColFile], {}),
          QString::fromUtf8(DbReadBlob(*db, image).data)})
        EXPECT_EQ(marked.count(u'a') * 100 + marked.count(u'b'), kRounds * 101) << marked.toStdString();
}

TEST_P(OnServer, AServerThatGoesAwayLeavesNoHalfRecord)
{
    Relay relay(settings.server);
    DbSettings relayed = settings;
    relayed.server = relay.Address();
    const std::shared_ptr<CDb> client = ConnectDb(relayed);
    relay.BreakAfter(300'000); // after the first image
    EXPECT_THROW(DbInsertRecord(*client, client->Columns(), std::vector<DbCellValue>(std::size(kColumnKinds)),
                                {{NoiseBytes(50'000)}, {NoiseBytes(500'000)}}),
                 CDBException);
    EXPECT_FALSE(client->IsOpen());
    EXPECT_EQ(CountRows(*db, "TBMAINZY"), 0);
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 0);
}

TEST(SafeFileName, NeverLeavesItsFolder)
{
    const std::pair<QString, QString> rows[] = {
        {u"Ж it's.txt"_s, u"Ж it's.txt"_s},
        {u"../../.bashrc"_s, u".bashrc"_s},
        {u"a\n/..\\b.pdf"_s, u"b.pdf"_s},
        {u"a/.."_s, u"file"_s},
        {u"/etc/"_s, u"file"_s},
        {QString(200, u'Ж') + u".pdf"_s, QString(125, u'Ж') + u".pdf"_s},
    };
    for (const auto& [stored, safe] : rows)
        EXPECT_EQ(SafeFileName(stored).toStdString(), safe.toStdString());
}
