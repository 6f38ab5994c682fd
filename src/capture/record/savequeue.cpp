#include "capture/record/savequeue.h"

#include "base/audit.h"
#include "files/formats/imagefile.h"
#include "image/convert.h"

#include <QFileInfo>
#include <QScopeGuard>

using namespace Qt::StringLiterals;

namespace {

// More than one only where the camera and the window have cores enough besides.
int DefaultWorkerCount()
{
    const unsigned cores = std::thread::hardware_concurrency();
    return 1 + (cores > 8) + (cores > 12);
}

// Gives the picture its name, which an empty file keeps for it. A name that somebody else took in the same moment is
// followed by the next one.
QString ReserveName(const SaveQueueItem& shot)
{
    ShotSeries& series = *shot.series;
    series.naming.currentTarget = shot.target;
    for (;;) {
        const QString path = series.naming.BuildAutoSavePath({.folder = series.folder,
                                                              .number = series.number,
                                                              .taken = shot.taken.toOffsetFromUtc(series.utcOffset),
                                                              .extension = shot.fileType.extension});
        if (ReserveFile(path)) {
            if (series.number) ++*series.number;
            return QString(path.constData(), path.size()); // a copy of its own: the next worker goes on with the naming
        }
    }
}

void AddTimestampLine(const SaveQueueItem& shot, const QString& path)
{
    if (!shot.series->timestampFile || shot.capture.timestamp == 0) return;
    const QFileInfo saved(path);
    const QString line =
        u"%1\t%2\t%3\n"_s.arg(shot.capture.timestamp).arg(shot.capture.frameNumber).arg(saved.fileName());
    QFile file(saved.path() + u"/timestamp.txt"_s);
    // Without a buffer the line is written at once and whole, whoever else adds to the file.
    const QByteArray bytes = line.toUtf8();
    if (!file.open(QIODevice::Append | QIODevice::Unbuffered) || file.write(bytes) != bytes.size())
        throw Failure("ids_savefilefail2", {file.fileName()}, file.errorString());
}

void SaveQueuedCapture(const SaveQueueItem& shot, const QString& path)
{
    try {
        ImageInfo info{.capture = shot.capture, .onlyScale = true};
        if (shot.scale > 0) info.measurementBlob = shot.series->writeScale(shot.scale, shot.calibrationName);
        PackedDib image = shot.fileType.eightBits ? WithEightBits(shot.image) : shot.image;
        if (!shot.capture.raw) image = shot.options.Apply(std::move(image), shot.capture.monochrome);
        SaveOptions options = shot.fileType.options;
        options.tiffScale = shot.options.ScaleToTell(image, shot.scale);
        SaveImageFile(path, image, info, options, nullptr, shot.metadata ? &*shot.metadata : nullptr);
    } catch (...) {
        DropReservedFile(path);
        throw;
    }
    WriteFileAuditLog("ids_snap", path);
}

} // namespace

bool CanQueueCapture(int64_t availableMemory, int waiting)
{
    constexpr int64_t kPlenty = int64_t(1) << 30;
    constexpr int kFew = 3;
    return availableMemory >= kPlenty || waiting <= kFew;
}

SaveQueue::SaveQueue(std::function<int64_t()> availableMemory, int workers)
    : m_availableMemory(std::move(availableMemory)), m_workersOfFolder(workers > 0 ? workers : DefaultWorkerCount())
{
}

SaveQueue::~SaveQueue()
{
    {
        std::lock_guard lock(m_mutex);
        m_closing = true;
    }
    m_changed.notify_all();
    for (std::thread& worker : m_workers)
        worker.join();
}

bool SaveQueue::EnqueueCapture(SaveQueueItem shot)
{
    const int64_t memory = m_availableMemory();
    {
        std::lock_guard lock(m_mutex);
        if (!CanQueueCapture(memory, int(m_shots.size()))) return false;
        ++m_waiting;
        ++shot.series->counts.waiting;
        m_shots.push_back(std::move(shot));
        AddWorker();
    }
    m_changed.notify_one();
    return true;
}

ShotCounts SaveQueue::GetCounts(const ShotSeries& series) const
{
    std::lock_guard lock(m_mutex);
    return series.counts;
}

int SaveQueue::Waiting() const
{
    std::lock_guard lock(m_mutex);
    return m_waiting;
}

void SaveQueue::SaveWorkerThread()
{
    while (const auto shot = Next()) {
        QString saved;
        Guarded([&] {
            try {
                const QString path = GiveName(*shot);
                SaveQueuedCapture(*shot, path);
                saved = path;
                AddTimestampLine(*shot, path);
            } catch (const Failure& failure) {
                // It names the folder in place of each file, so that all that fail there are counted in one message.
                throw Failure(failure.Key(), {shot->series->folder}, failure.Detail());
            }
        });
        Finish(*shot, saved);
    }
}

// Under the lock: some may be at another folder, whose disk never lets them go.
void SaveQueue::AddWorker()
{
    const auto lacksWorkers = [this](const SaveQueueItem& shot) {
        const int elsewhere = m_busy - FolderOf(shot).workers;
        return int(m_workers.size()) - elsewhere < m_workersOfFolder;
    };
    if (!m_closing && std::ranges::any_of(m_shots, lacksWorkers))
        m_workers.emplace_back([this] { SaveWorkerThread(); });
}

// Under the lock: the first shot that a worker can begin with.
std::deque<SaveQueueItem>::iterator SaveQueue::FirstFree()
{
    return std::ranges::find_if(m_shots, [this](const SaveQueueItem& shot) {
        return !FolderOf(shot).isNaming && FolderOf(shot).workers < m_workersOfFolder;
    });
}

std::optional<SaveQueueItem> SaveQueue::Next()
{
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [this] { return FirstFree() != m_shots.end() || (m_shots.empty() && m_closing); });
    if (m_shots.empty()) return std::nullopt;
    const auto first = FirstFree();
    SaveQueueItem shot = std::move(*first);
    m_shots.erase(first);
    ++m_busy;
    ++FolderOf(shot).workers;
    FolderOf(shot).isNaming = true;
    AddWorker();
    return shot;
}

QString SaveQueue::GiveName(const SaveQueueItem& shot)
{
    const auto letNextOne = qScopeGuard([&] {
        {
            std::lock_guard lock(m_mutex);
            FolderOf(shot).isNaming = false;
        }
        m_changed.notify_all();
    });
    return ReserveName(shot);
}

void SaveQueue::Finish(const SaveQueueItem& shot, const QString& saved)
{
    std::lock_guard lock(m_mutex);
    --m_busy;
    --FolderOf(shot).workers;
    --m_waiting;
    ShotCounts& counts = shot.series->counts;
    --counts.waiting;
    if (saved.isEmpty()) {
        ++counts.failedInRow;
        return;
    }
    counts.failedInRow = 0;
    if (counts.saved++ == 0) counts.folder = QFileInfo(saved).path();
    while (counts.folder.size() > 1 && !saved.startsWith(counts.folder + u'/'))
        counts.folder = QFileInfo(counts.folder).path();
}
