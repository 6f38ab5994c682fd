/*
 * Writes, reads and deletes the records in TBMAINZY and the files in TBIMGTX that their cells name
 * by id. Replacing or deleting something first locks and reads it within a transaction and
 * compares it with what the caller knew; an unexpected difference throws a DbLoss that carries
 * what was found. New files go in before the cell or record that names them, and the ids of files
 * to delete come from the locked rows, not from the caller's copy. Saving an image again also
 * changes a second row of TBIMGTX, its save mark, by which DbDeleteRecords notices it.
 */
#include "database/core/records.h"

#include "base/files.h"
#include "base/md5.h"
#include "database/core/celltext.h"
#include "database/core/statements.h"
#include "database/odbc/recordset.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <QUuid>

using namespace Qt::StringLiterals;

namespace {
constexpr int kFileIdLength = 36;
constexpr int kLongestFileName = 255; // bytes
constexpr int kLongestInQuestion = 300;
// 20 ids of 36 characters with 19 semicolons between them make 739 characters; 21 would make 776.
constexpr size_t kMostImagesOnMySql = 20; // their ids fill its 768 characters

// Takes characters away before the extension until the name fits.
QString ShortenFileName(const QString& name, const std::function<bool(const QString&)>& fits)
{
    // The dot counts too. A longer ending is treated as part of the stem, so that it can be cut.
    constexpr int kLongestExtension = 16;
    const qsizetype dot = name.lastIndexOf(u'.');
    const QString extension = dot >= 0 && name.size() - dot <= kLongestExtension ? name.mid(dot) : QString();
    QString stem = name.chopped(extension.size());
    // "report.pdf" cut to 8 characters becomes "repo.pdf". A high surrogate left at the end has
    // lost its other half, so it goes as well. Once the stem is empty the loop ends, even if the
    // extension alone doesn't fit.
    while (!stem.isEmpty() && (!fits(stem + extension) || stem.back().isHighSurrogate()))
        stem.chop(1);
    return stem + extension;
}

QString ShortenFileName(const QString& name, int characters)
{
    return ShortenFileName(name, [characters](const QString& shorter) { return shorter.size() <= characters; });
}

// A file isn't refused for its name, where a column doesn't hold all characters.
QString StorableFileName(CDb& db, QString name, const char* table, const QString& columnId)
{
    // Characters above U+FFFF, which take two UTF-16 units but become one "_". The database is
    // asked about its column only for a name that has one.
    static const QRegularExpression rare(u"[\\x{10000}-\\x{10FFFF}]"_s);
    return name.contains(rare) && !db.HoldsAllCharacters(table, columnId) ? name.replace(rare, u"_"_s) : name;
}

// Gives the new file's id.
QString DbInsertBlob(CDb& db, const DbBlob& blob)
{
    const QString id = QUuid::createUuid().toString(QUuid::WithoutBraces);
    const QString name = ShortenFileName(StorableFileName(db, blob.fileName, "TBIMGTX", u"CFNAME"_s), kKeyTextLength);
    // The statement names no columns, so the values must keep the table's order: id, name, bytes.
    db.Connection().Execute({u"INSERT INTO TBIMGTX VALUES (?, ?, ?)"_s, {id, name, blob.data}});
    return id;
}

// Stores the file, if there is one, and gives the text for its cell.
QString DbStoreFileValue(CDb& db, const ColumnConfig& column, const DbBlob& file)
{
    if (file.data.isEmpty()) return u""_s;
    // In the cell a "*" parts the id from the name, so the name itself must not have one.
    // DbInsertBlob still gets the name with its stars.
    const QString name = StorableFileName(db, file.fileName, "TBMAINZY", column.id).replace(u'*', u'_');
    // The id and the "*" take 37 characters of the cell; the name is cut to what is left of
    // kKeyTextLength.
    return DbInsertBlob(db, file) + u'*' + ShortenFileName(name, kKeyTextLength - kFileIdLength - 1);
}

// As texts, which have all digits: not a number (NaN) isn't even equal to itself.
bool IsSameValue(const QVariant& a, const QVariant& b)
{
    // A null value and an empty text both give an empty string, so only isValid tells them apart.
    return a.isValid() == b.isValid() && a.toString() == b.toString();
}

// The server fills it up with zeros.
QVariant WithoutEndingZeros(const QVariant& decimal)
{
    static const QRegularExpression zeros(uR"(\.?0+$)"_s);
    const QString digits = decimal.toString();
    // "2.50" becomes "2.5" and "3.00" becomes "3". "100" has no point, so its zeros count and
    // stay.
    return decimal.isValid() && digits.contains(u'.') ? QVariant(QString(digits).remove(zeros)) : decimal;
}

QString ForQuestion(const QString& text)
{
    return text.size() > kLongestInQuestion ? text.left(kLongestInQuestion) + u'…' : text;
}

bool IsSameRecord(const DbRecord& a, const DbRecord& b)
{
    // The values alone don't show that an image was saved again, since it keeps its id; the save
    // marks do.
    return std::ranges::equal(a.values, b.values, IsSameValue) && a.saveMarks == b.saveMarks;
}

// These two give the value that is to be replaced, and lock it until the transaction ends.
QByteArray LockBlob(CDb& db, const QString& id)
{
    CRecordset row(db.Connection(), BuildLockingSelect(u"CVAL"_s, "TBIMGTX", {u"CID = ?"_s, {id}}, db.Family()));
    if (!row.Next()) throw Failure("ids_dbimagegone");
    return row.Bytes(0);
}

// Nothing is lost when the cell already has what the user wants.
QVariant LockCell(CDb& db, int recordId, const ColumnConfig& column, const QVariant& known, const QVariant& wanted)
{
    CRecordset row(db.Connection(), BuildLockingSelect(ColumnSqlName(column, db.Family()), "TBMAINZY",
                                                       {u"CID = ?"_s, {recordId}}, db.Family()));
    if (!row.Next()) throw Failure("ids_dbgone");
    const QVariant found = ReadCellValue(row, 0, column.kind);
    // A column with two decimal places gives "2.50" where the user typed "2.5"; without the
    // trimming, that would pass for another user's change.
    const bool isWanted = column.kind == KindDecimal
                              ? IsSameValue(WithoutEndingZeros(found), WithoutEndingZeros(wanted))
                              : IsSameValue(found, wanted);
    // Known 5, found 7: if 7 is wanted too, nobody loses anything and the caller goes on; if 8 is
    // wanted, the 7 would be lost, so it is reported.
    if (isWanted || IsSameValue(found, known)) return found;
    const QString text =
        column.kind == KindFloat ? GetDbEditText(column.kind, found) : GetDbCellText(column, found, {});
    throw DbLoss("ids_dbcellchanged", {column.caption, ForQuestion(text)}, found);
}

// Changes the image's save mark, so that clients that have read the record before notice that the image was saved.
void MarkAsSaved(CDb& db, const QString& imageId)
{
    // The mark is a row of its own in TBIMGTX, with an id derived from the image's and a new
    // random text in CFNAME. The caller holds the lock on the image's row, so two clients saving
    // the same image don't both find the mark missing and insert it.
    const QString id = SaveMarkId(imageId), mark = QUuid::createUuid().toString(QUuid::WithoutBraces);
    const bool isThere = DbQueryInt(db.Connection(), {u"SELECT COUNT(*) FROM TBIMGTX WHERE CID = ?"_s, {id}}) > 0;
    // Both statements name CFNAME before CID, so one list of values serves either.
    db.Connection().Execute({isThere ? u"UPDATE TBIMGTX SET CFNAME = ? WHERE CID = ?"_s
                                     : u"INSERT INTO TBIMGTX (CFNAME, CID) VALUES (?, ?)"_s,
                             {mark, id}});
}

QVariant UpdateCell(CDb& db, int recordId, const ColumnConfig& column, const QVariant& value)
{
    const QString name = ColumnSqlName(column, db.Family());
    db.Connection().Execute(
        {u"UPDATE TBMAINZY SET %1 = ? WHERE CID = ?"_s.arg(name), {SqlValueOf(column.kind, value), recordId}});
    // Read back because the server may store something else than it was given, such as a rounded
    // decimal. The callers have locked the record through LockCell, so the row is there.
    CRecordset row(db.Connection(), {u"SELECT %1 FROM TBMAINZY WHERE CID = ?"_s.arg(name), {recordId}});
    row.Next();
    return ReadCellValue(row, 0, column.kind);
}
} // namespace

