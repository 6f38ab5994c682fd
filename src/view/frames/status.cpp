#include "view/frames/status.h"

#include "files/formats/storeddepth.h"
#include "image/convert.h"
#include "image/dib.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/sizetext.h"
#include "view/commands.h"
#include "view/save/save.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"

#include <cmath>

namespace {

constexpr WindowKinds kWindows = WindowKinds::Ruled();
constexpr WindowKinds kSized{WindowKind::Image, WindowKind::Ser, WindowKind::Playback, WindowKind::Stitch,
                             WindowKind::Edf}; // a live window tells the size that its camera sends

QString ZoomText(const Target& target)
{
    return QStringLiteral("%1: %2%").arg(glossan_string("ids_zoom")).arg(target.view->CurrentZoom().Percent());
}

QString DepthText(const Target& target)
{
    const PackedDib picture = target.view->Source().Copy();
    if (!picture) return {};
    const QString bits = QString::number(picture.BitCount());
    const StillImage* still = target.view->Still();
    const int sampleBits = SampleBits(picture), storedBits = still ? still->Info().storedBits : 0;
    if (sampleBits == 8 || storedBits <= sampleBits) return glossan_string("ids_bits", {bits});
    return glossan_string("ids_bitsinuse", {bits, QString::number(picture.BitCount() / sampleBits * storedBits)});
}

QString SelectionText(const Target& target)
{
    const std::optional<QRect> rect = target.view->SelectedPixels();
    if (!rect) return {};
    return glossan_string("ids_selectionat",
                          {SizeText(rect->size()), QString::number(rect->x()), QString::number(rect->y())});
}

// What the reader has dropped or converted of the file.
QString ReadLossesText(const Target& target)
{
    constexpr std::pair<bool ReadLosses::*, const char*> kTexts[] = {
        {&ReadLosses::scaled, "ids_valuesscaled"},
        {&ReadLosses::clipped, "ids_valuesclipped"},
        {&ReadLosses::morePages, "ids_firstpageonly"},
        {&ReadLosses::moreChannels, "ids_channelsleftout"}};
    const StillImage* still = target.view->Still();
    QStringList texts;
    for (const auto& [loss, key] : kTexts)
        if (still && still->Info().losses.*loss) texts << glossan_string(key);
    return texts.join(QLatin1String("; "));
}

} // namespace

void RegisterStatusFields(CommandTable& table)
{
    const auto onNotice = [&table](Shell& shell) {
        if (!shell.GetNotice().file.isEmpty()) return OpenNoticeFolder(shell);
        if (const Command* command = table.Find(kNoticeCommand)) Run(*command, {shell});
    };
    for (const StatusField& row : {
             // Comes and goes: first, so that the others stay in place.
             StatusField{
                 .id = kSaveNoticeField, .windows = WindowKinds::Any(), .sampleText = "", .doubleClick = onNotice},
             StatusField{StatusIds::ReadLosses, kWindows, "", ReadLossesText},
             StatusField{StatusIds::Pixel, kWindows, "10000, 10000   R 60000  G 60000  B 60000"},
             StatusField{StatusIds::Selection, kWindows, "", SelectionText},
             StatusField{StatusIds::Zoom, kWindows, "Zoom: 1600%", ZoomText},
             StatusField{StatusIds::Size, kSized, "10000 x 10000",
                         [](const Target& target) { return SizeText(target.view->Source().Size()); }},
             StatusField{StatusIds::Depth, kWindows, "42 of 48 bits", DepthText},
         })
        table.Add(row);
}

QString FormatPixelReadout(const CScopeView& view, QPointF image)
{
    const int x = int(std::floor(image.x())), y = int(std::floor(image.y()));
    if (!QRect(QPoint(), view.Source().Size()).contains(x, y)) return {};
    const PackedDib picture = view.Source().Copy();
    if (!picture) return {};
    const PixelValue pixel = PixelAt(picture, x, y);
    QStringList parts{QString::number(x), QString::number(y)};
    if (!DibIsColor(picture))
        return LeftToRight(glossan_string("ids_pixelgray", parts << QString::number(pixel.green)));
    for (int value : {pixel.red, pixel.green, pixel.blue})
        parts << QString::number(value);
    return LeftToRight(glossan_string("ids_pixelcolor", parts));
}
