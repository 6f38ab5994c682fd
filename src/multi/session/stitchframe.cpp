#include "multi/session/stitchframe.h"

#include "base/text.h"
#include "image/display.h"
#include "multi/session/settings.h"
#include "platform/glossan/glossan.h"

#include <QPainter>

namespace {

class CStitchView : public SessionSource {
public:
    CStitchView(const Profile& profile, const LiveCamera& camera)
        : SessionSource(profile.Get(LiveStitchSettings::kCalibrated), camera), m_profile(profile),
          m_session(sebrinox_stitch_newV3(camera.Geometry().GetLiveImageSize(),
                                          {StitchBackground(profile.Get(LiveStitchSettings::kBackground)),
                                           profile.Get(LiveStitchSettings::kPrecision),
                                           profile.Get(LiveStitchSettings::kThreshold)})),
          m_status(m_session->Status())
    {
    }

    QSize Size() const override { return m_status.canvas.size(); }
    PackedDib Copy(CaptureInfo*) const override { return {}; } // the canvas is no image before it is finished
    LiveSession& Session() override { return *m_session; }
    PackedDib Result() override { return m_session->Panorama(m_profile.Get(LiveStitchSettings::kAutoCrop)); }
    const StitchStatus& Status() const { return m_status; }

    void Paint(QPainter& painter, const ViewMap& map, const QRectF& clip) override
    {
        const QRect whole(QPoint(), Size()), visible = map.ToImage(QRectF(painter.window())).toAlignedRect() & whole;
        if (visible.isEmpty()) return;
        // Whole steps, so that the pixels that are read stand for the same length across and down.
        const int step = std::max(1, int(1 / (map.scale * painter.device()->devicePixelRatioF())));
        if (!m_read.contains(visible) || step != m_step) Read(visible, step);
        painter.save();
        painter.setClipRect(map.ToClient(QRectF(whole)), Qt::IntersectClip);
        PaintImage(painter, {map.scale * step, map.ToClient(QPointF(m_read.topLeft()))}, clip, m_display,
                   m_read.size() / step);
        painter.restore();
    }

    void RequestRedraw() override
    {
        const StitchStatus before = std::exchange(m_status, m_session->Status());
        if (m_status.version != before.version || m_status.canvas != before.canvas) m_read = {};
        if (m_status.canvas != before.canvas) {
            const QPoint shift = before.canvas.topLeft() - m_status.canvas.topLeft();
            emit Changed(SourceChange::Size);
            emit Moved(QTransform::fromTranslate(shift.x(), shift.y()));
        }
        emit Changed(SourceChange::Pixels);
    }

private:
    // What is visible and half a frame around it, so that following the frame seldom needs more.
    void Read(const QRect& visible, int step)
    {
        const QSize margin = m_session->FrameSize().boundedTo(visible.size()) / 2;
        const QRect region = visible.adjusted(-margin.width(), -margin.height(), margin.width(), margin.height()) &
                             QRect(QPoint(), Size());
        const QPoint first(region.left() / step, region.top() / step);
        const QRect reduced(first, QPoint(region.right() / step, region.bottom() / step));
        const QRect read(first * step, reduced.size() * step);
        m_display.SetImage(
            m_session->sebrinox_stitch_readdata(read.translated(m_status.canvas.topLeft()), reduced.size()));
        m_read = read;
        m_step = step;
    }