DbBlob ReadFileToBlob(const QString& path)
{
    DbBlob blob{ReadWholeFile(path), {}, QFileInfo(path).fileName()};
    // Elsewhere a DbBlob without bytes means "no file": DbReplaceFile would delete the cell's file
    // instead of replacing it.
    if (blob.data.isEmpty()) throw Failure("ids_dbemptyfile", {path});
    return blob;
}

QString SafeFileName(const QString& storedName)
{
    // Everything up to the last slash or backslash goes, whichever system the name came from:
    // "C:\a/b.txt" becomes "b.txt".
    static const QRegularExpression folders(uR"((?s)^.*[/\\])"_s), controls(uR"([\x00-\x1f])"_s);
    const QString name = ShortenFileName(QString(storedName).remove(folders).remove(controls),
                                         [](const QString& each) { return each.toUtf8().size() <= kLongestFileName; });
    // True for an empty name and for one of dots only, such as "..", which would mean a folder.
    return name.count(u'.') == name.size() ? u"file"_s : name;
}

DbBlob DbReadBlob(CDb& db, const QString& id)
{
    CRecordset row(db.Connection(), {u"SELECT CFNAME, CVAL FROM TBIMGTX WHERE CID = ?"_s, {id}});
    if (!row.Next()) throw Failure("ids_dbgone");
    // Read before the bytes, in the order of the SELECT, as some ODBC drivers give a row's columns
    // only in ascending order. Within the braces below, the bytes would come first.
    const QString fileName = row.Text(0).toString();
    return {row.Bytes(1), id, fileName};
}

