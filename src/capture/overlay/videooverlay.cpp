/*
 * Draws marker, watermark and corner text into the frames of a camera or a played video. The
 * settings, the watermark and the view's state are gathered by UpdateLiveScaleBar into a Scene
 * that is never changed afterwards, only replaced. For each frame a tap fetches the current Scene
 * under the mutex and hands it to its own Painter, which blends cached stamps into the image.
 * Whoever changes a member that goes into the Scene must therefore call UpdateLiveScaleBar, or the
 * taps go on drawing the old state.
 */
#include "capture/overlay/videooverlay.h"

#include "base/text.h"
#include "capture/overlay/markerfigure.h"
#include "platform/glossan/glossan.h"
#include "view/ruler.h"
#include "view/scopeview.h"
#include "view/shell.h"

#include <QKeyEvent>
#include <QPainter>

namespace {

// The separate stills that are cut to a region afterwards, by their size.
std::vector<std::pair<QSize, QRect>> StillParts(const LiveCamera* camera)
{
    std::vector<std::pair<QSize, QRect>> parts;
    if (!camera) return parts;
    for (int index = 0; const QSize resolution : camera->Model().stills) {
        const LiveGeometry whole = camera->Geometry().OfStill(resolution);
        LiveGeometry kept = whole;
        // The index has to advance for resolutions without a region too, because DefaultStillRoi
        // goes by the position in the list of stills.
        kept.roi = camera->DefaultStillRoi(index++);
        const QRectF part(QPointF(), kept.GetLiveImageSize());
        if (kept.RoiOn()) parts.emplace_back(whole.GetLiveImageSize(), kept.TransformTo(whole).mapRect(part).toRect());
    }
    return parts;
}

} // namespace

// The work of one tap. It paints a stamp anew only when that would look different.
class VideoOverlay::Painter {
public:
    explicit Painter(TapPicture kind) : m_isStill(kind == TapPicture::Still) {}
    void DrawMarks(const Scene& scene, PackedDib& image);
    void DrawText(const Scene& scene, PackedDib& image, double clarity);

private:
    // All that the painted marks depend on. DrawMarks compares it to decide whether the stamp
    // still holds, so a new input to the painting must be added here, or changes to it won't show.
    struct Marks {
        MarkerGeometry marker;
        Watermark watermark;
        QRect area;
        double tick = 0, scale = 0;
        bool operator==(const Marks&) const = default;
    };
    QRect AreaOf(const Scene& scene, const PackedDib& image) const;

    bool m_isStill;
    // Starts with an empty area, which differs from that of any picture with pixels, so the first
    // frame always gets its stamp painted.
    Marks m_marks;
    CornerText m_text;
    Stamp m_marksStamp, m_textStamp;
};

QRect VideoOverlay::Painter::AreaOf(const Scene& scene, const PackedDib& image) const
{
    const QSize size(image.Width(), image.Height());
    // A still that will be cut later gets its marks and text laid out within the part that
    // remains; otherwise the cut could take them away. Stills are recognised by their size alone,
    // and the first match counts.
    for (const auto& [still, part] : scene.stillParts)
        if (m_isStill && still == size) return part;
    return {QPoint(), size};
}

void VideoOverlay::Painter::DrawMarks(const Scene& scene, PackedDib& image)
{
    if (!scene.HasMarks()) return;
    const LiveGeometry geometry = scene.context.GeometryOf(image);
    // The scene's tick is in sensor pixels and is converted here to those of this picture. Without
    // graduation it is set to 0, so that zooming, which changes the tick, doesn't cause the stamp
    // to be painted anew.
    const Marks marks{scene.marker, scene.watermark, AreaOf(scene, image),
                      scene.marker.graduated ? scene.tick * geometry.ScaleOfSensor() : 0,
                      scene.context.calibration.ScaleOf(geometry)};
    if (marks != m_marks) {
        QImage canvas = TransparentImage(marks.area.size());
        QPainter painter(&canvas);
        PaintWatermark(painter, marks.watermark, canvas.size(), marks.scale);
        PaintMarker(painter, marks.marker, canvas.size(), marks.tick);
        painter.end();
        m_marksStamp = Stamp(canvas, marks.area.topLeft());
        m_marks = marks;
    }
    m_marksStamp.BlendInto(image);
}

