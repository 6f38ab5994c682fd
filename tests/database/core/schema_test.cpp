#include "onservers.h"

using namespace Qt::StringLiterals;

TEST_P(OnServer, ColumnsLoadAsTheyWereCreated)
{
    DropDb(*db); // the database itself stays, and is taken again
    ColumnList columns = ColumnsOfEveryKind();
    columns[ColText] = {KindText, u"Ёж7"_s, u"Bob's \\ 細胞"_s, u"a'\\"_s, true, true, true, 5000,
                        0,        0,        u"a'\\;b$$c"_s};
    columns[ColInt].indexed = true;
    columns[ColDate].visible = false;
    columns[kTimeColumn].caption = u"When"_s;
    CreateDb(settings, columns);

    const ColumnList loaded = ConnectDb(settings)->Columns();
    ASSERT_EQ(loaded.size(), columns.size());
    for (int i = 0; ColumnConfig & expected : columns) {
        expected.order = i;
        if (expected.width == 0) expected.width = 76923;
        EXPECT_EQ(loaded[i++], expected) << expected.id.toStdString();
    }
}

TEST_P(OnServer, AColumnOfNumbersOffersNoWordsOfAnOlderVersion)
{
    Execute(u"UPDATE TBCFGPZ SET CBENUM = 1, CVLIST = 'low;3' WHERE UPPER(CID) = 'ORDER'"_s);
    Execute(u"UPDATE TBCFGPZ SET CBENUM = 1, CVLIST = 'low' WHERE UPPER(CID) = 'WEIGHT'"_s);
    const ColumnList columns = ConnectDb(settings)->Columns();
    EXPECT_EQ(columns[ColInt].valueList, u"3"_s);
    EXPECT_TRUE(columns[ColInt].valueListOnly);
    EXPECT_EQ(columns[ColFloat].valueList, u""_s);
    EXPECT_FALSE(columns[ColFloat].valueListOnly) << "or every number would be refused";
}

TEST_P(OnServer, CreatingThatFailsLeavesWhatWasThere)
{
    Insert({}, {{"image"}});
    EXPECT_THROW(CreateDb(settings, ColumnsOfEveryKind()), CDBException);
    EXPECT_EQ(CountRows(*db, "TBMAINZY"), 1);

    DropDb(*db);
    ColumnList columns = ColumnsOfEveryKind();
    columns.back().caption = QString(300, u'x'); // fails in the very last statement
    EXPECT_THROW(CreateDb(settings, columns), CDBException);
    EXPECT_NO_THROW(CreateDb(settings, ColumnsOfEveryKind()));
}

TEST_P(OnServer, RefusesWhatIsNoImageDatabase)
{
    const auto connect = [this] { return FailureKeyOf([this] { ConnectDb(settings); }); };
    Execute(u"DROP TABLE TBMAINZY"_s);
    EXPECT_EQ(connect(), "ids_dberror");
    Execute(u"UPDATE TBCFGPZ SET CVLIST = UPPER(CVLIST)"_s);
    EXPECT_EQ(connect(), "ids_dbver");

    EXPECT_EQ(FailureKeyOf([this] { DropDb(*db); }), "ids_dberror");
    EXPECT_THROW(CountRows(*db, "TBCFGPZ"), CDBException) << "dropping goes on after a table that is missing";
    EXPECT_EQ(connect(), "ids_dbver");
}

TEST_P(OnServer, ChangesOfColumnsLast)
{
    const int id = Insert({{ColDecimal, {u"1.256"_s}}});
    ColumnConfig price = db->Columns()[ColDecimal], fixed = db->Columns()[kIdColumn];
    price.caption = fixed.caption = u"€'\\"_s;
    price.decimals = 1;
    price.indexed = price.valueListOnly = true;
    price.valueList = u"1;2"_s;
    price.defaultText = u"2"_s;
    DbModifyColumn(*db, price, 1);
    DbModifyColumn(*db, fixed);
    EXPECT_EQ(db->Columns()[ColDecimal], price);
    EXPECT_EQ(db->Columns()[kIdColumn], fixed);
    EXPECT_EQ(ValuesOf(id)[ColDecimal], u"1.3"_s);
    price.indexed = false;
    DbModifyColumn(*db, price);
    EXPECT_FALSE(db->IndexExists(price.id));

    DbSaveColumnVisible(*db, {{kImageColumn, false}});
    DbSaveColumnWidth(*db, kTimeColumn, 123456);
    std::vector<int> order = VisibleColumns(db->Columns());
    std::ranges::reverse(order);
    DbSaveColumnOrder(*db, order);
    const ColumnList loaded = ConnectDb(settings)->Columns();
    EXPECT_EQ(loaded, db->Columns());
    EXPECT_EQ(VisibleColumns(loaded), order);
    EXPECT_EQ(loaded[kTimeColumn].width, 123456);
}

