#include "measure/panes/measureoptions.h"
#include "measure/panes/measuring.h"
#include "measure/panes/propertypane.h"
#include "measure/panes/register.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/shell.h"

#include <QMenu>

using namespace Qt::StringLiterals;

namespace {

constexpr CommandId kUnitMenu{CommandOwner::App, 30232}, kCustomizeUnits{CommandOwner::App, 31175};

void FillUnitMenu(QMenu& menu, Calibration& calibration, const Command& customize, const Target& target)
{
    const UnitTable& table = calibration.Units();
    for (int index = 0; const LengthUnit& unit : table.units) {
        const QString text = u"%1 (%2)"_s.arg(unit.name, unit.abbreviation).replace(u'&', u"&&"_s);
        QAction* action =
            menu.addAction(text, &calibration, [&calibration, index] { calibration.SetCurrentUnit(index); });
        action->setCheckable(true);
        action->setChecked(index++ == table.currentUnit);
    }
    menu.addSeparator();
    menu.addAction(glossan_string(customize.text), &menu, [&customize, target] { Run(customize, target); });
}

// The short title where the long one alone would widen the list of pages.
const char* ObjectPageTitle()
{
    const auto width = [](const char* title) { return glossan_string(title).size(); };
    const bool isLongest = width("ids_cobject") > std::max(width("ids_lengthunit"), width("ids_angleunit"));
    return isLongest ? "ids_object" : "ids_cobject";
}

} // namespace

void RegisterMeasureProperties(CommandTable& table, Measuring& measuring, Calibration& calibration)
{
    constexpr Editions kEdition = Editions::Microscope;
    table.Add(PaneRow{CPropertyPane::kId, "ids_measurement", "document-properties", Qt::LeftDockWidgetArea, true,
                      [&](Shell& shell) { return new CPropertyPane(shell, measuring); }, kEdition});

    const struct {
        const char* title;
        int order;
        std::function<CPreferencePage*()> make;
    } pages[] = {
        {"ids_general", 100, [&] { return MakeGeneralPage(measuring, calibration); }},
        {"ids_lengthunit", 200, [&] { return MakeUnitPage(calibration); }},
        {"ids_angleunit", 300, [&] { return MakeAngleUnitPage(measuring, calibration); }},
        {ObjectPageTitle(), 500, [&] { return MakePropPage(measuring); }},
    };
    for (const auto& page : pages)
        table.Add(PreferenceRow{page.title, page.order, [make = page.make](Shell&) { return make(); }, kEdition,
                                kMeasureOptions});

    const struct {
        CommandId id;
        const char *text, *menu;
        int order;
        const char* page;
    } commands[] = {{{CommandOwner::App, 30862}, "ids_menumeasurement", "options", 140, "ids_general"},
                    {kCustomizeUnits, "ids_menucustomizeunit", nullptr, 0, "ids_lengthunit"},
                    {{CommandOwner::App, 30233}, "ids_menuangleunit", "options", 150, "ids_angleunit"}};
    for (const auto& row : commands)
        table.Add(Command{
            .id = row.id,
            .text = row.text,
            .menu = row.menu,
            .order = row.order,
            .run = [&table, page = row.page](const Target& target) { ShowMeasureOptions(target.shell, table, page); },
            .editions = kEdition});
    table.Add(Command{.id = kUnitMenu,
                      .text = "ids_menulengthunit",
                      .menu = "options",
                      .order = 145,
                      .editions = kEdition,
                      .fill = [&](QMenu& menu, const Target& target) {
                          FillUnitMenu(menu, calibration, *table.Find(kCustomizeUnits), target);
                      }});
}
