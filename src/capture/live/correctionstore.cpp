#include "capture/live/correctionstore.h"

#include "base/files.h"
#include "base/md5.h"
#include "base/paths.h"
#include "platform/sarnix/camera.h"
#include "platform/sarnix/referenceframe.h"

#include <QDir>

using namespace Qt::StringLiterals;

namespace {

const struct {
    Correction correction;
    QString extension;
} kKinds[] = {
    {Correction::DarkField, u".dfc"_s},
    {Correction::FlatField, u".ffc"_s},
    {Correction::FixedPattern, u".fpnc"_s},
};

// Calls visit(corrections, correction, name of the file) for all that the camera has.
template <class Visit> void ForEachCorrection(const QString& id, ISarnixCamera& camera, Visit visit)
{
    auto* corrections = camera.Query<ICorrections>();
    if (!corrections) return;
    const QByteArray digest = Md5Of((id + u'\n' + camera.Model().name).toUtf8()); // an id may hold any character
    for (const auto& [correction, extension] : kKinds)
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
        const Kept kept = m_kept[name];
        lock.unlock();
        Reference reference = kept.reference.lock(); // its file may not be written yet
        if (!reference) reference = Read(name, correction, camera.Model().name);
        if (!reference) return;
        corrections.Import(correction, reference);
        corrections.Enable(correction, kept.enabled);
        lock.lock();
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
        if (qstrcmp(failure.Key(), "ids_errordata") == 0) QFile::remove(path); // or each start would tell of it
        ReportFailure(failure);
        return nullptr;
    }
}

bool CorrectionStore::Note(const QString& id, ISarnixCamera& camera)
{
    const std::lock_guard lock(m_mutex);
    ForEachCorrection(id, camera, [&](ICorrections& corrections, Correction correction, const QString& name) {
        const Reference reference = corrections.Export(correction);
        if (!reference) return;
        Kept& kept = m_kept[name];
        kept.enabled = corrections.State(correction).enabled;
        if (kept.reference.lock() == reference) return;
        kept.reference = reference;
        m_unwritten.insert_or_assign(name, Unwritten{reference, correction, camera.Model().name});
    });
    return !m_unwritten.empty();
}

void CorrectionStore::Write()
{
    const std::lock_guard writing(m_writing);
    std::unique_lock lock(m_mutex);
    const auto unwritten = std::exchange(m_unwritten, {});
    lock.unlock();
    if (unwritten.empty()) return;

    const QString folder = Folder();
    MakeFolder(folder);
    for (const auto& [name, data] : unwritten)
        if (!Guarded([&] { WriteReference(folder + name, *data.reference, data.correction, data.model); }))
            QFile::remove(folder + name); // or what it replaces would come back
    int64_t bytes = 0;
    for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files, QDir::Time)) // the newest first
        if ((bytes += file.size()) > m_maxBytes) QFile::remove(file.filePath());
}