TEST_P(OnServer, ValuesAreRoundedOnlyAsFarAsTheUserKnows)
{
    for (const char* const value : {"1.256", "1.200", "-3.141", "2.000"})
        Insert({{ColDecimal, {QLatin1String(value)}}});
    Insert({});
    ColumnConfig price = db->Columns()[ColDecimal];
    const auto modify = [&](int decimals, const QVariant& known) -> QVariant {
        price.decimals = decimals;
        try {
            DbModifyColumn(*db, price, known);
            return {};
        } catch (const DbLoss& loss) {
            return loss.Found();
        }
    };
    EXPECT_EQ(modify(4, {}), QVariant());
    EXPECT_EQ(modify(1, {}), 2);
    EXPECT_EQ(modify(1, 1), 2);
    EXPECT_EQ(ValuesOf(1)[ColDecimal], u"1.2560"_s);
    EXPECT_EQ(modify(1, 2), QVariant());
    EXPECT_EQ(ValuesOf(1)[ColDecimal], u"1.3"_s);
    Insert({{ColDecimal, {QString(25, u'9')}}});
    EXPECT_EQ(FailureKeyOf([&] { modify(20, {}); }), "ids_dberror"); // there is no room for them, but nothing to round
}

TEST_P(OnServer, AskingAboutRoundingKeepsToTheColumn)
{
    Insert({{ColDecimal, {u"1.256"_s}}});
    DbDeleteColumn(*ConnectDb(settings), ColText); // by another user, so that every column after it moves
    ColumnConfig price = db->Columns()[ColDecimal];
    price.caption = u"Price"_s;
    price.decimals = 0;
    EXPECT_THROW(DbModifyColumn(*db, price), DbLoss);
    DbModifyColumn(*db, price, 1);
    const ColumnList loaded = ConnectDb(settings)->Columns();
    EXPECT_EQ(loaded[ColDecimal - 1].decimals, 0);
    for (const ColumnConfig& column : loaded)
        EXPECT_EQ(column.caption == price.caption, column.id == price.id) << column.id.toStdString();
}

TEST_P(OnServer, AColumnThatAnotherUserHasChangedIsNotReplacedUnseen)
{
    const std::shared_ptr<CDb> other = ConnectDb(settings);
    ColumnConfig note = db->Columns()[ColText];
    note.valueList = u"red;green"_s;
    DbModifyColumn(*other, note);
    note.valueList = u"blue"_s;
    EXPECT_EQ(FailureKeyOf([&] { DbModifyColumn(*db, note); }), "ids_dbcolumnchanged");
    EXPECT_EQ(db->Columns()[ColText].valueList, u"red;green"_s);
    DbModifyColumn(*db, note); // now he has seen it
    EXPECT_EQ(ConnectDb(settings)->Columns()[ColText].valueList, u"blue"_s);
}

TEST_P(OnServer, ColumnsAreAddedAndDeletedWhileOthersWork)
{
    const std::shared_ptr<CDb> other = ConnectDb(settings);
    EXPECT_THROW(DbAddColumn(*other, {KindInt32, u"Extra"_s, QString(300, u'x')}), CDBException);
    DbAddColumn(*other, {.kind = KindDecimal, .id = u"Extra"_s, .indexed = true, .decimals = 20});
    EXPECT_TRUE(other->Columns().back().indexed);
    EXPECT_EQ(other->Columns().back().decimals, 20);
    EXPECT_THROW(DbAddColumn(*db, {KindText, u"Extra"_s}), CDBException);

    Insert({{ColFile, {.file = {"doc", {}, u"d"_s}}}}, {{"image"}}); // knows nothing of that column
    DbDeleteColumn(*other, ColBool + 1);
    DbDeleteColumn(*other, ColFile);
    EXPECT_EQ(other->Columns().size(), db->Columns().size() - 1);
    EXPECT_EQ(CountRows(*db, "TBCFGPZ"), std::ssize(other->Columns()) + 1);
    EXPECT_EQ(CountRows(*db, "TBIMGTX"), 1);

    DbDeleteColumn(*other, ColText);
    DbAddColumn(*other, {KindText, u"Last"_s});
    EXPECT_EQ(VisibleColumns(other->Columns()).back(), std::ssize(other->Columns()) - 1);
}

