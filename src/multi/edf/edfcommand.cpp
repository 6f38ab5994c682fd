#include "multi/edf/edfcommand.h"

#include "multi/edf/edfpropertysheet.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/shell.h"
#include "widgets/progressdlg.h"

using namespace Qt::StringLiterals;

namespace {
// Open images of another depth are passed over. Files aren't: a series that lacks a slice would go unnoticed.
std::vector<ChosenImage> Candidates(const Target& target)
{
    std::vector<ChosenImage> images = ListsImages(target) ? target.ChosenImages() : OpenImages(target.shell);
    std::erase_if(images, [](const ChosenImage& image) { return !image.load || (image.view && image.bitCount != 24); });
    return images;
}

class CEDFProgessDlg : public CProgressDlg {
public:
    explicit CEDFProgessDlg(QWidget* parent) : CProgressDlg(parent, Text(u"Progress:"_s))
    {
        setWindowTitle(Text(u"EDF (Extended Depth of Focus)"_s));
    }

private:
    static QString Text(const QString& english) { return glossan_dlgtext("IDD_EDF_SELECT", english); }
};

bool OnUpdateEdf(const Target& target)
{
    const std::vector<ChosenImage> slices = Candidates(target);
    return slices.size() >= 2 && std::ranges::count(slices, 24, &ChosenImage::bitCount) == std::ssize(slices);
}

// For the images that a browser or strip has selected, or else for the open ones that the user chooses.
void OnEdf(const Target& target)
{
    Shell& shell = target.shell;
    const bool areChosen = ListsImages(target);
    std::vector<ChosenImage> slices = Candidates(target);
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

} // namespace

SourceImage FuseImages(const std::vector<ChosenImage>& slices, const EdfOptions& options, Progress& progress)
{
    std::vector<Pitch> pitches(slices.size());
    EdfJob job{.options = options, .load = [&](int index) {
                   SourceImage source = LoadSource(slices[index], progress);
                   pitches[index] = source;
                   return std::move(source.image);
               }};
    for (const ChosenImage& slice : slices)
        job.names << (slice.view ? slice.title : slice.path);
    PackedDib result = edf_worker(job, progress);
    return {CommonPitch(pitches), std::move(result)};
}

Command EdfCommand()
{
    return Command{.id = {CommandOwner::App, 31078},
                   .text = "ids_menuedf",
                   .menu = "process",
                   .order = 100,
                   .run = OnEdf,
                   .enabled = OnUpdateEdf,
                   .editions = Editions::Microscope,
                   .alsoIn = {{"browser", 530}, {"strip", 530}},
                   .hint = [](const Target& target) {
                       return OnUpdateEdf(target) ? QString() : glossan_string("ids_edfneedsimages");
                   }};
}
