/*
 * Carries the reference frames of a camera from one opening to the next. Restore gives them to the
 * camera, Note queues those that are new, and Write puts the queue into files; all go by the same
 * file name, made from camera and correction. The queue owns its frames, while m_kept only watches
 * them through weak pointers. The slow work on files is done without m_mutex, so that Note needn't
 * wait for it.
 */
#include "capture/live/correctionstore.h"

#include "base/files.h"
#include "base/md5.h"
#include "base/paths.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/camera.h"
#include "platform/sarnix/referenceframe.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

// In the order of Correction.
const struct {
    Correction correction;
    QString extension;
    const char* title;
} kKinds[] = {
    {Correction::DarkField, u".dfc"_s, "ids_dfc"},
    {Correction::FlatField, u".ffc"_s, "ids_ffc"},
    {Correction::FixedPattern, u".fpnc"_s, "ids_fpnc"},
};

// Calls visit(corrections, correction, name of the file) for all that the camera has.
template <class Visit> void ForEachCorrection(const QString& id, ISarnixCamera& camera, Visit visit)
{
    auto* corrections = camera.Query<ICorrections>();
    if (!corrections) return;
    // The model is part of the name, so another model under the same id gets its own files. With
    // any change to this recipe, the files already stored would no longer be found.
    const QByteArray digest = Md5Of((id + u'\n' + camera.Model().name).toUtf8()); // an id may hold any character
    for (const auto& [correction, extension, title] : kKinds)
        if (corrections->Has(correction))
            visit(*corrections, correction, QString::fromLatin1(digest.toHex()) + extension);
}

} // namespace

QString CorrectionStore::Folder() const
{
    return m_paths.GetUserDataFilePath() + u"/corrections/"_s;
}

void CorrectionStore::Restore(const QString& id, ISarnixCamera& camera)
{
    ForEachCorrection(id, camera, [&](ICorrections& corrections, Correction correction, const QString& name) {
        if (corrections.Export(correction)) return; // the camera keeps its own
        std::unique_lock lock(m_mutex);
        // An unknown name gets a new entry here, with enabled false: a frame that comes from an
        // earlier run is imported but stays off.
        const Kept kept = m_kept[name];
        lock.unlock();
        Reference reference = kept.reference.lock(); // its file may not be written yet
        if (!reference) reference = Read(name, correction, camera.Model().name);
        if (!reference) return;
        corrections.Import(correction, reference);
        corrections.Enable(correction, kept.enabled);
        lock.lock();
        // Note compares pointers. Remembering this one keeps it from queueing what was just read,
        // as long as the camera exports the same object.
        m_kept[name].reference = reference;
    });
}

CorrectionStore::Reference CorrectionStore::Read(const QString& name, Correction correction, const QString& model) const
{
    const QString path = Folder() + name;
    if (!QFile::exists(path)) return nullptr;
    try {
        return std::make_shared<const ReferenceFrame>(ReadReference(path, correction, model));
    } catch (const Failure& failure) {
        // Only this kind of failure deletes the file. After any other it stays for a later
        // attempt.
        if (qstrcmp(failure.Key(), "ids_errordata") == 0) QFile::remove(path); // or each start would tell of it
        ReportFailure(failure);
        return nullptr;
    }
}

bool CorrectionStore::Note(const QString& id, ISarnixCamera& camera)
{
    const std::lock_guard lock(m_mutex);
    bool isNew = false;
    ForEachCorrection(id, camera, [&](ICorrections& corrections, Correction correction, const QString& name) {
        const Reference reference = corrections.Export(correction);
        if (!reference) return;
        Kept& kept = m_kept[name];
        // Stored before the comparison, so that merely switching a correction is remembered
        // without a new file.
        kept.enabled = corrections.State(correction).enabled;
        if (kept.reference.lock() == reference) return;
        kept.reference = reference;
        // Replaces an older frame that is still waiting, and clears isTold, so a failure with the
        // new data is reported again.
        m_unwritten.insert_or_assign(name, Unwritten{reference, correction, camera.Model().name});
        isNew = true;
    });
    return isNew;
}

void CorrectionStore::Write()
{
    // Taken before the queue is copied: a second call waits here and then copies what is newest.
    // The copy shares ownership, so the frames outlive a replacement in the queue.
    const std::lock_guard writing(m_writing);
    std::unique_lock lock(m_mutex);
    const auto unwritten = m_unwritten;
    lock.unlock();
    if (unwritten.empty()) return;

    const QString folder = Folder();
    for (const auto& [name, data] : unwritten) {
        const bool isWritten = Guarded([&] { WriteFile(folder, name, data); });
        const std::lock_guard guard(m_mutex);
        // The entry must exist: only this function erases, and m_writing lets in one caller at a
        // time.
        const auto now = m_unwritten.find(name);
        if (now->second.reference != data.reference) continue; // there is newer data
        if (isWritten)
            m_unwritten.erase(now);
        else
            now->second.isTold = true;
    }
    int64_t bytes = 0;
    // The sum includes deleted files, so all after the first excess go too. With a limit of 1024
    // MiB and files of 600, 300 and 200 MiB, the sums are 600, 900 and 1100, and only the third is
    // deleted.
    for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files, QDir::Time)) // the newest first
        if ((bytes += file.size()) > m_maxBytes) QFile::remove(file.filePath());
}

void CorrectionStore::WriteFile(const QString& folder, const QString& name, const Unwritten& data)
{
    const auto write = [&] { WriteReference(folder + name, *data.reference, data.correction, data.model); };
    try {
        MakeFolder(folder);
        try {
            write();
        } catch (...) {
            // With no old file to remove, a second try would gain nothing, and the first failure
            // goes on.
            if (!QFile::remove(folder + name)) throw; // what it replaces would come back, and may take its room
            write();
        }
    } catch (const Failure& failure) {
        if (data.isTold) throw Cancelled();
        // The cast serves as an index, so the rows of kKinds must stay in the order of the
        // enumeration.
        const QString title = glossan_string(kKinds[int(data.correction)].title);
        throw Failure("ids_correctionnotkept", {title, data.model, folder}, failure.Detail());
    }
}
