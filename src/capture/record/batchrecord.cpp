#include "capture/record/batchrecord.h"

#include "files/formats/naming.h"

BatchRecord::BatchRecord(Naming& naming, LiveCamera& camera) : m_naming(naming), m_camera(camera)
{
    m_next.setSingleShot(true);
    connect(&m_next, &QTimer::timeout, this, [this] { Guarded([this] { Record(); }); });
    connect(&camera, &LiveCamera::RecordEnded, this, &BatchRecord::OnRecordEnded);
    connect(&camera, &LiveCamera::Closed, this, &BatchRecord::End);
}

void BatchRecord::Start(int number, int pause)
{
    if (IsRunning() || !m_camera.IsOpen()) return;
    m_number = number;
    m_pause = pause;
    m_done = 0;
    m_camera.SetBatchRecording(true);
    Record();
}

void BatchRecord::Record()
{
    try {
        const auto file = m_naming.MakeRecordFilePath({});
        m_camera.Record(file->path, file->limitTime, file->limitFrame);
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
    Record();
}

void BatchRecord::Stop()
{
    End();
    m_camera.StopRecord();
}

void BatchRecord::End()
{
    if (!IsRunning()) return;
    m_next.stop();
    m_number = 0;
    m_camera.SetBatchRecording(false);
    emit Changed();
}

// One that the user stops counts as well: the next one follows.
void BatchRecord::OnRecordEnded(const RecordStatus& status)
{
    if (!IsRunning()) return;
    ++m_done;
    if (m_done >= m_number || !status.error.isEmpty()) return End();
    m_next.start(std::chrono::seconds(m_pause));
    emit Changed();
}

int BatchRecord::PauseElapsed() const
{
    return m_next.isActive() ? (m_pause * 1000 - m_next.remainingTime()) / 1000 : 0;
}
