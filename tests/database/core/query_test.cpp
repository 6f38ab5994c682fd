#include "database/core/timerange.h"
#include "onservers.h"

#include <QLocale>
#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {
std::string FoundIds(CDb& db, const DbQuery& query)
{
    std::string found;
    try {
        for (const int id : DbFindRecords(db, query).ids)
            found += std::to_string(id);
    } catch (const Failure& failure) {
        return failure.Key() + failure.Arguments().join(u' ').toStdString();
    }
    return found;
}
} // namespace

TEST_P(OnServer, FindsByEveryKindOfColumn)
{
    const struct {
        const char16_t* text;
        qlonglong number;
        QDateTime time;
    } records[] = {{u"50%", 3, {{2024, 2, 29}, {23, 59, 59}}},
                   {u"50 a/b", 5, {{2024, 3, 5}, {14, 30, 15}}},
                   {u"O'Brien\\[Ж]", 9, {{2024, 3, 5}, {15, 0, 0}}},
                   {u"a_b", 12, {{2025, 1, 1}, {0, 0, 0}}}};
    for (const auto& [text, number, time] : records)
        Insert({{ColText, {QString::fromUtf16(text)}},
                {ColSmall, {number}},
                {ColInt, {number}},
                {ColBig, {number + (1ll << 53)}},
                {ColFloat, {number / 10.0}},
                {ColDecimal, {u"%1.25"_s.arg(number)}},
                {ColTime, {time}},
                {ColDate, {time.date()}}});

    const struct {
        int column;
        const char16_t* text;
        const char* found;
        bool sqlSearch = false;
        int dateFormat = 0;
    } rows[] = {
        {ColText, u"", "1234"},
        {ColText, u"50%", "1"},
        {ColText, u"5*", "12"},
        {ColText, u"*a_b", "4"},
        {ColText, u"*a/b", "2"},
        {ColText, u"O'Brien\\[Ж]", "3"},
        {ColText, u"' OR ''='", ""},
        {ColText, u"%a_b", "24", true},
        {ColText, u"\\' OR 1=1 -- ", "", true},
        {kIdColumn, u"2;3", "23"},
        {ColInt, u"12", "4"},
        {ColInt, u"12x", "ids_inputv"},
        {ColInt, u"9;3", "123"},
        {ColInt, u"5,5", "2"},
        {ColInt, u"5;x", "ids_integerinvalid"},
        {ColInt, u"3;;9", "ids_inputv"},
        {ColInt, u"> 5", "34"},
        {ColInt, u">=5; <12", "23"},
        {ColInt, u"<> 5", "134"},
        {ColInt, u"> 5 OR 1=1", "ids_inputv"},
        {ColInt, u">5;9", "ids_inputv"},
        {ColSmall, u"70000", "ids_intminmax-32768 32767"},
        {ColSmall, u"<=5", "12"},
        {ColBig, u"9007199254740997", "2"},
        {ColFloat, u"0.3", "1"},
        {ColFloat, u"1e0;0.4", "23"},
        {ColFloat, u"nan", "ids_inputv"},
        {ColDecimal, u"5.25", "2"},
        {ColDecimal, u">5.2499", "234"},
        {ColTime, u"2024", "123"},
        {ColTime, u"2024-2", "1"},
        {ColTime, u"24-03-05 14", "2"},
        {ColTime, u">65-03-05", "1234"}, // 1965
        {ColTime, u"2024.3.5 14:30", "2"},
        {ColTime, u"2024-03-05 14:30:15", "2"},
        {ColTime, u"2024-03-05 14:30:14", ""},
        {ColTime, u"2024-03-05 15;2025", "34"},
        {ColTime, u"> 2024-02", "234"},
        {ColTime, u"<=2024-03-05 14", "12"},
        {ColTime, u"<>2024-03", "14"},
        {ColTime, u"2024-03 10:00", "ids_inputv"},
        {ColTime, u"2024-03-05-01", "ids_inputv"},
        {ColTime, u"2024-13", "ids_inputv"},
        {ColTime, u"2024-03-05 25", "ids_inputv"},
        {ColDate, u"2024/3/5", "23"},
        {ColDate, u"03/05/2024", "23", false, 4},
        {ColDate, u"2024-02;2024-03-04", "1"},
        {ColDate, u"<2025", "123"},
    };
    for (const auto& row : rows) {
        DbQuery query = AllTimes();
        query.findColumnId = db->Columns()[row.column].id;
        query.findText = QString::fromUtf16(row.text);
        query.sqlSearch = row.sqlSearch;
        query.formats.dbDateFormat = row.dateFormat;
        EXPECT_EQ(FoundIds(*db, query), row.found) << (query.findColumnId + u' ' + query.findText).toStdString();
    }

    DbQuery german = AllTimes();
    german.findColumnId = u"Weight"_s;
    german.findText = u"0,4;1"_s;
    const auto restore = qScopeGuard([old = QLocale()] { QLocale::setDefault(old); });
    QLocale::setDefault(QLocale(QLocale::German));
    EXPECT_EQ(FoundIds(*db, german), "23");
}

