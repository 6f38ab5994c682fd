#include "platform/trelm/recording.h"

#include "platform/glossan/glossan.h"

#include <QFileInfo>
#include <set>
#include <sys/resource.h>

namespace {

// The files of all recordings that take no more frames, but aren't complete yet.
std::mutex unfinishedMutex;
std::multiset<QString> unfinished;

void MarkUnfinished(const QString& path, bool on)
{
    std::lock_guard lock(unfinishedMutex);
    on ? void(unfinished.insert(path)) : void(unfinished.erase(unfinished.find(path)));
}

// Looks only at files of that name: the disk of another one may not answer.
bool IsUnfinished(const QFileInfo& file)
{
    std::unique_lock lock(unfinishedMutex);
    const std::multiset<QString> paths = unfinished;
    lock.unlock();
    return std::ranges::any_of(paths, [&](const QString& path) {
        const QFileInfo each(path);
        return each.fileName() == file.fileName() && each.canonicalFilePath() == file.canonicalFilePath();
    });
}

} // namespace

void AwaitRecording(const QString& path, const Progress& progress)
{
    while (IsUnfinished(QFileInfo(path))) {
        progress.ThrowIfCancelled();
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
}

Recording::Recording(const QString& path, const RecordParams& params, const RecordLimits& limits,
                     std::function<void(const RecordStatus&)> ended)
    : m_limits(limits), m_ended(std::move(ended)), m_makeWriter(FindVideoWriter(path)), m_path(path), m_params(params)
{
    m_status.running = true;
    m_status.path = path;
    m_clock.start();
    m_thread = std::thread([this] { Run(); });
}

Recording::~Recording()
{
    Stop();
    m_thread.join();
}

bool Recording::Add(const CameraFrame& frame)
{
    const PackedDib& image = frame.image;
    const QSize size(image.Width(), image.Height());
    const auto bytes = int64_t(image.Bytes().size());

    std::lock_guard lock(m_mutex);
    if (!m_open || IsStaleFrame(size)) return false;
    if (m_taken == 0) {
        m_size = size;
        m_firstStamp = frame.timestamp;
        m_params.start = QDateTime::currentDateTime();
    }
    const double seconds = double(frame.timestamp - m_firstStamp) / 1e6;
    if (m_limits.seconds > 0 && seconds >= m_limits.seconds) {
        Close();
        return false;
    }
    if (size != m_size) {
        const Failure failure("ids_recordsize");
        Close(&failure);
        return false;
    }
    if (!m_queue.empty() && m_queuedBytes + bytes > m_limits.queueBytes) {
        ++m_status.dropped;
        return false;
    }
    m_queue.push_back(frame);
    m_queue.back().unlevelled = {}; // these two would take as much memory again
    m_queue.back().unmarked = {};
    m_queuedBytes += bytes;
    m_changed.notify_all();
    if (++m_taken == m_limits.frames) Close();
    return true;
}

bool Recording::TakesFrames() const
{
    std::lock_guard lock(m_mutex);
    return m_open;
}

// Under the lock. Frames that were under way when the camera got another size, right before the recording, aren't part
// of it. There are only a few: a camera that goes on with such a size is recorded as it is.
bool Recording::IsStaleFrame(QSize frame)
{
    constexpr int kMaxStaleFrames = 4;
    const QSize expected = m_params.options.size;
    return m_taken == 0 && !expected.isEmpty() && frame != expected && ++m_staleFrames <= kMaxStaleFrames;
}

// Under the lock. The first reason counts: others follow from it.
void Recording::Close(const Failure* why)
{
    if (why && m_status.error.isEmpty()) m_status.error = glossan_string(why->Key(), why->Arguments());
    if (!m_open) return;
    m_status.seconds = double(m_clock.elapsed()) / 1000;
    m_open = false;
    m_changed.notify_all();
    MarkUnfinished(m_path, true);
}

void Recording::End(const char* why)
{
    std::lock_guard lock(m_mutex);
    if (!m_open) return;
    if (!why) return Close();
    const Failure failure(why);
    Close(&failure);
}

void Recording::Stop()
{
    std::unique_lock lock(m_mutex);
    m_stopped = true;
    Close();
    m_changed.wait(lock, [&] { return m_done; });
}

RecordStatus Recording::Status() const
{
    std::lock_guard lock(m_mutex);
    RecordStatus status = m_status;
    status.taken = m_taken;
    status.saving = status.running && !m_open;
    if (m_open) status.seconds = double(m_clock.elapsed()) / 1000; // goes on during a long exposure
    return status;
}

std::optional<CameraFrame> Recording::NextFrame()
{
    std::unique_lock lock(m_mutex);
    m_changed.wait(lock, [&] { return !m_queue.empty() || !m_open; });
    if (m_queue.empty()) return {};
    CameraFrame frame = std::move(m_queue.front());
    m_queue.pop_front();
    m_queuedBytes -= int64_t(frame.image.Bytes().size());
    return frame;
}

void Recording::WriteFrames()
{
    while (const auto frame = NextFrame()) {
        if (!m_writer) m_writer = m_makeWriter(*m_file, *frame, m_params);
        m_writer->Write(*frame);
        std::lock_guard lock(m_mutex);
        m_status.frames = m_writer->Frames();
        m_status.bytes = m_file->Size();
    }
    if (m_writer) m_writer->Flush();
}

// A step that fails ends the recording, but the next step still runs: it saves what there is.
void Recording::Try(const std::function<void()>& step)
{
    const auto fail = [this](const Failure& failure) {
        std::lock_guard lock(m_mutex);
        Close(&failure);
        m_queue.clear();
    };
    try {
        step();
    } catch (const Failure& failure) {
        fail(failure);
    } catch (const std::bad_alloc&) {
        fail(Failure("ids_memory"));
    } catch (...) {
        fail(Failure("ids_errgeneric"));
    }
}

// Gives the number of frames in the file. A file without any is deleted, since nothing could play it.
int Recording::WriteFile()
{
    Try([this] { WriteFrames(); });
    if (m_writer) Try([this] { m_writer->Finish(); });
    const int frames = m_writer ? m_writer->Frames() : 0;
    m_writer.reset();
    Try([this] { m_file->Close(); });
    if (frames == 0) m_file->Remove();
    return frames;
}

void Recording::Run()
{
    // For this thread and those of its encoder: where cores are short, the recording waits, not the live picture.
    setpriority(PRIO_PROCESS, 0, 5);
    Try([this] { m_file.emplace(m_path); });
    int frames = m_file ? WriteFile() : 0;
    const Failure nothing(frames > 0 ? "ids_recordgone" : "ids_recordempty");
    if (frames > 0 && !m_file->Exists()) frames = 0;

    std::unique_lock lock(m_mutex);
    if (frames == 0 && (m_taken > 0 || !m_params.mayBeEmpty)) Close(&nothing);
    m_status.running = false;
    m_status.frames = frames;
    m_status.bytes = frames > 0 ? m_file->Size() : 0;
    MarkUnfinished(m_path, false);
    if (!m_stopped && m_ended) {
        lock.unlock();
        m_ended(Status());
        lock.lock();
    }
    m_done = true;
    m_changed.notify_all();
}
