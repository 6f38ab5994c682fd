#include "capture/timelapse.h"

#include "base/audit.h"
#include "platform/glossan/glossan.h"
#include "view/save.h"
#include "view/shell.h"

using namespace Qt::StringLiterals;

void ShotTaker::See(const CameraFrame& frame)
{
    if (IsDone() || !IsTime(frame.timestamp)) return;
    Shot shot{.series = m_series, .image = frame.image, .taken = QDateTime::currentDateTime()};
    {
        std::lock_guard lock(m_mutex);
        shot.capture = m_camera;
    }
    DescribeFrame(shot.capture, frame);
    const bool accepted = m_queue.Add(std::move(shot));
    std::lock_guard lock(m_mutex);
    ++(accepted ? m_counts.taken : m_counts.missed);
}

// Shots keep to the beat of the first one. A camera that is slower gives every frame.
bool ShotTaker::IsTime(uint64_t timestamp)
{
    if (m_settings.everyFrame) return true;
    const uint64_t interval = uint64_t(m_settings.interval) * 1'000'000;
    if (!m_next) m_next = timestamp;
    if (timestamp < *m_next) return false;
    *m_next += ((timestamp - *m_next) / interval + 1) * interval;
    return true;
}

void ShotTaker::SetCamera(const CaptureInfo& camera)
{
    std::lock_guard lock(m_mutex);
    m_camera = camera;
}

ShotTaker::Counts ShotTaker::GetCounts() const
{
    std::lock_guard lock(m_mutex);
    return m_counts;
}

Timelapse::Timelapse(Shell& shell, LiveCamera& camera) : QObject(shell.Window()), m_shell(shell), m_camera(camera)
{
    connect(&camera, &LiveCamera::Closed, this, &Timelapse::Stop);
    connect(&camera, &LiveCamera::OptionChanged, this, &Timelapse::DescribeCamera);
    connect(&camera, &LiveCamera::GeometryChanged, this, &Timelapse::DescribeCamera);
    connect(&m_clock, &QTimer::timeout, this, &Timelapse::Look);
}

void Timelapse::Start(const TimeLapseSettings& settings, std::shared_ptr<ShotSeries> series)
{
    if (IsRunning() || !m_camera.IsOpen()) return;
    WriteAuditLog("ids_tl", series->name.folder);
    m_taker = std::make_unique<ShotTaker>(m_queue, settings, std::move(series));
    m_taker->SetCamera(m_camera.Describe({}));
    m_tap = trelm_add_tap(m_camera.Handle(), TapOrder::Capture,
                          [taker = m_taker.get()](const CameraFrame& frame) { taker->See(frame); });
    m_camera.SetState(CameraState::TimeLapse, true);
    m_clock.start(200);
}

void Timelapse::Stop()
{
    if (!IsRunning()) return;
    m_tap.reset();
    m_camera.SetState(CameraState::TimeLapse, false);
    WriteAuditLog("ids_tlstop", u"tl"_s);
    Look();
}

void Timelapse::DescribeCamera()
{
    if (IsRunning()) m_taker->SetCamera(m_camera.Describe({}));
}

void Timelapse::Look()
{
    constexpr int kHopeless = 10; // a network folder may be away for a moment, a full disk stays full
    const ShotCounts counts = m_queue.GetCounts(m_taker->Series());
    if (IsRunning() && (m_taker->IsDone() || counts.failedInRow >= kHopeless)) return Stop();
    if (IsRunning() || counts.waiting > 0) {
        const bool fieldIsFree = !(m_camera.State() & Recording);
        if (fieldIsFree) m_shell.SetStatusText(SaveNoticeField, StatusText());
        return;
    }
    m_clock.stop();
    ShowNotice(m_shell, glossan_string("ids_tlended", {QString::number(counts.saved), m_taker->Series().name.folder}));
}

QString Timelapse::StatusText() const
{
    const auto [taken, missed] = m_taker->GetCounts();
    const ShotCounts counts = m_queue.GetCounts(m_taker->Series());
    const int shots = m_taker->Settings().shots;
    const auto part = [](const char* key, int number) { return glossan_string(key, {QString::number(number)}); };
    QStringList parts;
    if (!IsRunning())
        parts << part("ids_tlsaving", counts.waiting);
    else if (shots > 0)
        parts << part("ids_tlleft", shots - taken);
    else
        parts << part("ids_tlsaved", counts.saved);
    if (missed > 0) parts << part("ids_tlmissed", missed);
    return glossan_string("ids_tl") + ": "_L1 + parts.join("; "_L1);
}