void VideoOverlay::Painter::DrawText(const Scene& scene, PackedDib& image, double clarity)
{
    const MarkerText& style = scene.text;
    if (!style.IsShown()) return;
    CornerText text;
    text.style = style;
    text.area = AreaOf(scene, image);
    text.date = OverlayDateText(style.dateFormat, QDateTime::currentDateTime());
    if (style.showClarity) text.clarity = scene.clarityLabel + QLatin1String(": ") + NumberToText(clarity, 1);

    const LiveGeometry geometry = scene.context.GeometryOf(image);
    const double scale = scene.context.calibration.ScaleOf(geometry);
    // An uncalibrated picture or a unit factor of 0 means no bar, and then no magnification
    // either.
    if (style.showScale && scale > 0 && scene.unit.factor > 0) {
        constexpr double kNarrowest = 320; // picture that has room for every bar of the factor 1
        // Live pictures of more than 768 rows get a longer bar, while narrow areas shorten it. At
        // 2048 x 1536 the factor is min(2, 6.4) = 2, so a bar of about 300 pixels is sought; in a
        // region 160 wide it is 0.5, for about 75 pixels.
        const double factor = m_isStill ? 1 : std::max(1.0, geometry.video.height() / 768.0);
        // Pixels per metre divided by units per metre: 2,000,000 pixels at 1,000,000 units make 2
        // pixels per unit.
        text.bar = ComputeLiveScaleBar(scale / scene.unit.factor, scene.unit,
                                       std::min(factor, text.area.width() / kNarrowest));
        if (style.showMagnification) text.magnification = scene.context.calibration.name;
    }
    // The clarity is compared as text with one decimal, so tiny changes from frame to frame don't
    // cost a repaint.
    if (text != m_text) {
        m_textStamp = PaintCornerText(text);
        m_text = text;
    }
    m_textStamp.BlendInto(image);
}

// The common part of both public ways to build an overlay. OnOverlayChanged makes the first Scene
// here, before either of them adds a tap; the taps use the Scene without a null test.
VideoOverlay::VideoOverlay(Shell& shell, CScopeView& view, LiveCamera* camera)
    : ViewLayer(LayerOrder::Indicators), m_shell(shell), m_view(view), m_camera(camera)
{
    connect(&shell.Events(), &ShellEvents::PreferencesChanged, this, &VideoOverlay::OnOverlayChanged);
    connect(&shell.GetRulerUnit(), &RulerUnit::Changed, this, &VideoOverlay::UpdateLiveScaleBar);
    OnOverlayChanged();
}

VideoOverlay::VideoOverlay(Shell& shell, CScopeView& view, TapList& taps, std::function<void()> refresh,
                           std::function<bool()> hasText)
    : VideoOverlay(shell, view, nullptr)
{
    AddTap(taps, TapPicture::Playback);
    m_refresh = std::move(refresh);
    m_hasText = std::move(hasText);
    // The scene made by the delegated constructor knew nothing of hasText, and refresh wasn't set
    // yet, so both take effect only with this second update.
    UpdateLiveScaleBar();
}

VideoOverlay::VideoOverlay(Shell& shell, CScopeView& view, LiveCamera& camera) : VideoOverlay(shell, view, &camera)
{
    connect(&camera, &LiveCamera::CalibrationChanged, this, &VideoOverlay::UpdateLiveScaleBar);
    connect(&camera, &LiveCamera::GeometryChanged, this, &VideoOverlay::UpdateLiveScaleBar);
    connect(&camera, &LiveCamera::StateChanged, this, &VideoOverlay::UpdateLiveScaleBar); // a still is about to come
    // A newly opened camera starts without a watermark; the null source also resets offset, angle
    // and reference size.
    connect(&camera, &LiveCamera::Opened, this, [this] { trelm_set_water(nullptr); });
    AddTap(*camera.Taps(), TapPicture::Live);
    AddTap(*camera.Taps(), TapPicture::Still);
    AddVideoOnlyTap(*camera.Taps());
}

VideoOverlay::~VideoOverlay()
{
    m_taps.clear(); // before what they use
}

