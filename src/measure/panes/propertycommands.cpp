#include "measure/panes/measurelayer.h"
#include "measure/panes/measureoptions.h"
#include "measure/panes/objectdialogs.h"
#include "measure/panes/propertypane.h"
#include "measure/panes/register.h"
#include "view/commands.h"
#include "view/preferencessheet.h"
#include "view/scopeview.h"
#include "view/shell.h"

namespace {

CPropertyPane* MakePane(Shell& shell, Measuring& measuring)
{
    auto* pane = new CPropertyPane(measuring);
    const auto follow = [pane](CScopeView* view) {
        auto* layer = view ? view->FindLayer<MeasureLayer>() : nullptr;
        pane->Follow(layer ? &layer->Document() : nullptr);
    };
    QObject::connect(&shell.GetFrontView(), &FrontView::Changed, pane, follow);
    follow(shell.GetFrontView().Get());
    return pane;
}

} // namespace

void RegisterMeasureProperties(CommandTable& table, Measuring& measuring, Calibration& calibration)
{
    constexpr Editions kEdition = Editions::Microscope;
    table.Add(PaneRow{CPropertyPane::kId, "ids_properties", "document-properties", Qt::RightDockWidgetArea, false,
                      [&](Shell& shell) { return MakePane(shell, measuring); }, kEdition});

    const struct {
        const char* title;
        int order;
        std::function<CPreferencePage*()> make;
    } pages[] = {
        {"ids_general", 100, [&] { return MakeGeneralPage(measuring, calibration); }},
        {"ids_lengthunit", 200, [&] { return MakeUnitPage(calibration); }},
        {"ids_angleunit", 300, [&] { return MakeAngleUnitPage(measuring, calibration); }},
        {"ids_cobject", 500, [&] { return MakeLookPage(measuring); }},
    };
    for (const auto& page : pages)
        table.Add(PreferenceRow{page.title, page.order, [make = page.make](Shell&) { return make(); }, kEdition,
                                kMeasureOptions});

    const struct {
        int number;
        const char* text;
        int order;
        const char* page;
    } commands[] = {{30862, "ids_menumeasurement", 140, "ids_general"},
                    {30233, "ids_menuangleunit", 150, "ids_angleunit"}};
    for (const auto& row : commands)
        table.Add(
            Command{.id = {CommandOwner::App, row.number},
                    .text = row.text,
                    .menu = "options",
                    .order = row.order,
                    .run =
                        [&table, page = row.page](const Target& target) {
                            CPreferencesSheet(target.shell, table, target.shell.Window(), kMeasureOptions, page).exec();
                        },
                    .editions = kEdition});
}