TEST_P(OnServer, AColumnNamedByAnotherProgramStaysAName)
{
    const QString hostile = u"a\"`?' FROM x; --"_s;
    Execute(u"ALTER TABLE TBMAINZY ADD %1 INT"_s.arg(QuoteIdentifier(hostile, GetParam())));
    db->LoadColumns();
    ASSERT_EQ(db->Columns().back().id, hostile);
    EXPECT_EQ(db->Columns().back().kind, KindInt32);
    Insert({{ColBool + 1, {4ll}}});
    DbQuery query = AllTimes();
    query.findColumnId = query.orderColumnId = hostile;
    query.findText = u"4"_s;
    EXPECT_EQ(DbFindRecords(*db, query).FoundCount(), 1);
}

TEST_P(OnServer, TextsHoldEveryCharacter)
{
    const QString surname = u"𠮷田"_s, other = u"𡈽田"_s;
    ColumnConfig note = db->Columns()[ColText];
    note.caption = note.defaultText = note.valueList = surname;
    DbModifyColumn(*db, note);
    EXPECT_EQ(ConnectDb(settings)->Columns()[ColText], note);
    for (const QString& name : {surname, other})
        EXPECT_EQ(ValuesOf(Insert({{ColText, {name}}}))[ColText], name);
    DbQuery query = AllTimes();
    query.findColumnId = note.id;
    query.findText = u"*𠮷*"_s;
    EXPECT_EQ(DbFindRecords(*db, query).ids, std::vector{1});
}

TEST_P(OnServer, NoIdIsCutShort)
{
    const ColumnConfig longest{.kind = KindInt32, .id = u"Ж"_s.repeated(29), .indexed = true};
    DbAddColumn(*db, longest);
    EXPECT_EQ(db->Columns().back().id, longest.id);
    EXPECT_TRUE(db->Columns().back().indexed);

    ColumnList columns = ColumnsOfEveryKind();
    columns.push_back({KindInt32, longest.id + u"ЖЖЖ"_s});
    const std::string refusal = GetParam() == FamilyMySql ? "nothing failed" : "ids_dblongid";
    EXPECT_EQ(FailureKeyOf([&] { DbAddColumn(*db, columns.back()); }), refusal);
    DropDb(*db);
    EXPECT_EQ(FailureKeyOf([&] { CreateDb(settings, columns); }), refusal);
}

// Its texts take more room for all characters than for the common ones, which older tables have.
class MariaDbTexts : public testing::Test {
protected:
    bool Holds(int column, const QString& text)
    {
        std::vector<DbCellValue> values(db->Columns().size() - kFixedColumns);
        values[column - kFixedColumns].value = text;
        return FailureKeyOf([&] { DbInsertRecord(*db, db->Columns(), values, {}); }) == "nothing failed";
    }

    const DbSettings settings = TestDb(FamilyMySql).Settings();
    std::shared_ptr<CDb> db;
};

TEST_F(MariaDbTexts, HoldAllCharactersAsFarAsTheRowHasRoom)
{
    constexpr int kTexts = 27;
    ColumnList columns;
    AddFixedColumns(columns);
    for (int i = 0; i < kTexts; ++i)
        columns.push_back({KindText, u"T%1"_s.arg(i)});
    db = CreateDb(settings, columns);
    EXPECT_TRUE(Holds(kFixedColumns, u"𠮷"_s));
    EXPECT_FALSE(Holds(kFixedColumns + kTexts - 1, u"𠮷"_s));
    DbDeleteColumn(*db, kFixedColumns);
    DbAddColumn(*db, {KindText, u"Last"_s});
    EXPECT_TRUE(Holds(kFixedColumns + kTexts - 1, u"田"_s));
}

