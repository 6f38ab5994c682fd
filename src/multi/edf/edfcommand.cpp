#include "multi/edf/edfcommand.h"

#include "files/formats/storeddepth.h"
#include "image/convert.h"
#include "image/dib.h"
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
    const std::vector<ChosenImage> slices = MatchingImages(target);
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
    std::vector<ChosenImage> slices = MatchingImages(target);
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

int CommonBits(const std::vector<ChosenImage>& slices, const Progress& progress)
{
    int bits = 0;
    for (const ChosenImage& slice : slices)
        bits = std::max(bits, SourceDepth(LoadSource(slice, progress).image.BitCount()));
    return bits;
}
} // namespace

SourceImage FuseImages(const std::vector<ChosenImage>& slices, const EdfOptions& options, Progress& progress)
{
    std::vector<Pitch> pitches(slices.size());
    bool isColor = false;
    int bits = 0; // of deep slices: with a range of its own, a blurred one would come out brighter than a sharp one
    EdfJob job{.options = options, .load = [&](int index) {
                   SourceImage source = LoadSource(slices[index], progress);
                   pitches[index] = source;
                   isColor = isColor || DibIsColor(source.image);
                   if (!bits && SourceDepth(source.image.BitCount()) > 8) bits = CommonBits(slices, progress);
                   return ExpandDibTo24(WithSampleBits(source.image, bits));
               }};
    for (const ChosenImage& slice : slices)
        job.names << (slice.view ? slice.title : slice.path);
    PackedDib result = edf_worker(job, progress);
    if (!isColor) DibToGray(result);
    return {CommonPitch(pitches), std::move(result)};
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
