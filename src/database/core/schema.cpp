/*
 * Makes, changes and drops the tables, keeping TBMAINZY's columns in step with their descriptions
 * in TBCFGPZ and with the copy in CDb::Columns. What must succeed as a whole runs in a
 * SchemaTransaction or DbTransaction; what may succeed in part runs through SeparateSteps, which
 * collects the errors and reports them at the end. Changes to a column's definition finish by
 * loading the columns again, while those to width, order and visibility set the copy first and
 * then write it to the server.
 */
#include "database/core/schema.h"

#include "database/core/celltext.h"
#include "database/core/records.h"
#include "database/core/statements.h"
#include "database/odbc/recordset.h"
#include "platform/glossan/shortlist.h"

using namespace Qt::StringLiterals;

namespace {

// Steps of which one may fail without keeping the others from being tried.
class SeparateSteps {
public:
    explicit SeparateSteps(CDb& db) : m_db(db) {}

    void Try(const std::function<void()>& step)
    {
        try {
            // Once a step has failed and the connection is gone, the rest are skipped, as they
            // would only repeat the same error. If it was closed from the start, the first step
            // still runs, so that there is an error to report.
            if (m_db.IsOpen() || m_failures.isEmpty()) step();
        } catch (const CDBException& failure) {
            m_failures += failure.Arguments();
        }
    }

    // To be called after the last step; without it the collected errors would go unnoticed.
    void ThrowIfAnyFailed() const
    {
        if (!m_failures.isEmpty()) throw Failure("ids_dberror", {ShortList(m_failures).join("\n\n"_L1)});
    }

private:
    CDb& m_db;
    QStringList m_failures;
};

// A transaction that makes tables or columns. Where the server commits those at once, they are dropped again when it
// is left without Commit.
class SchemaTransaction {
public:
    SchemaTransaction(CDatabase& connection, DbmsFamily family)
        : m_connection(connection), m_commitsAtDdl(DialectOf(family).commitsAtDdl), m_transaction(connection)
    {
    }

    ~SchemaTransaction()
    {
        // The open transaction must end first, so that the drops below run outside it. After
        // Commit the list is empty and nothing is dropped.
        m_transaction.reset();
        for (const QString& undo : std::as_const(m_undo))
            m_connection.TryToExecute({undo});
    }

    void Make(const Statement& statement, const QString& undo)
    {
        m_connection.Execute(statement);
        // Noted only after the statement has succeeded, so nothing is dropped that wasn't made
        // here. The newest goes first, so that things are undone in reverse order. Elsewhere the
        // rollback does this.
        if (m_commitsAtDdl) m_undo.prepend(undo);
    }