    const Profile& m_profile;
    const std::unique_ptr<LiveStitchSession> m_session;
    StitchStatus m_status;
    DisplayImage m_display;
    QRect m_read; // what the display holds of the canvas
    int m_step = 1;
};

class FrameLayer : public SessionLayer {
public:
    explicit FrameLayer(CStitchFrame& frame) : SessionLayer(frame), m_stitch(frame) {}

    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override
    {
        if (saved) return;
        const QRectF rect = map.ToClient(QRectF(m_stitch.FrameRect()));
        m_frame.PaintCamera(painter, rect);
        const StitchStatus& status = m_stitch.Status();
        const QColor color = QualityColor(status.quality);
        if (!color.isValid()) return;
        painter.setPen(QPen(color, 2));
        painter.drawRect(rect.adjusted(-1, -1, 1, 1));
        if (status.percentage > 0)
            PaintText(painter, rect, 0, color,
                      QStringLiteral("%1: %2%").arg(glossan_string("ids_srp"), NumberToText(status.percentage, 1)));
        if (status.expanding) PaintText(painter, rect, 1, Qt::red, glossan_string("ids_stitchexpand"));
    }

private:
    // Lines count upwards from the frame. The dark ground keeps them readable on a bright slide.
    static void PaintText(QPainter& painter, const QRectF& frame, int line, const QColor& color, const QString& text)
    {
        const QFontMetrics metrics = painter.fontMetrics();
        const QRectF box(frame.left() - 2, frame.top() - 2 - (line + 1) * metrics.height(),
                         metrics.horizontalAdvance(text) + 8, metrics.height());
        painter.fillRect(box, QColor(0, 0, 0, 160));
        painter.setPen(color);
        painter.drawText(box, Qt::AlignCenter, text);
    }

    CStitchFrame& m_stitch;
};

} // namespace

CStitchFrame::CStitchFrame(Shell& shell, LiveCamera& camera, int number)
    : SessionFrame(WindowKind::Stitch, shell, camera,
                   std::make_unique<CStitchView>(shell.GetServices().profile, camera),
                   glossan_string("ids_stitch") + QString::number(number)),
      m_keepCentred(shell.GetServices().profile.Get(LiveStitchSettings::kKeepCentred))
{
    View()->AddLayer<FrameLayer>(*this);
    connect(&Source(), &ImageSource::Changed, this, &CStitchFrame::OnSourceChanged);
}

const StitchStatus& CStitchFrame::Status()
{
    return static_cast<CStitchView&>(Source()).Status();
}

QRect CStitchFrame::FrameRect()
{
    return {Status().frame - Status().canvas.topLeft(), Source().Session().FrameSize()};
}

// The view has no size before it is shown.
void CStitchFrame::showEvent(QShowEvent* event)
{
    SessionFrame::showEvent(event);
    if (std::exchange(m_wasShown, true)) return;
    QTimer::singleShot(0, this, [this] {
        View()->SetZoomRatio(Zoom::Fit(FrameRect().size() * 2, View()->viewport()->size() * devicePixelRatioF()));
        View()->ScrollTo(QRectF(FrameRect()).center());
    });
}

void CStitchFrame::OnSourceChanged(SourceChange change)
{
    if (change != SourceChange::Pixels) return;
    const QPoint moved = Status().frame - m_anchor;
    if (std::max(std::abs(moved.x()), std::abs(moved.y())) > (m_keepCentred ? 16 : 0)) FollowFrame();
    if (std::exchange(m_quality, Status().quality) != Status().quality) emit StateChanged();
}

void CStitchFrame::FollowFrame()
{
    const QRectF shown = View()->Map().ToImage(QRectF(View()->viewport()->rect())), frame = FrameRect();
    const auto centre = [this](double shownFrom, double shownTo, double from, double to) {
        const bool fits = to - from <= shownTo - shownFrom, hasLeft = from < shownFrom || to > shownTo;
        return fits && (m_keepCentred || hasLeft) ? (from + to) / 2 : (shownFrom + shownTo) / 2;
    };
    const QPointF target(centre(shown.left(), shown.right(), frame.left(), frame.right()),
                         centre(shown.top(), shown.bottom(), frame.top(), frame.bottom()));
    if (target == shown.center()) return;
    m_anchor = Status().frame;
    View()->ScrollTo(target);
}

QColor QualityColor(StitchQuality quality)
{
    switch (quality) {
    case StitchQuality::None:
        return {};
    case StitchQuality::Good:
        return Qt::green;
    case StitchQuality::Lost:
        return Qt::red;
    default:
        return Qt::yellow;
    }
}
