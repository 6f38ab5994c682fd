#include "database/storedimages.h"

#include "base/md5.h"
#include "database/dbframe.h"
#include "database/dbinserdlg.h"
#include "database/dbsession.h"
#include "files/formats/imagefile.h"
#include "files/formats/storeddepth.h"
#include "measure/document/blob.h"
#include "platform/glossan/glossan.h"
#include "platform/quandril/codec.h"
#include "view/keepopen.h"
#include "view/save/captureoptions.h"
#include "view/save/save.h"
#include "view/save/saverun.h"
#include "view/scopeview.h"
#include "view/shell.h"

#include <QFileInfo>
#include <QScopeGuard>
#include <deque>

using namespace std::string_view_literals;

namespace {

// The image as a file in the format of its name; where that would lose bits or measurements, in one that doesn't.
DbBlob SaveToDatabase(Shell& shell, const PackedDib& image, const ImageInfo& info, const QString& fileName)
{
    Services& services = shell.GetServices();
    const QFileInfo source(fileName);
    const QString extension = LosslessExtension(source.suffix(), image, info, false);
    const QString path = services.paths.CreateTempFileName() + u'.' + extension;
    const FormatInfo* format = WritableFormatOf(path, false, info.capture.raw);
    SaveOptions options = AutomaticSaveOptions(services.profile, format ? format->id : kCompleteFormat);
    options.tiffScale = CaptureOptions::Read(services.profile).ScaleToTell(image, ReadScaleBlob(info.measurementBlob));
    DbBlob blob = RunWithProgress(services.jobs, shell.Window(), glossan_string("ids_saving"), [&](Progress& progress) {
        const auto tidy = qScopeGuard([&] { QFile::remove(path); });
        SaveImageFile(path, image, info, options, &progress);
        return ReadFileToBlob(path);
    });
    blob.fileName = fileName.isEmpty() ? QString() : source.completeBaseName() + u'.' + extension;
    return blob;
}

void RefreshRecords(Shell& shell)
{
    if (CDbFrame* frame = CurrentDbFrame(shell)) frame->OnRefresh();
}

// stored: what the database has of this image. Without a connection, Save asks for a file as for any new image.
void SetDbRecordKey(Shell& shell, DbSession& session, CScopeView& view, const DbBlob& stored)
{
    view.Still()->SetSaveBack([&shell, &session, &view, id = stored.id, fileName = stored.fileName,
                               known = Md5Of(stored.data)](const PackedDib& image, const ImageInfo& info) {
        if (!session.CurrentDb()) {
            if (!SaveAs(shell, view)) throw Cancelled();
            return;
        }
        DbBlob blob = SaveToDatabase(shell, image, info, fileName);
        blob.id = id;
        session.RunAsking(shell.Window(), known,
                          [blob](CDb& db, const QVariant& replaced) { DbUpdateImageBlob(db, blob, replaced); });
        blob.fileName = fileName;
        RefreshRecords(shell); // the user knows of his own changes
        SetDbRecordKey(shell, session, view, blob);
    });
}

// Of the file that it came from, on disk or in the database.
QString SourceFileName(const CScopeView& view)
{
    const StillImage* document = DocumentOf(view);
    return document && (!document->Path().isEmpty() || document->GetSaveBack()) ? document->Title() : QString();
}

enum class FileLink { Keep, Drop };

void InsertViews(Shell& shell, DbSession& session, const QList<CScopeView*>& views, FileLink link)
{
    CheckImageCount(session.CurrentDb()->Family(), views.size());
    std::deque<KeepOpen> locks;
    std::vector<DbBlob> images;
    std::vector<StillImage::Version> versions;
    std::vector<ImageInfo> infos;
    for (CScopeView* view : views) {
        locks.emplace_back(*view);
        const ImageToSave picture(*view);
        images.push_back(SaveToDatabase(shell, picture.image, picture.info, SourceFileName(*view)));
        versions.push_back(picture.version);
        infos.push_back(picture.info);
    }
    const QStringList ids = DbInsertImages(shell, session, images);
    for (qsizetype i = 0; i < ids.size(); ++i) {
        views[i]->NotifyPictureSaved(infos[size_t(i)], {});
        StillImage* document = DocumentOf(*views[i]);
        if (!document || (link == FileLink::Keep && !document->Path().isEmpty())) continue;
        if (!images[i].fileName.isEmpty()) document->SetTitle(images[i].fileName);
        document->SetPath({});
        document->ClearReadLosses();
        images[i].id = ids[i];
        SetDbRecordKey(shell, session, *views[i], images[i]);
        document->MarkSaved(versions[i]);
    }
}

LoadedImage DecodeStoredImage(const DbBlob& stored, Progress& progress)
{
    OpenedImage opened = Quandril_OpenMemory(SpanOf(stored.data), stored.fileName, &progress);
    FitDisplayDepth(opened.image, opened.info);
    return {std::move(opened.image), std::move(opened.info)};
}

// Chosen images are loaded on any worker and at any time, so not through the window's connection. Theirs is made for
// the first, and ends with the last of them.
class StoredImageReader {
public:
    explicit StoredImageReader(DbSettings settings) : m_settings(std::move(settings)) {}