TEST_F(MariaDbTexts, OfAnOlderTableAreMadeReadyWhenTheirColumnIsModified)
{
    db = CreateDb(settings, ColumnsOfEveryKind());
    for (const char* const text : {"TBMAINZY MODIFY Note NVARCHAR(768)", "TBMAINZY MODIFY Doc NVARCHAR(256)",
                                   "TBIMGTX MODIFY CFNAME NVARCHAR(256)", "TBCFGPZ MODIFY CVLIST NVARCHAR(768)"})
        db->Connection().Execute({"ALTER TABLE "_L1 + QLatin1String(text)});
    EXPECT_FALSE(Holds(ColText, u"𠮷"_s));
    std::vector<DbCellValue> file(std::size(kColumnKinds));
    file[ColFile - kFixedColumns].file = {"doc", {}, u"𠮷.txt"_s};
    const auto storedName = [&](int id) {
        return GetDbCellText(db->Columns()[ColFile], DbReadRecords(*db, {id}).at(0).values[ColFile], {});
    };
    DbInsertRecord(*db, db->Columns(), file, {{"image", {}, u"𠮷.png"_s}});

    for (const int column : {ColText, ColFile}) {
        ColumnConfig changed = db->Columns()[column];
        if (column == ColText) changed.valueList = u"𠮷"_s;
        DbModifyColumn(*db, changed);
    }
    EXPECT_EQ(db->Columns()[ColText].valueList, u"𠮷"_s);
    EXPECT_TRUE(Holds(ColText, u"𠮷"_s));
    DbInsertRecord(*db, db->Columns(), file, {});
    const std::vector<int> ids =
        CRecordset(db->Connection(), {u"SELECT CID FROM TBMAINZY ORDER BY CID"_s}).AllIntegers();
    EXPECT_EQ(storedName(ids.front()) + storedName(ids.back()), u"_.txt𠮷.txt"_s);
}

TEST_P(OnServer, AnyPasswordLogsIn)
{
    DbSettings login = settings;
    login.user = settings.database.toLower();
    const bool mysql = GetParam() == FamilyMySql;
    const QString user = mysql ? login.user + u"@'127.0.0.1'"_s : login.user;
    Execute(u"CREATE USER %1"_s.arg(user));
    Execute(mysql ? u"GRANT ALL ON %1.* TO %2"_s.arg(settings.database, user) : u"ALTER USER %1 SUPERUSER"_s.arg(user));
    const QString blanks = mysql ? u"a b"_s : u" a b "_s; // MariaDB's driver trims even what stands in braces
    for (const QString& password : {u"a;PORT=1"_s, u"a+b%41"_s, u"{a}};}"_s, blanks, u"пароль"_s, QString(80, u'p')}) {
        Execute(u"ALTER USER %1 %2 '%3'"_s.arg(user, mysql ? u"IDENTIFIED BY"_s : u"PASSWORD"_s, password));
        login.password = password;
        EXPECT_NO_THROW(ConnectDb(login)) << password.toStdString();
    }
    login.password = u"wrong"_s;
    EXPECT_THROW(ConnectDb(login), CDBException);
}

// MariaDB can be set up to store what fits of a value, and to call that a success.
TEST(MariaDbWithoutStrictMode, RefusesWhatDoesNotFit)
{
    const DbSettings settings = TestDb(FamilyMySql).Settings();
    const std::shared_ptr<CDb> db = CreateDb(settings, ColumnsOfEveryKind());
    const QVariant usual = [&] {
        CRecordset row(db->Connection(), {u"SELECT @@GLOBAL.sql_mode"_s});
        return row.Next() ? row.Text(0) : QVariant();
    }();
    db->Connection().Execute({u"SET GLOBAL sql_mode = ''"_s});
    const std::shared_ptr<CDb> client = ConnectDb(settings);
    db->Connection().Execute({u"SET GLOBAL sql_mode = ?"_s, {usual}});

    std::vector<DbCellValue> values(std::size(kColumnKinds));
    values[ColText - kFixedColumns].value = QString(769, u'x');
    EXPECT_THROW(DbInsertRecord(*client, client->Columns(), values, {}), CDBException);
    EXPECT_EQ(CountRows(*db, "TBMAINZY"), 0);
}