    void Commit()
    {
        m_transaction->Commit();
        // Not reached if Commit throws: then the destructor still drops what was made.
        m_undo.clear();
    }

private:
    CDatabase& m_connection;
    bool m_commitsAtDdl;
    std::optional<DbTransaction> m_transaction;
    QStringList m_undo;
};

// A server that drops the end of a name would have a column that its row in TBCFGPZ doesn't fit.
void CheckIdLength(const ColumnConfig& column, DbmsFamily family)
{
    const int kept = DialectOf(family).keptNameBytes;
    // Measured in bytes, not characters: if 30 are kept, 16 letters of two bytes each are too
    // long. 0 means that there is nothing to check.
    if (kept > 0 && MakeIndexName(column.id, family).toUtf8().size() > kept) throw Failure("ids_dblongid", {column.id});
}

// make(n) makes n texts for all characters. Where the row has no room for them all, the last ones do without.
void MakeFullTexts(int texts, DbmsFamily family, const std::function<void(int)>& make)
{
    // A dialect whose rowIsFull is 0 never matches, so its first error is final.
    const auto isFull = [error = DialectOf(family).rowIsFull](const CDBException::Diagnostic& each) {
        return error != 0 && each.native == error;
    };
    // With 3 texts it tries 3, 2, 1 and at last 0. Any error other than a full row, or a full row
    // even at 0, goes to the caller.
    for (;; --texts) {
        try {
            return make(texts);
        } catch (const CDBException& failure) {
            if (texts == 0 || std::ranges::none_of(failure.Diagnostics(), isFull)) throw;
        }
    }
}

// For a column that an older version has made, and for what is written about it. It stays as it is when its row has no
// room, or the user no right to change the table.
void HoldAllCharacters(CDb& db, const ColumnConfig& column)
{
    const auto change = [&db](const char* table, const QString& columnId, const Statement& statement) {
        try {
            if (!db.HoldsAllCharacters(table, columnId)) db.Connection().Execute(statement);
        } catch (const CDBException&) {
            // A refusal leaves the column as it was, but a lost connection would make the
            // following steps fail too.
            if (!db.IsOpen()) throw;
        }
    };
    change("TBMAINZY", column.id, BuildChangeType(column, db.Family()));
    change("TBCFGPZ", u"CVLIST"_s,
           {"ALTER TABLE TBCFGPZ CONVERT TO"_L1 + QLatin1String(DialectOf(db.Family()).allCharacters)});
}

void UpdateColumnConfig(CDb& db, const ColumnConfig& column, const Statement& assignments)
{
    Statement update{u"UPDATE TBCFGPZ SET "_s};
    update += assignments;
    // The values of the assignments come before the id, as their question marks do. TBCFGPZ holds
    // the ids in the server's own case, hence the folding.
    db.Connection().Execute(update += {u" WHERE CID = ?"_s, {FoldIdentifierCase(column.id, db.Family())}});
}

Statement CaptionAndValues(const ColumnConfig& column, bool fixed)
{
    // DbModifyColumn also compares the values of two such statements to see whether there is
    // anything to write.
    if (fixed) return {u"CNAME = ?"_s, {column.caption}};
    return {u"CVLIST = ?, CBENUM = ?, CNAME = ?, CDEF = ?"_s,
            {column.valueList, int(column.valueListOnly), column.caption, column.defaultText}};
}

// Throws when another user has changed what this one is about to replace.
void CheckDefinition(CDb& db, const ColumnConfig& known)
{
    // Replaces CDb::Columns with what the server has now, so after a throw the caller finds the
    // other user's version there.
    db.LoadColumns();
    const ColumnList columns = db.Columns();
    const int column = FindColumnById(columns, known.id);
    if (column < 0) throw Failure("ids_dbcolumngone");
    const auto definition = [](const ColumnConfig& each) {
        // Width, order and visibility are left out: they concern only how the list looks and are
        // no reason to refuse a change.
        return std::tie(each.caption, each.defaultText, each.valueList, each.valueListOnly, each.decimals,
                        each.indexed);
    };
    if (definition(columns[column]) != definition(known)) throw Failure("ids_dbcolumnchanged");
}

int CountLongerValues(CDb& db, const ColumnConfig& column)
{
    // Counts the values that the new type would alter. With one decimal place, 1.25 counts and
    // 1.20 doesn't. Null cells don't count, as comparing them gives neither true nor false.
    return DbQueryInt(db.Connection(), {u"SELECT COUNT(*) FROM TBMAINZY WHERE CAST(%1 AS %2) <> %1"_s.arg(
                                           ColumnSqlName(column, db.Family()), ColumnSqlType(column, db.Family()))});
}

QString DropColumnText(const ColumnConfig& column, DbmsFamily family)
{
    return "ALTER TABLE TBMAINZY DROP COLUMN "_L1 + ColumnSqlName(column, family);
}

QStringList FilesOfColumn(CDb& db, const ColumnConfig& column)
{
    if (column.kind != KindFile) return {};
    QStringList ids;
    CRecordset row(db.Connection(), {u"SELECT %1 FROM TBMAINZY"_s.arg(ColumnSqlName(column, db.Family()))});
    while (row.Next())
        ids += StoredFileIds(column, row.Text(0));
    return ids;
}

} // namespace

std::shared_ptr<CDb> OpenNewDb(const DbSettings& settings)
{
    std::exception_ptr refusal; // it may be there already, also for a user who may make none
    if (DialectOf(settings.Family()).createsDatabase) {
        const std::unique_ptr<CDatabase> server = OpenDbConnection(settings, WithDatabase::No);
        try {
            server->Execute({"CREATE DATABASE "_L1 + QuoteIdentifier(settings.database, settings.Family())});
        } catch (const CDBException&) {
            refusal = std::current_exception();
        }
    }
    try {
        return std::make_shared<CDb>(settings, OpenDbConnection(settings, WithDatabase::Yes));
    } catch (const CDBException&) {
        // Without a database to open, the reason why it couldn't be made says more than the
        // failure to open it. If it opens, the refusal is forgotten.
        if (refusal) std::rethrow_exception(refusal);
        throw;
    }
}