void VideoOverlay::AddTap(TapList& taps, TapPicture kind)
{
    // Each tap owns its Painter, so the cached stamps aren't shared and need no lock. The lambda
    // is mutable because drawing updates that cache.
    m_taps.push_back(taps.Add(TapOrder::Overlay, kind, [this, painter = Painter(kind)](CameraFrame& frame) mutable {
        const auto scene = CurrentScene();
        const double clarity = scene->text.showClarity ? ClarityFactor(frame.image) : 0; // without the marks
        if (scene->marksInCaptures) painter.DrawMarks(*scene, frame.image);
        // Comes after the marks, so the text lies on top of them.
        painter.DrawText(*scene, frame.image, clarity);
    }));
}

void VideoOverlay::AddVideoOnlyTap(TapList& taps)
{
    const auto afterCaptures = [this, painter = Painter(TapPicture::Live)](CameraFrame& frame) mutable {
        const auto scene = CurrentScene();
        // The counterpart of the test in AddTap: marks that belong in captures are drawn there,
        // the others here.
        if (scene->marksInCaptures || !scene->HasMarks()) return;
        // The copy must be made before DrawMarks, which blends into frame.image itself.
        frame.unmarked = frame.image;
        painter.DrawMarks(*scene, frame.image);
    };
    m_taps.push_back(taps.Add(TapOrder::VideoOnly, TapPicture::Live, afterCaptures));
}

// A played video isn't recorded: marks that its captures are not to get need only be on the screen.
void VideoOverlay::Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved)
{
    // If the marks belong in captures, the tap has already put them into the picture, and painting
    // them here would draw them twice.
    if (saved || m_camera || m_marksInCaptures) return;
    const QSize size = m_view.Source().Size();
    // Moves first, then scales, so that the origin stays in view pixels: with origin (10, 20) and
    // scale 2, the picture's point (5, 5) lands on (20, 30). From here on all sizes are in picture
    // pixels.
    painter.translate(map.origin);
    painter.scale(map.scale, map.scale);
    painter.setClipRect(QRect(QPoint(), size), Qt::IntersectClip);
    PaintWatermark(painter, m_watermark, size, m_view.Source().Scale());
    PaintMarker(painter, m_marker, size, m_marker.graduated ? CurrentScene()->tick : 0);
}

std::shared_ptr<const VideoOverlay::Scene> VideoOverlay::CurrentScene() const
{
    // The lock covers only the copying of the pointer. The caller's share keeps the scene alive
    // until its frame is done, even if a new one is set meanwhile.
    std::lock_guard lock(m_mutex);
    return m_scene;
}

// Reads marker and text anew from the profile. The watermark isn't among these settings and stays
// as it is.
void VideoOverlay::OnOverlayChanged()
{
    const Profile& profile = m_shell.GetServices().profile;
    m_marker = marker_get_geo(profile);
    m_text = marker_get_txt(profile);
    m_marksInCaptures = marker_get_captureafter(profile);
    UpdateLiveScaleBar();
}

// With a camera, changes of size arrive through its GeometryChanged signal instead.
void VideoOverlay::OnSourceChanged(SourceChange change)
{
    // The rulers have other ticks now.
    if (change == SourceChange::Calibration || (change == SourceChange::Size && !m_camera)) UpdateLiveScaleBar();
}

void VideoOverlay::OnViewChanged()
{
    // Views can change often, so a new scene is made only if the distance of the ticks has
    // changed.
    if (const auto scene = CurrentScene(); Tick(scene->context) != scene->tick) UpdateLiveScaleBar();
}

// A played video counts as a sensor that is read whole.
CaptureContext VideoOverlay::Context() const
{
    if (m_camera) return m_camera->Context();
    const QSize size = m_view.Source().Size();
    CaptureContext context = MakeCaptureContext(m_shell.GetServices());
    context.geometries = {{.sensor = size, .video = size}};
    context.calibration = {m_view.Source().Scale(), m_view.CalibrationName()};
    return context;
}

double VideoOverlay::Tick(const CaptureContext& context) const
{
    const double shown = context.geometries.empty() ? 0 : context.geometries.front().ScaleOfSensor();
    // The distance between ruler ticks in sensor pixels, so that it fits pictures of every
    // resolution. 100 pixels at a scale of 0.5 give 200, which DrawMarks turns into 200 pixels at
    // scale 1. Without a geometry or an image it is 0, which also avoids a division by zero.
    return shown > 0 && m_view.HasImage() ? ComputeRulerTicks(m_view, m_shell.GetRulerUnit()).distance / shown : 0;
}

