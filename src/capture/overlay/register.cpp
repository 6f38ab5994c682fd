/*
 * Enters the overlay into the command table: a layer for live windows, the pages of the settings
 * sheet, and the commands that open the sheet, open the watermark dialog and move or turn the
 * watermark. At run time a command gets a Target, finds the overlay of its view through OverlayOf
 * and works on that, then has the shell update the command state. The enabled callbacks test
 * whether there is an overlay; the run callbacks of the watermark commands rely on that test.
 */
#include "capture/overlay/register.h"

#include "capture/overlay/markerpages.h"
#include "capture/overlay/videooverlay.h"
#include "capture/overlay/watermarkdlg.h"
#include "view/preferencessheet.h"
#include "view/scopeview.h"
#include "view/shell.h"

namespace {

// Ties the pages to their sheet: AddPages files them under this key, and OnVideoOverlay opens the
// sheet with it.
constexpr const char* kSheet = "ids_videooverlay";
constexpr WindowKinds kVideos{WindowKind::Live, WindowKind::Playback};

// Null if the target has no view or its view has no overlay layer, so test the result before use
// unless the command's enabled callback has done so.
VideoOverlay* OverlayOf(const Target& target)
{
    return target.view ? target.view->FindLayer<VideoOverlay>() : nullptr;
}

void AddPages(CommandTable& table)
{
    const auto textPage = [](Shell& shell) { return new CMarkerTxtPage(shell.GetServices()); };
    // Both sheets get the text page twice, once for each edition. The two rows differ only in
    // title and edition and share the position 210.
    for (const char* sheet : {kSheet, "ids_preferences"}) {
        table.Add(PreferenceRow{"ids_markertxt", 210, textPage, Editions::Microscope, sheet});
        table.Add(PreferenceRow{"ids_video", 210, textPage, Editions::Astronomy, sheet});
    }
    const auto markerPage = [](Shell& shell) { return new CMarkerGeoPage(shell.GetServices().profile); };
    table.Add(PreferenceRow{"ids_markergeo", 220, markerPage, Editions::Both, kSheet});
}

void OnVideoOverlay(Shell& shell, const CommandTable& table)
{
    CPreferencesSheet(shell, table, shell.Window(), kSheet).exec();
    shell.UpdateCommandUi();
}

void OnVideoWatermark(const Target& target)
{
    CWatermarkDlg(target.shell.Window(), target.shell.GetServices().profile, *OverlayOf(target)).exec();
    target.view->setFocus(); // for the keys that move it
    target.shell.UpdateCommandUi();
}

void AddPlaceCommands(CommandTable& table)
{
    // A null enabled means that the command has no condition beyond those common to all four rows.
    struct Row {
        int number;
        const char *text, *menu;
        void (*run)(VideoOverlay&, QWidget*);
        bool (*enabled)(VideoOverlay&);
    };
    // The zero commands read the present value with a null change, then apply its negative: an
    // offset of (12, -5) is moved by (-12, 5) and ends at (0, 0). The null change leaves the
    // overlay as it is, so the enabled callbacks can use it as a getter.
    constexpr Row kRows[] = {
        {31051, "ids_watermoveto", "capture.watermove", trelm_water_movedlg, nullptr},
        {31052, "ids_watermovezero", "capture.watermove",
         [](VideoOverlay& overlay, QWidget*) { overlay.trelm_water_move(-overlay.trelm_water_move({})); },
         [](VideoOverlay& overlay) { return !overlay.trelm_water_move({}).isNull(); }},
        {31049, "ids_waterrotateto", "capture.waterrotate", trelm_water_rotatedlg, nullptr},
        {31050, "ids_waterrotatezero", "capture.waterrotate",
         [](VideoOverlay& overlay, QWidget*) { overlay.trelm_water_rotate(-overlay.trelm_water_rotate(0)); },
         [](VideoOverlay& overlay) { return overlay.trelm_water_rotate(0) != 0; }},
    };
    table.Add(MenuRow{"capture.watermove", "ids_menuwatermove", 420, "capture"});
    table.Add(MenuRow{"capture.waterrotate", "ids_menuwaterrotate", 430, "capture"});
    // The lambdas capture the row by value because kRows is gone when this function returns. The
    // order runs on from 1 to 4 over both submenus, so the sequence of the rows is that of the
    // commands in each.
    for (int order = 0; const Row& row : kRows)
        table.Add(Command{.id = {CommandOwner::LiveFrame, row.number},
                          .text = row.text,
                          .menu = row.menu,
                          .order = ++order,
                          .windows = kVideos,
                          .run =
                              [row](const Target& target) {
                                  row.run(*OverlayOf(target), target.shell.Window());
                                  target.shell.UpdateCommandUi();
                              },
                          .enabled =
                              [row](const Target& target) {
                                  VideoOverlay* overlay = OverlayOf(target);
                                  // The null test must come first, as the calls after it use the
                                  // overlay.
                                  return overlay && overlay->trelm_water_can() &&
                                         (!row.enabled || row.enabled(*overlay));
                              }});
}

} // namespace

void RegisterOverlay(CommandTable& table, LiveCamera& camera)
{
    table.Add(LayerRow{{WindowKind::Live}, [&camera](Shell& shell, CScopeView& view) {
                           view.AddLayer<VideoOverlay>(shell, view, camera);
                       }});
    AddPages(table);
    // The lambda refers to the very table that holds it, so the table must stay at its address for
    // as long as the command can run.
    table.Add(Command{.id = {CommandOwner::MainFrame, 30236},
                      .text = "ids_menuvideooverlay",
                      .menu = "capture",
                      .order = 400,
                      .run = [&table](const Target& target) { OnVideoOverlay(target.shell, table); }});
    table.Add(Command{.id = {CommandOwner::MainFrame, 30985},
                      .text = "ids_menuvideowatermark",
                      .menu = "capture",
                      .order = 410,
                      .windows = kVideos,
                      .run = OnVideoWatermark,
                      .enabled = [&camera](const Target& target) {
                          // A live window also needs an open camera, while a playback window needs
                          // only the overlay.
                          return OverlayOf(target) &&
                                 (camera.IsOpen() || target.window->Kind() == WindowKind::Playback);
                      }});
    AddPlaceCommands(table);
}
