#include "capture/record/batchrecord.h"

#include "capture/live/livecamera.h"
#include "files/formats/naming.h"

#include <QDir>

BatchRecord::BatchRecord(JobRunner& jobs, Naming& naming, LiveCamera& camera)
    : m_jobs(jobs), m_naming(naming), m_camera(camera)
{
    m_next.setSingleShot(true);
    connect(&m_next, &QTimer::timeout, this, &BatchRecord::RecordNext);
    connect(&camera.Recorder(), &LiveRecorder::Ended, this, &BatchRecord::OnRecordEnded);
    connect(&camera, &LiveCamera::Closed, this, &BatchRecord::End);
}

void BatchRecord::Start(int number, int pause)
{
    if (IsRunning() || !m_camera.IsOpen()) return;
    m_number = number;
    m_pause = pause;
    m_done = 0;
    m_camera.Recorder().SetBatch(true);
    Record();
}

// The disk may have fallen asleep during the pause. Only this recording waits for it, not the window.
void BatchRecord::RecordNext()
{
    const auto make = [folder = m_naming.GetRecordFolder(false)](Progress&) { return QDir().mkpath(folder); };
    m_makingFolder = m_jobs.Run(this, Leavable(make), [this](JobResult<bool> made) {
        made.Take();
        if (IsRunning()) Record(); // which says it when there is no folder
    });
}

void BatchRecord::Record()
{
    try {
        const auto file = m_naming.MakeRecordFilePath({});
        m_path = file->path;
        m_camera.Recorder().Start(m_path, {file->limitTime, file->limitFrame});
        emit Changed();
    } catch (...) {
        End(); // the next one couldn't start either
        throw;
    }
}

void BatchRecord::SkipPause()
{
    if (!m_next.isActive()) return;
    m_next.stop();
    RecordNext();
}

void BatchRecord::Stop()
{
    End();
    m_camera.Recorder().Stop();
}

void BatchRecord::End()
{
    if (!IsRunning()) return;
    m_next.stop();
    if (m_makingFolder) m_makingFolder->Cancel();
    m_number = 0;
    m_camera.Recorder().SetBatch(false);
    emit Changed();
}

// One that the user stops counts as well: the next one follows.
void BatchRecord::OnRecordEnded(const RecordStatus& status)
{
    if (!IsRunning() || status.path != m_path) return; // that of a camera before may have taken longer
    ++m_done;
    if (m_done >= m_number || !status.error.isEmpty()) return End();
    m_next.start(std::chrono::seconds(m_pause));
    emit Changed();
}

int BatchRecord::PauseElapsed() const
{
    return m_next.isActive() ? (m_pause * 1000 - m_next.remainingTime()) / 1000 : 0;
}