TEST_P(OnServer, TheTimeRangeIsByTheUsersClockAndHasItsLastSecondWhole)
{
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "PST8PDT,M3.2.0,M11.1.0");
    const auto restoreZone = qScopeGuard([&zone] { zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone); });
    Execute(GetParam() == FamilyMySql ? u"SET time_zone = '+09:00'"_s : u"SET TIME ZONE 'Asia/Tokyo'"_s);
    const QDateTime now = QDateTime::currentDateTime();
    const QDateTime inserted = ValuesOf(Insert({}))[kTimeColumn].toDateTime();
    EXPECT_LT(std::abs(inserted.secsTo(ClockReading(now.date(), now.time()))), 600);

    for (const char* const time : {"03-05 16:59:59", "03-05 17:00:00", "07-06 15:59:59.4", "07-06 16:00:00"})
        Execute(u"UPDATE TBMAINZY SET CTIME = '2024-%1' WHERE CID = %2"_s.arg(QLatin1String(time)).arg(Insert({})));
    EXPECT_EQ(ValuesOf(2)[kTimeColumn], ClockReading({2024, 3, 4}, {23, 59, 59}));
    EXPECT_EQ(ValuesOf(5)[kTimeColumn], ClockReading({2024, 7, 6}));
    const DbResult result = DbFindRecords(*db, {{{2024, 3, 5}, {0, 0}}, {{2024, 7, 5}, {23, 59, 59}}});
    EXPECT_EQ(result.ids, (std::vector{3, 4}));
    EXPECT_EQ(result.totalCount, 5);
    DbQuery typed = AllTimes();
    typed.findColumnId = db->Columns()[kTimeColumn].id;
    for (const auto& [text, found] :
         {std::pair{u"2024-03-05"_s, "3"}, {u"<>2024-03-05"_s, "1245"}, {u">=2024-7-6"_s, "15"}}) {
        typed.findText = text;
        EXPECT_EQ(FoundIds(*db, typed), found) << text.toStdString();
    }
}

TEST_P(OnServer, RecordsKeepTheirPlaces)
{
    for (const qlonglong number : {7, 7, 1, 7, 9})
        Insert({{ColInt, {number}}});
    WriteCellValue(*db, 1, ColText, u"moves the row on PostgreSQL"_s, ValuesOf(1)[ColText]);
    DbQuery query = AllTimes();
    EXPECT_EQ(FoundIds(*db, query), "12345");
    query.orderColumnId = u"Order"_s; // a word of SQL, in mixed case
    EXPECT_EQ(FoundIds(*db, query), "31245");
    query.descending = true;

    const DbResult result = DbFindRecords(*db, query);
    EXPECT_EQ(result.PageCount(2), 3);
    EXPECT_EQ(result.PageCount(5), 1);
    EXPECT_EQ(result.PageIds(2, 2), std::vector{3});
    EXPECT_TRUE(result.PageIds(3, 2).empty());
    DbDeleteRecords(*db, DbReadRecords(*db, {1}));
    const std::vector<DbRecord> page = DbReadRecords(*db, result.PageIds(0, 3));
    ASSERT_EQ(page.size(), 2);
    EXPECT_EQ(page[0].id, 5);
    EXPECT_EQ(page[1].id, 2);
}

TEST_P(OnServer, TheListNeedsNoStoredFile)
{
    Insert({}, {{"a"}, {"b"}, {"c"}});
    Execute(u"ALTER TABLE TBIMGTX DROP COLUMN CVAL"_s);
    const DbRecord record = DbReadRecords(*db, DbFindRecords(*db, AllTimes()).ids).at(0);
    EXPECT_EQ(GetDbCellText(db->Columns()[kImageColumn], record.values[kImageColumn], {}), u"3"_s);
}
