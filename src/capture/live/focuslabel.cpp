#include "capture/live/focuslabel.h"

#include "base/failure.h"
#include "capture/live/focusstatus.h"
#include "image/convert.h"
#include "platform/sarnix/lens.h"

#include <QRgb>

using namespace Qt::StringLiterals;

// Asked with each repaint, so a lens that doesn't answer is no reason for a message.
static bool FocusesByItself(ILens* lens)
{
    try {
        const LensAfMode mode = lens ? lens->get_LensAfMode() : LensAfMode::Manual;
        return mode == LensAfMode::Once || mode == LensAfMode::Auto;
    } catch (const Failure&) {
        return false;
    }
}

FocusStatistics MeasureFocus(const PackedDib& image, const QRect& area)
{
    constexpr int kPlaces = 64;                                                   // in each direction
    const QRect part = area & QRect(0, 0, image.Width() - 1, image.Height() - 1); // each has both neighbours
    if (part.isEmpty()) return {};
    uint64_t light = 0, sharpness = 0;
    for (int i = 0; i < kPlaces * kPlaces; ++i) {
        const int x = part.x() + part.width() * (i % kPlaces) / kPlaces;
        const int y = part.y() + part.height() * (i / kPlaces) / kPlaces;
        uint32_t colors[3];
        ScreenColors(image, x, y, 2, colors);
        ScreenColors(image, x, y + 1, 1, colors + 2);
        const int here = qGray(colors[0]), across = qGray(colors[1]) - here, down = qGray(colors[2]) - here;
        light += uint64_t(here);
        sharpness += uint64_t(across * across + down * down);
    }
    return {uint32_t(light / (kPlaces * kPlaces)), sharpness};
}

QString FormatFocusAreaLabel(const LiveCamera& camera, const FocusStatistics& statistics)
{
    QStringList parts;
    const QString status = FocusStatusText(int(camera.Get(CameraOptionCode::FocusValue)));
    if (!status.isEmpty() && FocusesByItself(camera.Query<ILens>())) parts << status;
    if (statistics.lum) parts << u"FV = %1, Lum = %2"_s.arg(statistics.sharpness / statistics.lum).arg(statistics.lum);
    const QString name = glossan_string("ids_focus");
    return parts.isEmpty() ? name : u"%1: %2"_s.arg(name, parts.join(u", "_s));
}
