/*
 * Shows in the status bar how much of a long exposure has passed. A timer calls Poll every 100 ms;
 * a new frame number restarts the stopwatch, and FrameWait turns the elapsed time into text and
 * percent. The progress is thus measured from when a poll noticed the last frame, and isn't asked
 * of the camera.
 */
#include "capture/live/exposureprogress.h"

#include "base/text.h"
#include "platform/glossan/glossan.h"
#include "platform/sarnix/exposurefactor.h"
#include "view/shell.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int64_t kTenth = 100'000; // of a second, in microseconds
constexpr int64_t kLong = 30;       // tenths from which on it is worth telling

// Both times of a progress have the same parts: those that the longer one needs.
QString Clock(int64_t tenths, int64_t longestTenths)
{
    const auto two = [](int64_t number) { return u"%1"_s.arg(number, 2, 10, '0'_L1); };
    // For example, 754 tenths of at most 1200: the longest is 120 seconds, so minutes are shown
    // without a leading zero, as 1:15 and then the 4 tenths.
    const int64_t seconds = tenths / 10, longest = longestTenths / 10;
    QString text;
    if (longest >= 3600)
        text = u"%1:%2:%3"_s.arg(seconds / 3600).arg(two(seconds / 60 % 60), two(seconds % 60));
    else if (longest >= 60)
        text = (longest >= 600 ? two(seconds / 60) : QString::number(seconds / 60)) + u':' + two(seconds % 60);
    else
        text = longest >= 10 ? two(seconds) : QString::number(seconds);
    return text + DecimalSeparator() + QString::number(tenths % 10);
}

} // namespace

bool FrameWait::IsLong() const
{
    // Whole tenths are counted before multiplying: 2.95 seconds give 29 and are too short, twice
    // 1.5 seconds give 15 * 2 = 30 and are enough.
    return microseconds / kTenth * factor >= kLong;
}

int FrameWait::Percent(int64_t elapsed) const
{
    // IsLong also keeps the divisor from being zero. After 2 of twice 1.5 seconds this is 20 * 100
    // / 30 = 66. A late frame leaves it at 100.
    return IsLong() ? int(std::min<int64_t>(100, elapsed / kTenth * 100 / (microseconds / kTenth * factor))) : 0;
}

QString FrameWait::Text(int64_t elapsed) const
{
    if (!IsLong()) return {};
    // Runs on through all exposures of the factor, up to their sum, while the whole is written as
    // a product.
    const int64_t one = microseconds / kTenth, done = std::min(elapsed / kTenth, one * factor);
    QString whole = Clock(one, one);
    if (factor > 1) whole = u"(%1 %2 %3)"_s.arg(whole, glossan_string("ids_mul")).arg(factor);
    return u"%1: %2%; %3 / %4"_s.arg(glossan_string(isDelay ? "ids_delay" : "ids_exposure"))
        .arg(Percent(elapsed))
        .arg(Clock(done, one), whole);
}

int ExposureFactor(const LiveCamera& camera)
{
    auto* exposures = camera.Query<IExposureFactor>();
    // Cameras without this interface, and factors below 1, count as a single exposure.
    return exposures ? std::max(1, exposures->get_ExposureFactor()) : 1;
}

ExposureProgress::ExposureProgress(Shell& shell, LiveCamera& camera) : m_shell(shell), m_camera(camera)
{
    shell.SetStatusText(kExposureField, {}); // of the window before
    connect(&m_clock, &QTimer::timeout, this, &ExposureProgress::Poll);
    m_clock.start(100);
}

void ExposureProgress::Poll()
{
    const FrameWait wait{m_camera.Get(CameraOptionCode::ExposureTime), ExposureFactor(m_camera)};
    // With a trigger, the time since the last frame tells nothing about the next. The stopwatch is
    // made invalid, so a later long wait begins at zero.
    if (!wait.IsLong() || m_camera.Get(CameraOptionCode::TriggerMode) != 0) {
        m_since.invalidate();
        return Show({}, 0);
    }
    // Frames that nobody looks at, because the picture is frozen, count too.
    uint32_t number = 0;
    if (const auto last = m_camera.GrabFrame()) number = last->number;
    // Any other number restarts it, also a lower one after the camera has begun to count anew.
    if (!m_since.isValid() || std::exchange(m_frame, number) != number) m_since.start();
    const int64_t elapsed = m_since.nsecsElapsed() / 1000;
    Show(wait.Text(elapsed), wait.Percent(elapsed));
}

void ExposureProgress::Show(const QString& text, int percent)
{
    // Comparing the text is enough, because it contains the percentage; the status bar is left
    // alone while nothing changes.
    if (std::exchange(m_text, text) != text) m_shell.SetStatusProgress(kExposureField, text, percent);
}
