#include "multi/stitch/commands.h"

#include "multi/stitch/stitchpropertysheet.h"
#include "multi/stitch/workers.h"
#include "platform/glossan/glossan.h"
#include "view/imagechooser.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "widgets/dialogs.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QDialogButtonBox>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
constexpr int kNamedImages = 15; // a message has to fit on the screen

// A dark image of a 16-bit series is shown with fewer bits than a bright one, and still belongs to it.
int StoredBitCount(const ChosenImage& image)
{
    const StillImage* still = image.view->Still();
    const int storedBits = still ? still->Info().storedBits : 0;
    return storedBits && IsDeepColor(image.bitCount) ? 3 * storedBits : image.bitCount;
}

// Of open images those with the depth of the first suitable one. What files hold shows only when they are read.
std::vector<ChosenImage> Candidates(const Target& target)
{
    std::vector<ChosenImage> candidates;
    int depth = 0;
    for (ChosenImage& image : ListsImages(target) ? target.ChosenImages() : OpenImages(target.shell)) {
        if (!image.load) continue;
        if (image.view) {
            const int bitCount = StoredBitCount(image);
            if (!depth && (bitCount == 8 || bitCount == 24 || IsDeepColor(bitCount))) depth = bitCount;
            if (bitCount != depth) continue;
        }
        candidates.push_back(std::move(image));
    }
    return candidates;
}

bool IsFrom(const Target& target, WindowKind kind)
{
    return target.window && target.window->Kind() == kind;
}

bool HasCandidates(const Target& target)
{
    return Candidates(target).size() >= 2;
}

QString HintOf(const Target& target)
{
    return HasCandidates(target) ? QString() : glossan_string("ids_needsimages");
}

class CHdrDlg : public QDialog {
public:
    CHdrDlg(QWidget* parent, std::vector<ChosenImage> candidates)
        : QDialog(parent),
          m_chooser(std::move(candidates), {u"Available"_s, u"Selected"_s, u"Add all>>"_s, u"Remove"_s},
                    ImageChooser::Sizes::Same)
    {
        setWindowTitle(u"High Dynamic Range (HDR)"_s);
        auto* layout = new QVBoxLayout(this);
        QDialogButtonBox* buttons = MakeOkCancel(this);
        layout->addWidget(&m_chooser);
        layout->addWidget(buttons);
        QPushButton* ok = buttons->button(QDialogButtonBox::Ok);
        ok->setEnabled(false);
        connect(&m_chooser, &ImageChooser::Changed, ok, [this, ok] { ok->setEnabled(m_chooser.Count() >= 2); });
        glossan_dialog(this, "IDD_HDR");
    }
    std::vector<ChosenImage> Chosen() const { return m_chooser.Chosen(); }

private:
    ImageChooser m_chooser;
};

void JoinAndOpen(Shell& shell, const char* what, const char* leftOutText, std::function<JoinedImages(Progress&)> work)
{
    JoinedImages result =
        RunWithProgress(shell.GetServices().jobs, shell.Window(), glossan_string(what), std::move(work));
    OpenResult(shell, result);
    if (result.leftOut.isEmpty()) return;
    QStringList names = result.leftOut.mid(0, kNamedImages);
    if (const qsizetype more = result.leftOut.size() - names.size())
        names << glossan_string("ids_leftoutmore", {QString::number(more)});
    ShowMessage(shell.Window(), glossan_string(leftOutText, {names.join(u'\n')}), MessageKind::Warning);
}

void OnStitch(const Target& target)
{
    Shell& shell = target.shell;
    const bool areChosen = ListsImages(target);
    std::vector<ChosenImage> images = Candidates(target);
    CStitchPropertySheet sheet(shell.Window(), shell.GetServices().profile, areChosen ? decltype(images)() : images);
    if (sheet.exec() != QDialog::Accepted) return;
    if (!areChosen) images = sheet.Chosen();
    const auto worker = IsFrom(target, WindowKind::Browser) ? BatchStitchWorker : StitchImageWorker;
    JoinAndOpen(shell, "ids_stitching", "ids_stitchleftout", std::bind_front(worker, images, sheet.Options()));
}

void OnHdr(const Target& target)
{
    std::vector<ChosenImage> images = Candidates(target);
    if (!ListsImages(target)) {
        CHdrDlg dialog(target.shell.Window(), std::move(images));
        if (dialog.exec() != QDialog::Accepted) return;
        images = dialog.Chosen();
    }
    const auto worker = IsFrom(target, WindowKind::Browser) ? BatchHdrWorker : HdrWorker;
    const bool takesLastScale = IsFrom(target, WindowKind::Strip);
    JoinAndOpen(target.shell, "ids_hdrmerging", "ids_hdrleftout", [=](Progress& progress) {
        JoinedImages result = worker(images, progress);
        if (takesLastScale) result.scale = images.back().scale;
        return result;
    });
}
} // namespace

Command StitchCommand()
{
    return {.id = {CommandOwner::App, 30244},
            .text = "ids_menustitch",
            .menu = "process",
            .order = 110,
            .run = OnStitch,
            .enabled = HasCandidates,
            .alsoIn = {{"browser", 500}, {"browser.astronomy", 500}, {"strip", 500}},
            .hint = HintOf};
}

Command HdrCommand()
{
    return {.id = {CommandOwner::App, 30261},
            .text = "ids_menuhdr",
            .menu = "process",
            .order = 120,
            .run = OnHdr,
            .enabled = HasCandidates,
            .alsoIn = {{"browser", 510}, {"strip", 510}},
            .hint = HintOf};
}
