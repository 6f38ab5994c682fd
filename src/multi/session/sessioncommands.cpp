#include "multi/session/register.h"

#include "capture/live/stills.h"
#include "multi/edf/edfcommand.h"
#include "multi/session/edfframe.h"
#include "multi/session/livepage.h"
#include "multi/session/stitchframe.h"
#include "multi/sources.h"
#include "multi/stitch/commands.h"
#include "platform/glossan/glossan.h"

namespace {

constexpr int kStitchQualityField = 151, kEdfPromptField = 197, kStitchPromptField = 198;

// None where the user has chosen images to make one of: the command is for these.
SessionFrame* SessionToStop(const Target& target, WindowKind kind)
{
    if (ListsImages(target) && target.window->SelectedImages().size() >= 2) return nullptr;
    for (ChildWindow* window : target.shell.Windows())
        if (window->Kind() == kind) return static_cast<SessionFrame*>(window);
    return nullptr;
}

bool IsInFront(const Target& target, WindowKind kind)
{
    return target.window && target.window->Kind() == kind;
}

StitchQuality QualityOf(const Target& target)
{
    return static_cast<CStitchFrame*>(target.window)->Status().quality;
}

QString QualityText(const Target& target)
{
    constexpr const char* kTexts[]{"ids_matchnone", "ids_matchgood", "ids_matchweak", "ids_matchlost",
                                   "ids_matchblurred"};
    return glossan_string(kTexts[int(QualityOf(target))]);
}

const CEdfFrame& EdfOf(const Target& target)
{
    return *static_cast<CEdfFrame*>(target.window);
}

// row: the command for open images.
Command WithLiveSession(Command row, WindowKind kind, LiveCamera& camera)
{
    row.run = [kind, &camera, ofImages = row.run, opened = std::make_shared<int>(0)](const Target& target) {
        if (SessionFrame* session = SessionToStop(target, kind))
            session->Stop();
        else if (!IsInFront(target, WindowKind::Live))
            ofImages(target);
        else if (kind == WindowKind::Edf)
            target.shell.CreateChildFrame(new CEdfFrame(target.shell, camera, ++*opened));
        else
            target.shell.CreateChildFrame(new CStitchFrame(target.shell, camera, ++*opened));
    };
    row.enabled = [kind, &camera, ofImages = row.enabled](const Target& target) {
        if (SessionToStop(target, kind)) return true;
        if (kind == WindowKind::Edf && IsInFront(target, WindowKind::Stitch)) return false;
        if (!IsInFront(target, WindowKind::Live)) return ofImages(target);
        return !(camera.State() & (LiveDepthOfField | LiveStitching)) && CanCaptureImage(camera);
    };
    row.label = [kind, text = row.text](const Target& target) {
        const char* stop = kind == WindowKind::Edf ? "ids_menustopedf" : "ids_menustopstitch";
        return glossan_string(SessionToStop(target, kind) ? stop : text);
    };
    row.hint = [kind, ofImages = row.hint](const Target& target) {
        return SessionToStop(target, kind) || IsInFront(target, WindowKind::Live) ? QString() : ofImages(target);
    };
    return row;
}

} // namespace

void RegisterLiveSessions(CommandTable& table, LiveCamera& camera)
{
    table.Add(WithLiveSession(EdfCommand(), WindowKind::Edf, camera));
    table.Add(WithLiveSession(StitchCommand(), WindowKind::Stitch, camera));
    table.Add(
        StatusField{.id = kEdfPromptField,
                    .windows = {WindowKind::Edf},
                    .sampleText = "ids_edfcolors",
                    .text = [](const Target& target) { return glossan_string(EdfOf(target).PromptKey()); },
                    .isPrompt = true,
                    .lamp = [](const Target& target) { return EdfOf(target).IsStuck() ? QColor(Qt::red) : QColor(); }});
    for (const auto& [prompt, edition] :
         {std::pair("ids_stitchprompt", Editions::Microscope), {"ids_skystitchprompt", Editions::Astronomy}})
        table.Add(StatusField{.id = kStitchPromptField,
                              .windows = {WindowKind::Stitch},
                              .sampleText = prompt,
                              .text = [prompt = prompt](const Target&) { return glossan_string(prompt); },
                              .editions = edition,
                              .isPrompt = true});
    table.Add(StatusField{.id = kStitchQualityField,
                          .windows = {WindowKind::Stitch},
                          .sampleText = "ids_matchlost",
                          .text = QualityText,
                          .lamp = [](const Target& target) { return QualityColor(QualityOf(target)); }});
    for (const auto& [title, edition] :
         {std::pair("ids_livesessions", Editions::Microscope), {"ids_livestitching", Editions::Astronomy}})
        table.Add(
            PreferenceRow{title, 450, [](Shell& shell) { return new CLiveSessionPage(shell.GetServices()); }, edition});
}
