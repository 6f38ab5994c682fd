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
         {ColTime, QDateTime({2024, 3, 5}, {14, 7, 9})},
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
            EXPECT_EQ(WriteCellValue(*db, edited, column, value), value);
            EXPECT_EQ(WriteCellValue(*db, edited, column, value), value) << "an unchanged row isn't a deleted one";
        }
        EXPECT_LT(std::abs(inserted[kTimeColumn].toDateTime().secsTo(QDateTime::currentDateTime())), 600);
    }
    EXPECT_EQ(WriteCellValue(*db, edited, ColDecimal, u"2.34567"_s), u"2.346"_s);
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
    for (int time = 0; time < 2; ++time)
        DbUpdateImageBlob(*db, {"edited", images.at(1)});
    EXPECT_EQ(DbReadBlob(*db, images[0]).data, "first");
    EXPECT_EQ(DbReadBlob(*db, images[1]).data, "edited");

    DbDeleteRecords(*ConnectDb(settings), {id});
    EXPECT_EQ(FailureKeyOf([&] { DbUpdateImageBlob(*db, {"late", images[1]}); }), "ids_dbgone");
    EXPECT_EQ(FailureKeyOf([&] { DbReadBlob(*db, images[1]); }), "ids_dbgone");
    EXPECT_EQ(FailureKeyOf([&] { WriteCellValue(*db, id, ColInt, 1ll); }), "ids_dbgone");
    EXPECT_EQ(FailureKeyOf([&] { DbReplaceFile(*db, id, ColFile, {"late", {}, u"a.txt"_s}); }), "ids_dbgone");
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 0);
}

TEST_P(OnServer, AFileCellHasOneStoredFile)
{
    const ColumnConfig column = db->Columns()[ColFile];
    const int id = Insert({{ColFile, {.file = {"one", {}, u"it's*Ж.txt"_s}}}});
    EXPECT_EQ(GetDbCellText(column, ValuesOf(id)[ColFile], {}), u"it's_Ж.txt"_s);

    const QVariant replaced = DbReplaceFile(*db, id, ColFile, {"two", {}, QString(250, u'x') + u".pdf"_s});
    EXPECT_EQ(GetDbCellText(column, replaced, {}), QString(215, u'x') + u".pdf"_s);
    EXPECT_EQ(DbReadBlob(*db, FilesOf(id, ColFile).at(0)).data, "two");
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 1);

    EXPECT_EQ(DbReplaceFile(*db, id, ColFile, {}), u""_s);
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
    EXPECT_THROW(DbDeleteRecords(*db, ids), CDBException);
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 9);

    DbDeleteRecords(*db, {ids[0], ids[2]});
    EXPECT_EQ(DbReadRecords(*db, ids).size(), 1);
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 3);
    EXPECT_EQ(DbReadBlob(*db, FilesOf(ids[1], ColFile).at(0)).data, "doc");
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

TEST_P(OnServer, TwoClientsAtOnceLoseNothing)
{
    constexpr int kRounds = 15;
    const int shared = Insert({});
    const auto client = [&](const std::shared_ptr<CDb>& own, int column) {
        for (qlonglong round = 1; round <= kRounds; ++round) {
            DbInsertRecord(*own, std::vector<DbCellValue>(std::size(kColumnKinds)), {{"image"}});
            WriteCellValue(*own, shared, column, round);
            DbReplaceFile(*own, shared, ColFile, {"doc", {}, u"d"_s});
        }
    };
    {
        std::jthread other([&, own = ConnectDb(settings)] { EXPECT_NO_THROW(client(own, ColSmall)); });
        client(db, ColInt);
    }
    EXPECT_EQ(CountRows(*db, "TBMAINZY"), 2 * kRounds + 1);
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 2 * kRounds + 1);
    EXPECT_EQ(ValuesOf(shared).mid(ColSmall, 2), (QVariantList{kRounds, kRounds}));
    EXPECT_EQ(DbReadBlob(*db, FilesOf(shared, ColFile).at(0)).data, "doc");
}

TEST_P(OnServer, AServerThatGoesAwayLeavesNoHalfRecord)
{
    Relay relay(settings.server);
    DbSettings relayed = settings;
    relayed.server = relay.Address();
    const std::shared_ptr<CDb> client = ConnectDb(relayed);
    relay.BreakAfter(300'000); // after the first image
    EXPECT_THROW(DbInsertRecord(*client, std::vector<DbCellValue>(std::size(kColumnKinds)),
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
