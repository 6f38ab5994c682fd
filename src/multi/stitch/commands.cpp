#include "multi/stitch/commands.h"

#include "multi/stitch/stitchpropertysheet.h"
#include "multi/stitch/workers.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/shortlist.h"
#include "view/imagechooser.h"
#include "view/shell.h"
#include "widgets/dialogs.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QDialogButtonBox>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;

namespace {
bool HasCandidates(const Target& target)
{
    return MatchingImages(target).size() >= 2;
}

QString HintOf(const Target& target)
{
    return HasCandidates(target) ? QString() : MatchingImagesHint(target);
}

class CHdrDlg : public QDialog {
public:
    CHdrDlg(QWidget* parent, QList<ChosenImage> candidates)
        : QDialog(parent),
          m_chooser(std::move(candidates), {u"Available"_s, u"Selected"_s, u"Add all>>"_s, u"Remove"_s},
                    ImageChooser::Sizes::Same)
    {
        setWindowTitle(u"High Dynamic Range (HDR)"_s);
        auto* layout = new QVBoxLayout(this);
        QDialogButtonBox* buttons = MakeOkCancel(this);
        layout->addWidget(&m_chooser);
        layout->addWidget(buttons);
        m_chooser.Require(2, buttons->button(QDialogButtonBox::Ok));
        glossan_dialog(this, "IDD_HDR");
    }
    QList<ChosenImage> Chosen() const { return m_chooser.Chosen(); }

private:
    ImageChooser m_chooser;
};

void JoinAndOpen(Shell& shell, const char* what, const char* leftOutText, std::function<JoinedImages(Progress&)> work)
{
    JoinedImages result =
        RunWithProgress(shell.GetServices().jobs, shell.Window(), glossan_string(what), std::move(work));
    OpenResult(shell, result);
    if (result.leftOut.isEmpty()) return;
    const QString names = ShortList(result.leftOut).join(u'\n');
    ShowMessage(shell.Window(), glossan_string(leftOutText, {names}), MessageKind::Warning);
}

void OnStitch(const Target& target)
{
    Shell& shell = target.shell;
    const bool areChosen = ListsImages(target);
    QList<ChosenImage> images = ImagesToCombine(target);
    CStitchPropertySheet sheet(shell.Window(), shell.GetServices().profile, areChosen ? decltype(images)() : images);
    if (sheet.exec() != QDialog::Accepted) return;
    if (!areChosen) images = sheet.Chosen();
    JoinAndOpen(shell, "ids_stitching", "ids_stitchleftout",
                std::bind_front(StitchImageWorker, images, sheet.Options()));
}

void OnHdr(const Target& target)
{
    QList<ChosenImage> images = ImagesToCombine(target);
    if (!ListsImages(target)) {
        CHdrDlg dialog(target.shell.Window(), std::move(images));
        if (dialog.exec() != QDialog::Accepted) return;
        images = dialog.Chosen();
    }
    const auto isFrom = [&](WindowKind kind) { return target.window && target.window->Kind() == kind; };
    const auto worker = isFrom(WindowKind::Browser) ? BatchHdrWorker : HdrWorker;
    const bool takesLastScale = isFrom(WindowKind::Strip);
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
