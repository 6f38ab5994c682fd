#include "multi/edf/edfcommand.h"

#include "image/convert.h"
#include "image/dib.h"
#include "image/pixels.h"
#include "multi/edf/edfpropertysheet.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/shell.h"
#include "widgets/progressdlg.h"

using namespace Qt::StringLiterals;

namespace {
class CEDFProgessDlg : public CProgressDlg {
public:
    explicit CEDFProgessDlg(QWidget* parent) : CProgressDlg(parent, Text(u"Progress:"_s))
    {
        setWindowTitle(Text(u"EDF (Extended Depth of Focus)"_s));
    }

private:
    static QString Text(const QString& english) { return glossan_dlgtext("IDD_EDF_SELECT", english); }
};

// Files must all be known to match: a series that lacks a slice would go unnoticed. Of deep ones the browser knows how
// many bits each one uses, which may differ.
bool OnUpdateEdf(const Target& target)
{
    const QList<ChosenImage> slices = MatchingImages(target);
    const auto depthOf = [](const ChosenImage& slice) { return std::min(SourceDepth(slice.bitCount), 9); };
    const auto isUnlike = [&](const ChosenImage& slice) {
        return !slice.view && (!depthOf(slice) || depthOf(slice) != depthOf(slices.front()));
    };
    return slices.size() >= 2 && std::ranges::none_of(slices, isUnlike);
}

// For the images that a browser or strip has selected, or else for the open ones that the user chooses.
void OnEdf(const Target& target)
{
    Shell& shell = target.shell;
    const bool areChosen = ListsImages(target);
    QList<ChosenImage> slices = ImagesToCombine(target);
    CEdfPropertySheet sheet(shell.Window(), shell.GetServices().profile, areChosen ? decltype(slices)() : slices);
    if (sheet.exec() != QDialog::Accepted) return;
    if (!areChosen) slices = sheet.Chosen();
    const auto fuse = [slices, options = sheet.Options()](Progress& progress) {
        return FuseImages(slices, options, progress);
    };
    try {
        OpenResult(shell, CEDFProgessDlg(shell.Window()).Run(shell.GetServices().jobs, fuse));
    } catch (const Cancelled&) {
        throw Failure("ids_actioncanceld");
    }
}

// The fusion computes with 8 bits. They stand for the part of their range that deep slices use, with room for what the
// gains add, and the result has the numbers of the slices again. So a faint series keeps its levels.
struct DeepRange {
    int bits = 0, storedBits = 0;
    int white = 255; // the sample that 255 stands for

    // Of all slices: with ranges of their own, a blurred one would come out brighter than a sharp one.
    static DeepRange Of(const QList<ChosenImage>& slices, const Progress& progress)
    {
        constexpr int kHeadroom = 2;
        DeepRange range;
        for (const ChosenImage& slice : slices) {
            const SourceImage source = LoadSource(slice, progress);
            if (!IsDeep(source.image)) continue;
            range.bits = std::max(range.bits, SourceDepth(source.image.BitCount()));
            range.storedBits = std::max(range.storedBits, source.storedBits);
            range.white = std::max(range.white, kHeadroom * HighestSample(source.image));
        }
        range.white = std::min(range.white, (1 << range.bits) - 1);
        return range;
    }
    static bool IsDeep(const PackedDib& image) { return SourceDepth(image.BitCount()) > 8; }

    PackedDib Reduced(PackedDib slice) const
    {
        MapByTables(slice, [this, surplus = SurplusBits(slice)](int sample, Channel) {
            return (sample * 255 + white / 2) / white << surplus;
        });
        return ExpandDibTo24(slice);
    }
    PackedDib Restored(const PackedDib& fused, bool isColor) const
    {
        const int width = fused.Width(), height = fused.Height();
        const auto deep = [white = white](uint8_t level) { return uint16_t((level * white + 127) / 255); };
        const auto from = ReadRows<Bgr<uint8_t>>(fused);
        PackedDib result = fused.NewLike(width, height, !isColor ? bits : IsDeepColor(3 * bits) ? 3 * bits : 48);
        if (isColor)
            ConvertPixels(width, height, from, EditRows<Bgr<uint16_t>>(result), [deep](Bgr<uint8_t> pixel) {
                return Bgr<uint16_t>{deep(pixel.blue), deep(pixel.green), deep(pixel.red)};
            });
        else
            ConvertPixels(width, height, from, EditRows<uint16_t>(result),
                          [deep](Bgr<uint8_t> pixel) { return deep(pixel.green); });
        return result;
    }

private:
    static int HighestSample(const PackedDib& image)
    {
        const auto rows = ReadRows<uint16_t>(image);
        const size_t samples = size_t(image.Width()) * (image.Kind() == PixelKind::Gray16 ? 1 : 3);
        int highest = 0;
        for (int y = 0; y < image.Height(); ++y)
            highest = std::max<int>(highest, std::ranges::max(std::span(rows[y], samples)));
        return highest;
    }
};
} // namespace

SourceImage FuseImages(const QList<ChosenImage>& slices, const EdfOptions& options, Progress& progress)
{
    std::vector<PixelScale> pixelScales(slices.size());
    bool isColor = false;
    std::optional<DeepRange> range;
    EdfJob job{.options = options, .load = [&](int index) {
                   SourceImage source = LoadSource(slices[index], progress);
                   pixelScales[index] = source;
                   isColor = isColor || DibIsColor(source.image);
                   if (!DeepRange::IsDeep(source.image)) return ExpandDibTo24(source.image);
                   if (!range) range = DeepRange::Of(slices, progress);
                   return range->Reduced(std::move(source.image));
               }};
    for (const ChosenImage& slice : slices)
        job.names << (slice.view ? slice.title : slice.path);
    PackedDib result = edf_worker(job, progress);
    if (range) return {CommonPixelScale(pixelScales), range->Restored(result, isColor), range->storedBits};
    if (!isColor) DibToGray(result);
    return {CommonPixelScale(pixelScales), std::move(result)};
}

Command EdfCommand()
{
    return Command{
        .id = {CommandOwner::App, 31078},
        .text = "ids_menuedf",
        .menu = "process",
        .order = 100,
        .run = OnEdf,
        .enabled = OnUpdateEdf,
        .editions = Editions::Microscope,
        .alsoIn = {{"browser", 530}, {"strip", 530}},
        .hint = [](const Target& target) { return OnUpdateEdf(target) ? QString() : MatchingImagesHint(target); }};
}