void DbUpdateImageBlob(CDb& db, const DbBlob& image, const QVariant& known)
{
    DbTransaction transaction(db.Connection());
    const QByteArray found = Md5Of(LockBlob(db, image.id));
    // If the stored bytes already equal the new ones, nothing is lost whatever the caller knew.
    // The DbLoss carries the hash found, not the bytes.
    if (found != known.toByteArray() && found != Md5Of(image.data)) throw DbLoss("ids_dbimagechanged", {}, found);
    db.Connection().Execute({u"UPDATE TBIMGTX SET CVAL = ? WHERE CID = ?"_s, {image.data, image.id}});
    MarkAsSaved(db, image.id);
    transaction.Commit();
}

void CheckImageCount(DbmsFamily family, size_t images)
{
    if (family == FamilyMySql && images > kMostImagesOnMySql)
        throw Failure("ids_dbmanyimages", {QString::number(kMostImagesOnMySql)});
}

QStringList DbInsertRecord(CDb& db, const ColumnList& columns, const std::vector<DbCellValue>& values,
                           const std::vector<DbBlob>& images)
{
    CheckImageCount(db.Family(), images.size());
    DbTransaction transaction(db.Connection());
    QVariantList row;
    for (size_t i = kFixedColumns; i < columns.size(); ++i) {
        // The fixed columns have no entry in values, hence the shifted index; at throws if the
        // list is too short.
        const DbCellValue& cell = values.at(i - kFixedColumns);
        row << (columns[i].kind == KindFile ? DbStoreFileValue(db, columns[i], cell.file)
                                            : SqlValueOf(columns[i].kind, cell.value));
    }
    QStringList imageIds;
    for (const DbBlob& image : images)
        imageIds << DbInsertBlob(db, image);
    // The image ids go first in the row, before the values of the other columns.
    row.prepend(imageIds.join(u';'));
    db.Connection().Execute(BuildRecordInsert(columns, row, db.Family()));
    transaction.Commit();
    return imageIds;
}

void DbDeleteRecords(CDb& db, const std::vector<DbRecord>& known)
{
    std::vector<int> ids;
    for (const DbRecord& record : known)
        ids.push_back(record.id);
    const ColumnList columns = db.Columns();
    QStringList files, changed;
    DbTransaction transaction(db.Connection());
    const std::vector<DbRecord> found = DbReadRecords(db, ids, RowLock::UntilCommit);
    for (const DbRecord& record : found) {
        // The search always succeeds, since the records were read by the ids of known. One that is
        // already gone isn't in found and is no reason to stop.
        if (!IsSameRecord(record, *std::ranges::find(known, record.id, &DbRecord::id)))
            changed << QString::number(record.id);
        for (int field = 0; const ColumnConfig& column : columns)
            files += StoredFileIds(column, record.values[field++]);
    }
    // Checked after the loop, so that the message names every changed record and the DbLoss holds
    // the current state of them all, for the caller to compare with next time.
    if (!changed.isEmpty())
        throw DbLoss("ids_dbrecordchanged", {ForQuestion(changed.join(", "_L1))}, QVariant::fromValue(found));
    for (const Statement& condition : IdConditions({ids.begin(), ids.end()}))
        db.Connection().Execute(Statement{u"DELETE FROM TBMAINZY WHERE "_s} += condition);
    DbDeleteBlobs(db, files);
    transaction.Commit();
}

QVariant WriteCellValue(CDb& db, int recordId, int column, const QVariant& value, const QVariant& known)
{
    const ColumnConfig config = db.Columns().at(column);
    DbTransaction transaction(db.Connection());
    // The lock lasts until Commit, so nobody can change the cell between this check and the
    // update.
    LockCell(db, recordId, config, known, value);
    const QVariant stored = UpdateCell(db, recordId, config, value);
    transaction.Commit();
    return stored;
}

QVariant DbReplaceFile(CDb& db, int recordId, int column, const DbBlob& file, const QVariant& known)
{
    const ColumnConfig config = db.Columns().at(column);
    DbTransaction transaction(db.Connection());
    // Deleting is content with a cell that is already empty. For a new file known is passed twice,
    // so the cell must be unchanged: a file that another user has put there would be lost.
    const QVariant found = LockCell(db, recordId, config, known, file.data.isEmpty() ? u""_s : known);
    DbDeleteBlobs(db, StoredFileIds(config, found));
    const QVariant stored = UpdateCell(db, recordId, config, DbStoreFileValue(db, config, file));
    transaction.Commit();
    return stored;
}

void DbDeleteBlobs(CDb& db, const QStringList& ids)
{
    QVariantList rows;
    // The save mark goes with its image. A file that has none just matches one row less.
    for (const QString& id : ids)
        rows << id << SaveMarkId(id);
    for (const Statement& condition : IdConditions(rows))
        db.Connection().Execute(Statement{u"DELETE FROM TBIMGTX WHERE "_s} += condition);
}
