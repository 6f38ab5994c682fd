/*
 * Plays a video in a window from the frames that a PlaybackFeed decodes ahead. The feed's callback
 * posts Poll, which shows frames until the next one isn't there or isn't due yet; then the feed or
 * the timer leads to another Poll. Steps and seeks go through Request, which lets one frame pass
 * whatever its time. RegisterPlayback makes such windows for video files, and AttachPlayback hands
 * the camera's calibration to windows as they open.
 */
#include "capture/playbackframe.h"

#include "capture/live/livestatus.h"
#include "capture/live/videoframe.h"
#include "capture/overlay/videooverlay.h"
#include "capture/playbacksource.h"
#include "capture/register.h"
#include "files/formats/savetypes.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/shell.h"
#include "view/stillimage.h"

#include <QFileInfo>
#include <QLabel>
#include <QPointer>
#include <QSlider>

namespace {

constexpr int64_t kSecond = 1'000'000;
constexpr int64_t kLate = kSecond / 5; // more than this isn't caught up with

// Fractions of a second are dropped: 3,665,900,000 gives 3665 seconds and so "1:01:05".
QString PlayedTime(int64_t time)
{
    const int64_t seconds = time / kSecond;
    return QStringLiteral("%1:%2:%3")
        .arg(seconds / 3600)
        .arg(seconds / 60 % 60, 2, 10, QLatin1Char('0'))
        .arg(seconds % 60, 2, 10, QLatin1Char('0'));
}

} // namespace

CPlaybackFrame::CPlaybackFrame(Shell& shell, std::shared_ptr<VideoFile> file, std::shared_ptr<TapList> taps,
                               VideoFrame first, QWidget* parent)
    : CPlayerFrame(WindowKind::Playback, shell,
                   new CScopeView(ViewKind::Playback, std::make_unique<PlaybackSource>(shell.GetServices())), parent),
      m_source(static_cast<PlaybackSource&>(View()->Source())), m_path(file->Path()), m_duration(file->Duration()),
      m_place(new QLabel), m_feed(file, std::move(taps), [self = QPointer(this), &jobs = shell.GetServices().jobs] {
          // This runs on the feed's thread, so it only posts. The window may be gone when the
          // job's turn comes, hence the test of the QPointer there.
          jobs.Post([self] {
              if (self) self->Poll();
          });
      })
{
    // Qt takes "[*]" in a window title as the place of its modified mark; doubled, one in a file
    // name shows as it is.
    setWindowTitle(QStringLiteral("%1 [%2]")
                       .arg(glossan_string("ids_video"), QFileInfo(m_path).fileName())
                       .replace(QLatin1String("[*]"), QLatin1String("[*][*]")));
    QSlider* slider = AddBar(int(std::min<int64_t>(m_duration / 1000, INT_MAX)), m_place);
    // Whole milliseconds lose fractions. At 33,366 microseconds a frame, the one at 66,732 stands
    // at 66: a step of 34 leads to 100,000, short of the next at 100,098, while 35 reaches it.
    const int nextFrame = int(file->FrameTime() / 1000) + 2; // what is less would lead back to the one that is shown
    slider->setSingleStep(std::max(nextFrame, slider->maximum() / 100));
    slider->setPageStep(std::max(1, slider->maximum() / 10));
    ApplyLiveInterpolation(shell, *View(), m_source.Display());
    m_timer.setSingleShot(true);
    m_timer.setTimerType(Qt::PreciseTimer);
    connect(&m_timer, &QTimer::timeout, this, &CPlaybackFrame::Poll);
    Show(first);
}

void CPlaybackFrame::Step(int frames)
{
    Play(false);
    // Only the sign of frames counts. Forwards, the request does nothing itself, as the next frame
    // of the feed is the one wanted.
    if (frames < 0)
        Request([this] { m_feed.Seek(m_time - 1); }); // when the frame before was seen
    else
        Request([] {});
}

void CPlaybackFrame::Seek(int64_t time)
{
    Request([this, time] { m_feed.Seek(time); });
}

// Where requests come faster than frames, as from a slider that is dragged, the newest waits for the frame before.
void CPlaybackFrame::Request(std::function<void()> request)
{
    if (m_awaiting) {
        m_pending = std::move(request);
        return;
    }
    m_awaiting = true;
    request();
    // The frame may be queued already, and a full feed doesn't call again, so nothing else would
    // fetch it.
    Poll();
}

void CPlaybackFrame::Play(bool on)
{
    if (on == m_playing) return;
    m_playing = on;
    // The clock starts anew at the shown frame, or the time spent paused would count as delay.
    PlayFrom(m_time);
    UpdateFreezeButton();
    const auto next = m_feed.Next();
    // ShowNext leaves the end marker in the queue, so playing again after the end finds it here
    // and starts over.
    if (on && next && !next->image) return Seek(0);
    Poll();
}