void CreateDbTables(CDb& db, const ColumnList& columns)
{
    CDatabase& connection = db.Connection();
    const DbmsFamily family = db.Family();
    // Before anything is made, so that a name that is too long leaves nothing to undo.
    for (const ColumnConfig& column : columns)
        CheckIdLength(column, family);
    SchemaTransaction transaction(connection, family);
    if (const char* sequence = DialectOf(family).createSequence)
        transaction.Make({QLatin1String(sequence)}, u"DROP SEQUENCE SMAINXL"_s);
    MakeFullTexts(int(columns.size()) - kFixedColumns, family, [&](int texts) {
        transaction.Make(BuildCreateMainTable(columns, family, texts), u"DROP TABLE TBMAINZY"_s);
    });
    // The indexes need no undo of their own, since they go with their table.
    for (const ColumnConfig& column : std::span(columns).subspan(kTimeColumn))
        if (column.indexed && column.kind != KindFile) connection.Execute(BuildCreateIndex(column, family));
    transaction.Make(BuildCreateConfigTable(family), u"DROP TABLE TBCFGPZ"_s);
    transaction.Make(BuildCreateFileTable(family), u"DROP TABLE TBIMGTX"_s);
    // The version has a row among the columns' rows; its place of -1 keeps it apart from theirs,
    // which start at 0.
    connection.Execute(
        {u"INSERT INTO TBCFGPZ (CID, CORD, CDEF, CVLIST) VALUES ('@VER', -1, '', ?)"_s, {QString(kSchemaVersion)}});
    for (int position = 0; const ColumnConfig& column : columns)
        connection.Execute(BuildColumnConfigInsert(column, position++, family));
    transaction.Commit();
}

void DropDb(CDb& db)
{
    QStringList things{u"TABLE TBIMGTX"_s, u"TABLE TBMAINZY"_s, u"TABLE TBCFGPZ"_s};
    if (DialectOf(db.Family()).createSequence) things << u"SEQUENCE SMAINXL"_s;
    SeparateSteps steps(db);
    for (const QString& thing : things)
        steps.Try([&] { db.Connection().Execute({"DROP "_L1 + thing}); });
    steps.ThrowIfAnyFailed();
}

void DbSaveColumnVisible(CDb& db, const std::map<int, bool>& changes)
{
    ColumnList columns = db.Columns();
    SeparateSteps steps(db);
    // A wrong index throws here, before CDb::Columns or the server has changed.
    for (const auto& [column, visible] : changes)
        columns.at(column).visible = visible;
    db.SetColumns(columns);
    for (const auto& change : changes)
        steps.Try([&] { UpdateColumnConfig(db, columns[change.first], {u"CVISIBLE = ?"_s, {int(change.second)}}); });
    steps.ThrowIfAnyFailed();
}

void DbSaveColumnWidth(CDb& db, int column, int width)
{
    ColumnList columns = db.Columns();
    columns.at(column).width = width;
    db.SetColumns(columns);
    UpdateColumnConfig(db, columns[column], {u"CWIDTH = ?"_s, {width}});
}

void DbSaveColumnOrder(CDb& db, const std::vector<int>& visibleColumns)
{
    ColumnList columns = db.Columns();
    if (visibleColumns == VisibleColumns(columns)) return;
    // The hidden ones stay where they are.
    auto next = visibleColumns.begin();
    // The places of the visible columns are dealt out anew. With 0 and 2 visible, 1 hidden and {2,
    // 0} wanted, column 2 gets place 0, column 1 keeps place 1 and column 0 gets place 2.
    // visibleColumns must hold each visible column exactly once, or next runs past its end.
    for (int order = 0; const int column : ColumnsInOrder(columns))
        columns.at(columns[column].visible ? *next++ : column).order = order++;
    db.SetColumns(columns);
    try {
        // One transaction, so that no half-changed order with two columns in the same place is
        // kept.
        DbTransaction transaction(db.Connection());
        for (const ColumnConfig& column : columns)
            UpdateColumnConfig(db, column, {u"CORD = ?"_s, {column.order}});
        transaction.Commit();
    } catch (const CDBException&) {
        if (!db.IsOpen()) throw; // else the order is just not kept for the next time
    }
}

