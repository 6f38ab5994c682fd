/*
 * Draws a cross and circles over a live view and lets the mouse drag their common centre. The menu
 * commands set the mode of the layer that the LayerRow attached to the view, and Paint draws
 * around Centre, which prefers the dragged pixel to the stored one. A press near the centre starts
 * a drag, moves change only m_dragged, and the release writes to the profile. The mode isn't
 * stored: a new layer starts with none.
 */
#include "view/frames/crosscircle.h"

#include "view/commands.h"
#include "view/scopeview.h"
#include "view/settings.h"
#include "view/shell.h"

#include <QPainter>

namespace {
// The default of -1 lies outside every picture, which Centre takes as the middle.
constexpr IntSetting kCentreX{"Settings", "ptxDrawCrossCircle", -1};
constexpr IntSetting kCentreY{"Settings", "ptyDrawCrossCircle", -1};
constexpr double kRadii[] = {1. / 32, 1. / 16, 1. / 8, 1. / 4}; // of the picture's shorter side
constexpr int kGripRadius = 10;                                 // on the screen

CrossCircleLayer* LayerOf(const Target& target)
{
    // Null without a view or without the layer; the commands also use this as their enabled test.
    return target.view ? target.view->FindLayer<CrossCircleLayer>() : nullptr;
}
} // namespace

CrossCircleLayer::CrossCircleLayer(CScopeView& view, Profile& profile)
    : ViewLayer(LayerOrder::Grid), m_view(view), m_profile(profile),
      m_stored(profile.Get(kCentreX), profile.Get(kCentreY))
{
}

void CrossCircleLayer::SetMode(Mode mode)
{
    m_mode = mode;
    emit Repaint();
}

QPointF CrossCircleLayer::Centre() const
{
    const QRect image(QPoint(), m_view.Source().Size());
    const QPoint pixel = m_dragged.value_or(m_stored);
    // The half leads to the middle of a pixel: a stored (100, 50) gives (100.5, 50.5). In a
    // picture of 640 x 480, (-1, -1) gives (320, 240).
    return image.contains(pixel) ? pixel + QPointF(0.5, 0.5) : QRectF(image).center();
}

void CrossCircleLayer::Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved)
{
    if (saved || m_mode == None || !m_view.HasImage()) return;
    const QRectF image = m_view.GetImageRect();
    const QPointF centre = map.ToClient(Centre());
    const int color = m_profile.Get(ViewSettings::kGridColor);
    // Red is in the lowest byte: 0x0080FF is red 255, green 128, blue 0.
    painter.setPen(QColor(color & 0xFF, color >> 8 & 0xFF, color >> 16));
    painter.setClipRect(image);
    if (m_mode & Cross) {
        painter.drawLine(QLineF(image.left(), centre.y(), image.right(), centre.y()));
        painter.drawLine(QLineF(centre.x(), image.top(), centre.x(), image.bottom()));
    }
    if (!(m_mode & Circle)) return;
    painter.setRenderHint(QPainter::Antialiasing);
    // Measured on the picture as shown, so the circles grow with the zoom: a shorter side of 800
    // gives radii of 25, 50, 100 and 200.
    const double side = std::min(image.width(), image.height());
    for (const double radius : kRadii)
        painter.drawEllipse(centre, radius * side, radius * side);
}

bool CrossCircleLayer::IsAtCentre(const LayerMouse& mouse) const
{
    // Compared in screen pixels, so the grip is equally large at any zoom.
    return m_mode != None && m_view.HasImage() &&
           QLineF(m_view.Map().ToClient(Centre()), mouse.client).length() <= kGripRadius;
}

QPoint CrossCircleLayer::ClampOverlayToImage(QPointF point) const
{
    const QSize size = m_view.Source().Size();
    // In a width of 640, 700.3 becomes 639. The inner maximum keeps the upper bound from falling
    // below 0 for an empty picture.
    return {qBound(0, int(point.x()), std::max(0, size.width() - 1)),
            qBound(0, int(point.y()), std::max(0, size.height() - 1))};
}

void CrossCircleLayer::StoreCentre(QPoint pixel)
{
    m_stored = pixel;
    m_profile.Set(kCentreX, pixel.x());
    m_profile.Set(kCentreY, pixel.y());
    emit Repaint();
}

bool CrossCircleLayer::MousePress(const LayerMouse& mouse)
{
    if (mouse.button != Qt::LeftButton || !IsAtCentre(mouse)) return false;
    // Starts from the stored pixel, not from the mouse, so a click without a move changes nothing
    // and a centre in the middle stays there.
    m_dragged = m_stored;
    return true;
}

bool CrossCircleLayer::MouseMove(const LayerMouse& mouse)
{
    if (!m_dragged) return false;
    m_dragged = ClampOverlayToImage(mouse.image);
    emit Repaint();
    return true;
}

bool CrossCircleLayer::MouseRelease(const LayerMouse&)
{
    const auto dropped = std::exchange(m_dragged, std::nullopt);
    if (dropped) StoreCentre(*dropped);
    return dropped.has_value();
}

bool CrossCircleLayer::MouseDoubleClick(const LayerMouse& mouse)
{
    if (!IsAtCentre(mouse)) return false;
    StoreCentre({-1, -1});
    return true;
}

std::optional<QCursor> CrossCircleLayer::Cursor(const LayerMouse& mouse)
{
    return m_dragged || IsAtCentre(mouse) ? std::optional<QCursor>(Qt::SizeAllCursor) : std::nullopt;
}

void CrossCircleLayer::Abort()
{
    // m_stored was not touched during the drag, so the centre returns to where it was.
    m_dragged.reset();
    emit Repaint();
}

void RegisterCrossCircle(CommandTable& table)
{
    constexpr int kFirstCommand = 33080;
    // The index is the value of Mode as well as the offset of the command number, so the order
    // must match the enum.
    constexpr const char* kTexts[] = {"ids_gridnone", "ids_reticlecross", "ids_reticlecircle", "ids_reticleboth"};
    table.Add(MenuRow{"view.reticle", "ids_menureticle", 215, "view", Editions::Astronomy});
    for (int mode = 0; mode < int(std::size(kTexts)); ++mode)
        table.Add(Command{
            .id = {CommandOwner::View, kFirstCommand + mode},
            .text = kTexts[mode],
            .menu = "view.reticle",
            .order = 100 + mode,
            .windows = {WindowKind::Live},
            .run = [mode](const Target& target) { LayerOf(target)->SetMode(CrossCircleLayer::Mode(mode)); },
            .enabled = LayerOf,
            .checked = [mode](const Target& target) { return LayerOf(target) && LayerOf(target)->GetMode() == mode; },
            .editions = Editions::Astronomy});
    table.Add(LayerRow{{WindowKind::Live}, [](Shell& shell, CScopeView& view) {
                           Services& services = shell.GetServices();
                           // A LayerRow has no edition that the table could filter by, so it is
                           // checked here.
                           if (services.Astronomy()) view.AddLayer<CrossCircleLayer>(view, services.profile);
                       }});
}