void CPlaybackFrame::PlayFrom(int64_t time)
{
    m_playedFrom = time;
    m_clock.start();
}

void CPlaybackFrame::Poll()
{
    Guarded([this] {
        try {
            while (ShowNext()) {
            }
        } catch (...) {
            // Without this reset, later requests would wait for a frame that never comes. It
            // precedes Play, which polls again; the feed throws an error only once, so that inner
            // Poll doesn't meet it.
            m_awaiting = false;
            m_pending = {};
            Play(false);
            throw;
        }
    });
}

// Shows the next frame if it is there and due.
bool CPlaybackFrame::ShowNext()
{
    const auto next = m_feed.Next();
    if (!next || !(m_awaiting || m_playing)) return false;
    const int64_t wait = next->time - Now();
    if (!m_awaiting && wait > 0) {
        // One more millisecond rounds up, so that the timer doesn't fire early: 15,400
        // microseconds become 16 ms.
        m_timer.start(int(std::min<int64_t>(wait / 1000 + 1, INT_MAX)));
        return false;
    }
    // Cleared before the pending request below, which would otherwise be put off again.
    const bool asked = std::exchange(m_awaiting, false);
    if (next->image) {
        m_feed.Drop();
        // A frame that is 150 ms late keeps the clock, and those after it follow without a wait
        // until it is caught up. At 300 ms the clock restarts from this frame instead.
        if (asked || wait < -kLate) PlayFrom(next->time);
        Show(*next);
    } else if (m_playing) {
        OnEnd();
    }
    if (const auto later = std::exchange(m_pending, {})) Request(later);
    // False for the end marker, which isn't dropped: the loop in Poll would meet it again without
    // end.
    return bool(next->image);
}

void CPlaybackFrame::OnEnd()
{
    // m_playing stays true here, so the video plays on after the seek.
    if (Loops()) return Seek(0);
    m_playing = false;
    UpdateFreezeButton();
}

void CPlaybackFrame::Show(const VideoFrame& frame)
{
    m_time = frame.time;
    m_source.Show(frame);
    if (const QString position = PositionText(); position != m_place->text()) {
        m_place->setText(position);
        if (GetShell().ActiveWindow() == this) GetShell().SetStatusText(kPositionField, position);
    }
    UpdatePlaybackSlider(int(std::min<int64_t>(m_time / 1000, INT_MAX)));
}

QString CPlaybackFrame::PositionText() const
{
    // Where frames go on past the duration that the file tells, the total grows with them.
    return PlayedTime(m_time) + QLatin1Char('/') + PlayedTime(std::max(m_time, m_duration));
}

void RegisterPlayback(CommandTable& table, std::shared_ptr<TapList> taps)
{
    const auto read = [taps](const QString& path) -> FileWindowRow::MakeWindow {
        auto file = std::make_shared<VideoFile>(path);
        VideoFrame first = *file->Next();
        // The first frame doesn't pass through the feed, so its taps run here.
        RunPlaybackTaps(*taps, first);
        return [file, taps, first](Shell& shell) {
            auto* frame = new CPlaybackFrame(shell, file, taps, first);
            frame->Play(true);
            return frame;
        };
    };
    table.Add(FileWindowRow{VideoExtensions(), read});
    table.Add(LayerRow{{WindowKind::Playback}, [](Shell& shell, CScopeView& view) {
                           auto& source = static_cast<PlaybackSource&>(view.Source());
                           view.AddLayer<VideoOverlay>(
                               shell, view, source.Taps(), [&source] { source.Refresh(); },
                               [&source] { return source.HasText(); });
                       }});
}

void AttachPlayback(Shell& shell, const LiveCamera& camera)
{
    const auto follow = [&camera](ChildWindow* window) {
        const WindowKind kind = window->Kind();
        if (kind != WindowKind::Playback && kind != WindowKind::Ser) return;
        ImageSource& source = window->View()->Source();
        const auto calibrate = [&camera, &source, kind] {
            if (kind == WindowKind::Playback)
                return static_cast<PlaybackSource&>(source).SetCalibration(camera.GetCalibration());
            auto& frames = static_cast<StillImage&>(source);
            frames.SetCalibrationScale(camera.GetCalibration().scale / frames.Info().capture.SensorRatio());
        };
        // With the source as context, the connection ends when the source goes, and the reference
        // to it isn't used afterwards.
        QObject::connect(&camera, &LiveCamera::CalibrationChanged, &source, calibrate);
        // The signal tells changes only; a new window needs the present calibration at once.
        calibrate();
    };
    QObject::connect(&shell.Events(), &ShellEvents::WindowOpened, &camera, follow);
}
