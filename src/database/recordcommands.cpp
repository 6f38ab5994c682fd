#include "database/recordcommands.h"

#include "base/files.h"
#include "database/core/records.h"
#include "database/dbframe.h"
#include "database/dblistctrl.h"
#include "database/dbsession.h"
#include "database/storedimages.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/shell.h"
#include "view/shownfile.h"
#include "widgets/desktop.h"
#include "widgets/filedialogs.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QDir>
#include <QFileDialog>

namespace {

// A copy of what a cell holds: the page may be filled anew while a dialog is open.
struct FileCell {
    int recordId;
    int column;
    QVariant value;
    QString fileId; // empty: it holds no file
    QString name;

    FileCell(const CDbFrame& frame, const DbRecord& record, int index)
        : recordId(record.id), column(index), value(record.values.value(index))
    {
        const ColumnConfig& config = frame.List().Columns()[column];
        fileId = StoredFileIds(config, value).value(0);
        name = GetDbCellText(config, value, {});
    }
};

QStringList ImageIdsOf(const CDbFrame& frame, const DbRecord& record)
{
    return StoredFileIds(frame.List().Columns()[kImageColumn], record.values.value(kImageColumn));
}

void CopyStoredFile(CDbFrame& frame, const FileCell& cell, const QString& path)
{
    const DbBlob file = frame.Session().Run(&frame, [id = cell.fileId](CDb& db) { return DbReadBlob(db, id); });
    RunWithProgress(frame.GetShell().GetServices().jobs, &frame, glossan_string("ids_saving"),
                    Leavable([path, file](Progress&) {
                        ReplaceFile(path, file.data);
                        return true;
                    }));
}

void StoreFileInCell(CDbFrame& frame, const FileCell& cell, const DbBlob& file)
{
    frame.ChangeCell(cell.recordId, cell.column, cell.value, [cell, file](CDb& db, const QVariant& known) {
        return DbReplaceFile(db, cell.recordId, cell.column, file, known);
    });
}

void OpenFileCell(CDbFrame& frame, const FileCell& cell)
{
    const QDir folder(frame.GetShell().GetServices().paths.CreateTempFileName()); // names repeat between records
    if (!QDir().mkpath(folder.path())) throw SystemFailure(errno, folder.path());
    const QString path = folder.filePath(SafeFileName(cell.name));
    CopyStoredFile(frame, cell, path);
    OpenWithDesktop(path);
}

void SaveFileCell(CDbFrame& frame, const FileCell& cell)
{
    const QString path = AskSavePathOf(&frame, SafeFileName(cell.name));
    if (path.isEmpty()) return;
    CheckNotShown(frame.GetShell(), path);
    CopyStoredFile(frame, cell, path);
}

void DeleteFileCell(CDbFrame& frame, const FileCell& cell)
{
    if (AskYesNo(&frame, glossan_string("ids_pddeletesure", {cell.name}), DefaultAnswer::No))
        StoreFileInCell(frame, cell, {});
}

void ReplaceFileCell(CDbFrame& frame, const FileCell& cell)
{
    const QString path = AskOpenPath(&frame, QFileDialog::tr("Open"));
    if (!path.isEmpty()) StoreFileInCell(frame, cell, ReadFileToStore(frame.GetShell().GetServices(), &frame, path));
}

// ---- Rows of the menus

CDbFrame& RecordWindow(const Target& target)
{
    return static_cast<CDbFrame&>(*target.window);
}

std::optional<FileCell> ContextFileCell(const Target& target)
{
    const CDbFrame& frame = RecordWindow(target);
    const int column = frame.ContextColumn();
    if (!frame.ContextRow() || column < 0 || frame.List().Columns()[column].kind != KindFile) return std::nullopt;
    return FileCell(frame, *frame.ContextRow(), column);
}

void AddFileCellCommands(CommandTable& table)
{
    const struct {
        int number;
        const char* text;
        int order;
        const char* icon;
        void (*run)(CDbFrame&, const FileCell&);
        bool needsFile;
    } rows[] = {{31654, "ids_menudbopenfile", 100, "document-open", OpenFileCell, true},
                {31657, "ids_menusaveas", 110, "document-save-as", SaveFileCell, true},
                {31655, "ids_menudelete", 200, "edit-delete", DeleteFileCell, true},
                {31656, "ids_menudbmodify", 210, nullptr, ReplaceFileCell, false}};
    for (const auto& row : rows)
        table.Add(
            Command{.id = {CommandOwner::App, row.number},
                    .text = row.text,
                    .windows = {WindowKind::Database},
                    .run = [row](const Target& target) { row.run(RecordWindow(target), *ContextFileCell(target)); },
                    .enabled =
                        [row](const Target& target) {
                            const auto cell = ContextFileCell(target);
                            return cell && !(row.needsFile && cell->fileId.isEmpty());
                        },
                    .icon = row.icon,
                    .alsoIn = {{kDbFileMenu, row.order}}});
}

bool CanOpenContextImages(const Target& target)
{
    const CDbFrame& frame = RecordWindow(target);
    return frame.List().selectedItems().size() == 1 && frame.ContextRow() &&
           !ImageIdsOf(frame, *frame.ContextRow()).isEmpty();
}

} // namespace