    DbBlob Read(const QString& id)
    {
        const std::lock_guard lock(m_mutex);
        if (!m_db || !m_db->Answers()) m_db = ConnectDb(m_settings);
        return DbReadBlob(*m_db, id);
    }

private:
    const DbSettings m_settings;
    std::mutex m_mutex;
    std::shared_ptr<CDb> m_db;
};

} // namespace

QStringList DbInsertImages(Shell& shell, DbSession& session, const std::vector<DbBlob>& images)
{
    ColumnList columns = session.CurrentDb()->Columns();
    CDbInserDlg dialog(shell.Window(), shell.GetServices(), columns, int(images.size()));
    QStringList ids;
    const auto insert = [&] {
        try {
            ids = session.Run(shell.Window(), [columns, values = dialog.Values(), images](CDb& db) {
                return DbInsertRecord(db, columns, values, images);
            });
        } catch (const Failure& failure) {
            if (failure.Key() != "ids_dbcolumngone"sv) throw;
            ChildWindow* picture = shell.ActiveWindow();
            session.Reconnect(shell.Window()); // with a new window for the database
            shell.Activate(picture);
            std::erase_if(columns, [existing = session.CurrentDb()->Columns()](const ColumnConfig& column) {
                return FindColumnById(existing, column.id) < 0;
            });
            dialog.KeepFieldsOf(columns);
            throw Failure("ids_dbfieldgone");
        }
    };
    do { // what was typed stays until it is stored
        if (dialog.exec() != QDialog::Accepted) return {};
    } while (!Guarded(insert));
    ShowNotice(shell, glossan_string("ids_dbinserted"));
    RefreshRecords(shell);
    return ids;
}

void OnInsertIntoDatabase(Shell& shell, DbSession& session, CScopeView& view)
{
    InsertViews(shell, session, {&view}, FileLink::Drop);
}

void InsertViewsIntoDatabase(Shell& shell, DbSession& session, const QList<CScopeView*>& views)
{
    InsertViews(shell, session, views, FileLink::Keep);
}

QString StoredImageTitle(const ColumnList& columns, int recordId, int place)
{
    const QString title = QStringLiteral("%1 %2").arg(columns[kIdColumn].caption, QString::number(recordId));
    return place == 0 ? title : QStringLiteral("%1 (%2)").arg(title, QString::number(place + 1));
}

void OpenImageFromBlob(Shell& shell, DbSession& session, const DbBlob& image, const QString& title)
{
    LoadedImage loaded = RunWithProgress(shell.GetServices().jobs, shell.Window(), glossan_string("ids_openingimages"),
                                         [&](Progress& progress) { return DecodeStoredImage(image, progress); });
    const QString name = image.fileName.isEmpty() ? QString() : SafeFileName(image.fileName); // Save As proposes it
    CScopeView* view = shell.OpenImageWindow({.image = std::move(loaded.image),
                                              .info = std::move(loaded.info),
                                              .title = name.isEmpty() ? SafeFileName(title) : name,
                                              .unsaved = false});
    SetDbRecordKey(shell, session, *view, {image.data, image.id, name});
}

QList<ChosenImage> ChooseStoredImages(const CDb& db, const std::vector<DbRecord>& records)
{
    const auto reader = std::make_shared<StoredImageReader>(db.Settings());
    const ColumnList columns = db.Columns();
    QList<ChosenImage> images;
    for (const DbRecord& record : records)
        for (int place = 0; const QString& id : StoredFileIds(columns[kImageColumn], record.values.value(kImageColumn)))
            images.push_back(
                {.title = StoredImageTitle(columns, record.id, place++),
                 .selectionOrder = int(images.size()),
                 .load = [reader, id](Progress& progress) { return DecodeStoredImage(reader->Read(id), progress); }});
    return images;
}

DbBlob ReadFileToStore(Services& services, QWidget* parent, const QString& path)
{
    return RunWithProgress(services.jobs, parent, glossan_string("ids_dbreadingfile"),
                           Leavable([path](Progress&) { return ReadFileToBlob(path); }));
}
