#include "database/core/records.h"

#include "base/files.h"
#include "database/core/celltext.h"
#include "database/core/statements.h"
#include "database/odbc/recordset.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {
constexpr int kFileIdLength = 36;
constexpr int kLongestFileName = 255;     // bytes
constexpr size_t kMostImagesOnMySql = 20; // their ids fill its 768 characters

// Takes characters away before the extension until the name fits.
QString ShortenFileName(const QString& name, const std::function<bool(const QString&)>& fits)
{
    constexpr int kLongestExtension = 16;
    const qsizetype dot = name.lastIndexOf(u'.');
    const QString extension = dot >= 0 && name.size() - dot <= kLongestExtension ? name.mid(dot) : QString();
    QString stem = name.chopped(extension.size());
    while (!stem.isEmpty() && (!fits(stem + extension) || stem.back().isHighSurrogate()))
        stem.chop(1);
    return stem + extension;
}

QString ShortenFileName(const QString& name, int characters)
{
    return ShortenFileName(name, [characters](const QString& shorter) { return shorter.size() <= characters; });
}

// Gives the new file's id.
QString DbInsertBlob(CDb& db, const DbBlob& blob)
{
    const QString id = QUuid::createUuid().toString(QUuid::WithoutBraces);
    db.Connection().Execute(
        {u"INSERT INTO TBIMGTX VALUES (?, ?, ?)"_s, {id, ShortenFileName(blob.fileName, kKeyTextLength), blob.data}});
    return id;
}

// Stores the file, if there is one, and gives the text for its cell.
QString DbStoreFileValue(CDb& db, const DbBlob& file)
{
    if (file.data.isEmpty()) return u""_s;
    const QString name = QString(file.fileName).replace(u'*', u'_');
    return DbInsertBlob(db, file) + u'*' + ShortenFileName(name, kKeyTextLength - kFileIdLength - 1);
}

// The files that records have now, which may be others than the list shows. The records stay locked until the
// transaction ends.
QStringList LockStoredFiles(CDb& db, const ColumnList& columns, const Statement& condition)
{
    const QLatin1String select(DialectOf(db.Family()).lockRows);
    CRecordset row(db.Connection(),
                   {select.arg(ColumnSqlNames(columns, db.Family()), condition.text), condition.values});
    QStringList ids;
    while (row.Next())
        for (int field = 0; const ColumnConfig& column : columns)
            ids += StoredFileIds(column, row.Text(field++));
    return ids;
}

// Reading the value back also tells whether the record is still there. The count of changed rows wouldn't: MySQL
// leaves out a row that had this value already.
QVariant UpdateCell(CDb& db, int recordId, const ColumnConfig& column, const QVariant& value)
{
    const QString name = ColumnSqlName(column, db.Family());
    db.Connection().Execute(
        {u"UPDATE TBMAINZY SET %1 = ? WHERE CID = ?"_s.arg(name), {SqlValueOf(column.kind, value), recordId}});
    CRecordset row(db.Connection(), {u"SELECT %1 FROM TBMAINZY WHERE CID = ?"_s.arg(name), {recordId}});
    if (!row.Next()) throw Failure("ids_dbgone");
    return ReadCellValue(row, 0, column.kind);
}
} // namespace

DbBlob ReadFileToBlob(const QString& path)
{
    DbBlob blob{ReadWholeFile(path), {}, QFileInfo(path).fileName()};
    if (blob.data.isEmpty()) throw Failure("ids_dbemptyfile", {path});
    return blob;
}

QString SafeFileName(const QString& storedName)
{
    static const QRegularExpression folders(uR"((?s)^.*[/\\])"_s), controls(uR"([\x00-\x1f])"_s);
    const QString name = ShortenFileName(QString(storedName).remove(folders).remove(controls),
                                         [](const QString& each) { return each.toUtf8().size() <= kLongestFileName; });
    return name.count(u'.') == name.size() ? u"file"_s : name;
}

DbBlob DbReadBlob(CDb& db, const QString& id)
{
    CRecordset row(db.Connection(), {u"SELECT CFNAME, CVAL FROM TBIMGTX WHERE CID = ?"_s, {id}});
    if (!row.Next()) throw Failure("ids_dbgone");
    const QString fileName = row.Text(0).toString();
    return {row.Bytes(1), id, fileName};
}

void DbUpdateImageBlob(CDb& db, const DbBlob& image)
{
    DbTransaction transaction(db.Connection());
    // MySQL doesn't count a row that had these bytes already.
    if (db.Connection().Execute({u"UPDATE TBIMGTX SET CVAL = ? WHERE CID = ?"_s, {image.data, image.id}}) < 1 &&
        DbQueryInt(db.Connection(), {u"SELECT COUNT(*) FROM TBIMGTX WHERE CID = ?"_s, {image.id}}) == 0)
        throw Failure("ids_dbgone");
    transaction.Commit();
}

void CheckImageCount(DbmsFamily family, size_t images)
{
    if (family == FamilyMySql && images > kMostImagesOnMySql)
        throw Failure("ids_dbmanyimages", {QString::number(kMostImagesOnMySql)});
}

QStringList DbInsertRecord(CDb& db, const std::vector<DbCellValue>& values, const std::vector<DbBlob>& images)
{
    CheckImageCount(db.Family(), images.size());
    const ColumnList columns = db.Columns();
    DbTransaction transaction(db.Connection());
    QVariantList row;
    for (size_t i = kFixedColumns; i < columns.size(); ++i) {
        const DbCellValue& cell = values.at(i - kFixedColumns);
        row << (columns[i].kind == KindFile ? DbStoreFileValue(db, cell.file)
                                            : SqlValueOf(columns[i].kind, cell.value));
    }
    QStringList imageIds;
    for (const DbBlob& image : images)
        imageIds << DbInsertBlob(db, image);
    row.prepend(imageIds.join(u';'));
    db.Connection().Execute(BuildRecordInsert(columns, row, db.Family()));
    transaction.Commit();
    return imageIds;
}

void DbDeleteRecords(CDb& db, const std::vector<int>& recordIds)
{
    ColumnList withFiles = db.Columns();
    std::erase_if(withFiles, [](const ColumnConfig& each) { return each.kind != KindFile && !IsImageColumn(each); });
    DbTransaction transaction(db.Connection());
    for (const Statement& condition : IdConditions({recordIds.begin(), recordIds.end()})) {
        const QStringList files = LockStoredFiles(db, withFiles, condition);
        db.Connection().Execute(Statement{u"DELETE FROM TBMAINZY WHERE "_s} += condition);
        DbDeleteBlobs(db, files);
    }
    transaction.Commit();
}

QVariant WriteCellValue(CDb& db, int recordId, int column, const QVariant& value)
{
    DbTransaction transaction(db.Connection());
    const QVariant stored = UpdateCell(db, recordId, db.Columns().at(column), value);
    transaction.Commit();
    return stored;
}

QVariant DbReplaceFile(CDb& db, int recordId, int column, const DbBlob& file)
{
    const ColumnConfig config = db.Columns().at(column);
    DbTransaction transaction(db.Connection());
    DbDeleteBlobs(db, LockStoredFiles(db, {config}, IdConditions({recordId}).front()));
    const QVariant stored = UpdateCell(db, recordId, config, DbStoreFileValue(db, file));
    transaction.Commit();
    return stored;
}

void DbDeleteBlobs(CDb& db, const QStringList& ids)
{
    for (const Statement& condition : IdConditions({ids.begin(), ids.end()}))
        db.Connection().Execute(Statement{u"DELETE FROM TBIMGTX WHERE "_s} += condition);
}