void DeleteSelectedRecords(CDbFrame& frame)
{
    if (!frame.StoreCells()) return; // they may be in one of these
    const std::vector<DbRecord> records = frame.List().SelectedRecords();
    const QString question = records.size() == 1 ? glossan_string("ids_dbdeleterecord")
                                                 : glossan_string("ids_deleteitems", {QString::number(records.size())});
    if (!records.empty() && AskYesNo(&frame, question, DefaultAnswer::No)) frame.DeleteRecords(records);
}

// An image that can't be decoded doesn't keep the others from opening.
void OpenRecordImages(CDbFrame& frame, const DbRecord& record)
{
    const int recordId = record.id; // the page may be filled anew in between
    for (int place = 0; const QString& id : ImageIdsOf(frame, record)) {
        const QString title = StoredImageTitle(frame.List().Columns(), recordId, place++);
        const DbBlob image = frame.Session().Run(&frame, [id](CDb& db) { return DbReadBlob(db, id); });
        try {
            OpenImageFromBlob(frame.GetShell(), frame.Session(), image, title);
        } catch (const Failure& failure) {
            ReportFailure(failure);
        }
    }
}

void OpenStoredFile(CDbFrame& frame, const DbRecord& record, int column)
{
    if (const FileCell cell(frame, record, column); !cell.fileId.isEmpty()) OpenFileCell(frame, cell);
}

void RegisterRecordMenus(CommandTable& table)
{
    AddFileCellCommands(table);
    table.Add(Command{
        .id = {CommandOwner::App, 31658},
        .text = "ids_menudbopenimage",
        .windows = {WindowKind::Database},
        .run = [](const Target& target) { OpenRecordImages(RecordWindow(target), *RecordWindow(target).ContextRow()); },
        .enabled = CanOpenContextImages,
        .icon = "view-preview",
        .alsoIn = {{kDbRowMenu, 100}, {kDbFileMenu, 300}}});
    table.Add(Command{.id = {CommandOwner::App, 57634},
                      .text = "ids_menucopy",
                      .windows = {WindowKind::Database},
                      .run = EditCommand(EditAction::Copy),
                      .enabled = EditEnabled(EditAction::Copy),
                      .icon = "edit-copy",
                      .alsoIn = {{kDbRowMenu, 300}, {kDbFileMenu, 500}}});
    table.Add(Command{.id = {CommandOwner::App, 30231},
                      .text = "ids_menudelete",
                      .windows = {WindowKind::Database},
                      .run = EditCommand(EditAction::Delete),
                      .enabled = EditEnabled(EditAction::Delete),
                      .icon = "edit-delete",
                      .alsoIn = {{kDbRowMenu, 310}}});
}