// The taps work out bar and ticks for each picture, so those are right also for frames under way during a change.
void VideoOverlay::UpdateLiveScaleBar()
{
    const RulerUnit& unit = m_shell.GetRulerUnit();
    const CaptureContext context = Context();
    // Built in full before the lock is taken, so a tap waits only for the exchange of the pointer.
    // Astronomy gets a unit factor of 0, which DrawText takes as no bar. While hasText returns
    // true, a default MarkerText replaces the user's.
    auto scene = std::make_shared<const Scene>(
        Scene{.marker = m_marker,
              .text = m_hasText && m_hasText() ? MarkerText() : m_text,
              .watermark = m_watermark,
              .marksInCaptures = m_marksInCaptures,
              .context = context,
              .unit = {m_shell.GetServices().Astronomy() ? 0 : unit.Factor(), unit.Name(), unit.Gap()},
              .tick = Tick(context),
              .clarityLabel = glossan_string("ids_clarityfactor"),
              .stillParts = StillParts(m_camera)});
    {
        std::lock_guard lock(m_mutex);
        m_scene = std::move(scene);
    }
    // Called after the lock is released, because a refresh that draws at once needs the mutex in
    // CurrentScene.
    if (m_refresh) m_refresh();
}

void VideoOverlay::trelm_set_water(std::shared_ptr<const WatermarkSource> source)
{
    // Only a source with the same path keeps offset and angle. Any other, null included, starts at
    // offset 0 and angle 0, with the present picture size as its reference.
    if (source && trelm_water_can() && source->path == WatermarkPath())
        m_watermark.source = std::move(source); // it stays where the user has moved it
    else
        m_watermark = {
            std::move(source), m_camera ? m_camera->Geometry().GetLiveImageSize() : m_view.Source().Size(), {}, 0};
    UpdateLiveScaleBar();
}

// Adds to the offset and returns the new one. A null point only reads it and builds no scene.
QPoint VideoOverlay::trelm_water_move(QPoint by)
{
    m_watermark.offset += by;
    if (!by.isNull()) UpdateLiveScaleBar();
    return m_watermark.offset;
}

int VideoOverlay::trelm_water_rotate(int by)
{
    constexpr int kTurn = 360'000;
    // The remainder keeps the sign in C++, hence the second step: from 0, a turn by -100 gives
    // -100, then 359,900. The angle, in thousandths of a degree, thus stays within 0 to 359,999.
    m_watermark.angle = ((m_watermark.angle + by) % kTurn + kTurn) % kTurn;
    if (by != 0) UpdateLiveScaleBar();
    return m_watermark.angle;
}

QString VideoOverlay::PositionText() const
{
    return glossan_string("ids_videomarker",
                          {QString::number(m_marker.xOffset), QString::number(m_marker.yOffset),
                           QString::number(m_watermark.offset.x()), QString::number(m_watermark.offset.y()),
                           NumberToText(m_watermark.angle / 1000.0, 1)});
}

bool VideoOverlay::KeyPress(QKeyEvent* event)
{
    // Each key either moves or turns and leaves the other value at zero, so one key press rebuilds
    // the scene at most once.
    constexpr struct {
        Qt::Key key;
        QPoint move;
        int turn;
    } kKeys[] = {{Qt::Key_Left, {-1, 0}, 0}, {Qt::Key_Right, {1, 0}, 0}, {Qt::Key_Up, {0, -1}, 0},
                 {Qt::Key_Down, {0, 1}, 0},  {Qt::Key_Home, {}, -100},   {Qt::Key_End, {}, 100}};
    if (!trelm_water_can() || !event->modifiers().testFlag(Qt::ControlModifier)) return false;
    // Ctrl with an arrow moves by 1 pixel, with Home or End it turns by 0.1 degree; Shift as well
    // makes that 10 pixels or 1 degree.
    const int steps = event->modifiers().testFlag(Qt::ShiftModifier) ? 10 : 1;
    for (const auto& row : kKeys) {
        if (row.key != event->key()) continue;
        trelm_water_move(row.move * steps);
        trelm_water_rotate(row.turn * steps);
        m_shell.UpdateCommandUi();
        return true;
    }
    return false;
}