void DbModifyColumn(CDb& db, const ColumnConfig& changed, const QVariant& known)
{
    const ColumnList columns = db.Columns();
    const int column = FindColumnById(columns, changed.id);
    if (column < 0) throw Failure("ids_dbcolumngone");
    // Refers to the local copy of the list, so it stays valid when CheckDefinition loads
    // CDb::Columns anew.
    const ColumnConfig& old = columns[column];
    CheckDefinition(db, old);
    const bool fixed = column < kFixedColumns;
    const bool hasOtherType = !fixed && old.kind == KindDecimal && changed.decimals != old.decimals;
    // More decimal places lose nothing, so only a reduction is counted.
    const int rounded = hasOtherType && changed.decimals < old.decimals ? CountLongerValues(db, changed) : 0;
    // A null known counts as 0, so the first value to be rounded stops the change. If 4 are found,
    // the DbLoss carries 4; called again with that, it goes on unless there are 5 by then.
    if (rounded > known.toInt()) throw DbLoss("ids_dbrounds", {old.caption, QString::number(rounded)}, rounded);
    const Statement texts = CaptionAndValues(changed, fixed);
    // Before the texts are written, since the new caption or default may need the wider character
    // set.
    HoldAllCharacters(db, old);
    SeparateSteps steps(db);
    if (texts.values != CaptionAndValues(old, fixed).values) steps.Try([&] { UpdateColumnConfig(db, old, texts); });
    if (hasOtherType) steps.Try([&] { db.Connection().Execute(BuildChangeType(changed, db.Family())); });
    if (!fixed && changed.indexed != old.indexed)
        steps.Try(
            [&] { db.Connection().Execute((changed.indexed ? BuildCreateIndex : BuildDropIndex)(old, db.Family())); });
    // Tried even when a step above has failed, so that CDb::Columns shows the part that succeeded.
    steps.Try([&] { db.LoadColumns(); });
    steps.ThrowIfAnyFailed();
}

void DbAddColumn(CDb& db, const ColumnConfig& column)
{
    const DbmsFamily family = db.Family();
    CheckIdLength(column, family);
    {
        const int lastPlace = std::ranges::max(db.Columns(), {}, &ColumnConfig::order).order;
        SchemaTransaction transaction(db.Connection(), family);
        // First with room for all characters, then, if the row is full, with the common ones only.
        MakeFullTexts(1, family, [&](int texts) {
            transaction.Make(BuildAddColumn(column, family, texts > 0 ? Characters::All : Characters::Common),
                             DropColumnText(column, family));
        });
        db.Connection().Execute(BuildColumnConfigInsert(column, lastPlace + 1, family));
        transaction.Commit();
    }
    SeparateSteps steps(db);
    // After the commit, so that an index that can't be made doesn't cost the user the new column.
    if (column.indexed && column.kind != KindFile)
        steps.Try([&] { db.Connection().Execute(BuildCreateIndex(column, family)); });
    steps.Try([&] { db.LoadColumns(); });
    steps.ThrowIfAnyFailed();
}

// The column goes first: should that fail on a server that commits at once, it still has its row and its files.
void DbDeleteColumn(CDb& db, int column)
{
    const ColumnConfig config = db.Columns().at(column);
    {
        DbTransaction transaction(db.Connection());
        // Must be read before the column is dropped, as the ids of its files stand only in its
        // cells.
        const QStringList files = FilesOfColumn(db, config);
        // SQL Server, for one, drops no column that an index still uses.
        if (config.indexed) db.Connection().Execute(BuildDropIndex(config, db.Family()));
        db.Connection().Execute({DropColumnText(config, db.Family())});
        db.Connection().Execute({u"DELETE FROM TBCFGPZ WHERE CID = ?"_s, {FoldIdentifierCase(config.id, db.Family())}});
        DbDeleteBlobs(db, files);
        transaction.Commit();
    }
    db.LoadColumns();
}
