/*
 * Paints a dark rounded sign at the top left of the live picture, with a red dot and the elapsed
 * time while recording, and words when the picture is frozen or frames stay away. The state is
 * asked of camera and source at each painting, and nothing is drawn when there is nothing to tell
 * or when the picture is being saved.
 */
#include "capture/live/liveindicators.h"

#include "capture/live/exposureprogress.h"
#include "capture/live/liverecorder.h"
#include "capture/live/livesource.h"
#include "capture/live/livestatus.h"
#include "platform/glossan/glossan.h"

#include <QPainter>

// Whether a frame should have come long ago.
static bool IsSilent(const LiveCamera& camera)
{
    // The exposure counts twice on top of this: at 10 s and a factor of 1, silence is reported
    // after 25 s.
    constexpr double kUsual = 5; // seconds within which cameras begin
    if (camera.Get(CameraOptionCode::TriggerMode) || camera.State() & TakingStill) return false;
    const double exposure = double(camera.Get(CameraOptionCode::ExposureTime)) / 1e6 * ExposureFactor(camera);
    return camera.Silence() > kUsual + 2 * exposure;
}

void LiveIndicators::Paint(QPainter& painter, const ViewMap&, const ExportOptions* saved)
{
    if (saved) return;
    std::optional<RecordStatus> record;
    // Asked once, so that the dot and the time come from the same status. Both go away as soon as
    // the recording is only being saved.
    if (m_camera.State() & Recording) record = m_camera.Recorder().Status();
    const bool recording = record && !record->saving;
    QStringList words;
    if (recording) words << TimeText(int(record->seconds));
    if (m_source.IsFrozen()) words << glossan_string("ids_frozen");
    if (IsSilent(m_camera)) words << glossan_string("ids_nopicture");
    if (words.isEmpty()) return;
    const QString text = words.join(QStringLiteral("   "));

    const QFontMetrics metrics(painter.font());
    // Everything scales with the font: a height of 16 gives a dot of 10, a gap of 8 and a sign 28
    // high.
    const int unit = metrics.height(), dot = recording ? unit * 2 / 3 : 0, gap = recording ? unit / 2 : 0;
    const QRect sign(unit, unit, metrics.horizontalAdvance(text) + dot + gap + unit * 3 / 2, unit * 7 / 4);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0, 0, 0, 150)); // readable on every picture
    painter.drawRoundedRect(sign, sign.height() / 2.0, sign.height() / 2.0);
    painter.setBrush(QColor(224, 64, 56));
    if (recording)
        painter.drawEllipse(QRectF(sign.x() + unit * 3 / 4.0, sign.center().y() + 0.5 - dot / 2.0, dot, dot));
    painter.setPen(Qt::white);
    painter.drawText(sign.adjusted(unit * 3 / 4 + dot + gap, 0, 0, 0), Qt::AlignVCenter | Qt::AlignLeft, text);
}
