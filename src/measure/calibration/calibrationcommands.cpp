#include "base/text.h"
#include "capture/live/livecamera.h"
#include "measure/calibration/calibrate.h"
#include "measure/calibration/graylayer.h"
#include "measure/calibration/magdlg.h"
#include "measure/calibration/magnificationbox.h"
#include "measure/calibration/nosedlg.h"
#include "measure/calibration/register.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/scopeview.h"
#include "view/shell.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

constexpr int kCalibrationField = 31262; // of the status bar
constexpr WindowKinds kViews = WindowKinds::Views();

// Calibrates by a line on the image in front: a new entry of the table, in force from then on.
void Calibrate(const Target& target, const LiveCamera& camera, Calibration& calibration)
{
    CalibrateLive(target.shell, camera, *target.view, calibration.Units(),
                  {.store = [&calibration](const MagnificationEntry& entry) { calibration.Add(entry); }});
}

void OnMagnification(Shell& shell, Calibration& calibration)
{
    CMagDlg dialog(shell.Window(), calibration, shell.GetServices().edition.branding.app);
    if (dialog.exec() == QDialog::Accepted) calibration.SetTable(dialog.Table());
}

void EditNosepiece(Shell& shell, LiveCamera& camera, Calibration& calibration)
{
    auto* dialog = shell.Window()->findChild<CNoseDlg*>();
    if (!dialog) dialog = new CNoseDlg(shell, camera, calibration);
    dialog->show();
    dialog->activateWindow();
}

bool CanToggleGray(const Target& target) // where it is on, it can always be switched off
{
    return target.view->FindLayer<GrayLayer>() || target.view->HasImage();
}

void ToggleGray(const Target& target)
{
    if (auto* layer = target.view->FindLayer<GrayLayer>()) return target.view->RemoveLayer(layer);
    CloseCalibrationDialogs(target.shell);
    target.view->AddLayer<GrayLayer>(*target.view, target.shell.GetServices().profile);
}

// "10X: 2.50 px/µm" for the image in front.
QString CalibrationText(const Target& target, const Calibration& calibration)
{
    const UnitTable& units = calibration.Units();
    const double scale = target.view->Source().Scale();
    const QString pixel = units.units[0].abbreviation;
    if (scale <= 0) return u"%1: %2"_s.arg(glossan_string("ids_pixel"), glossan_string("ids_na"));
    QString name = target.view->CalibrationName();
    if (name.isEmpty()) name = glossan_string("ids_scale");
    const LengthUnit& unit = units.IsCalibrated() ? units.Current() : units.units[1];
    const double value = scale / unit.factor;
    const int forTwoDigits = 1 - int(std::floor(std::log10(value))); // a nanometre is a small part of a pixel
    const int decimals = std::max(units.IsCalibrated() ? units.decimals : 2, forTwoDigits);
    return u"%1: %2 %3/%4"_s.arg(name, NumberToText(value, decimals), pixel, unit.abbreviation);
}

} // namespace

void RegisterCalibration(CommandTable& table, Calibration& calibration, LiveCamera& camera)
{
    constexpr Editions kEdition = Editions::Microscope;
    table.Add(Command{
        .id = {CommandOwner::View, 31002},
        .text = "ids_menucalibrate",
        .menu = "options",
        .order = 100,
        .windows = kViews,
        .run = [&](const Target& target) { Calibrate(target, camera, calibration); },
        .enabled =
            [](const Target& target) { return target.view->HasImage() && !target.view->FindLayer<CalibrationLayer>(); },
        .icon = "measure",
        .editions = kEdition});
    table.Add(Command{.id = {CommandOwner::App, 30881},
                      .text = "ids_menumagnification",
                      .menu = "options",
                      .order = 110,
                      .run = [&](const Target& target) { OnMagnification(target.shell, calibration); },
                      .editions = kEdition});
    table.Add(Command{.id = {CommandOwner::App, 31631},
                      .text = "ids_menunosepieces",
                      .menu = "options",
                      .order = 120,
                      .run = [&](const Target& target) { EditNosepiece(target.shell, camera, calibration); },
                      .editions = kEdition});
    table.Add(
        Command{.id = {CommandOwner::View, 31399},
                .text = "ids_menugraycalibration",
                .menu = "options",
                .order = 130,
                .windows = kViews,
                .run = ToggleGray,
                .enabled = CanToggleGray,
                .checked = [](const Target& target) { return target.view && target.view->FindLayer<GrayLayer>(); },
                .editions = kEdition});
    table.Add(ToolWidget{700, [&](Shell& shell) { return new CMagnificationBox(shell, calibration); }, kEdition});
    table.Add(ToolWidget{710, [&](Shell& shell) { return new CUnitBox(shell, calibration); }, kEdition});
    table.Add(StatusField{kCalibrationField, kViews, "",
                          [&](const Target& target) { return CalibrationText(target, calibration); }, kEdition});
}

void AttachCalibration(Shell& shell, Calibration& calibration, LiveCamera& camera)
{
    const auto follow = [&] {
        const UnitTable& units = calibration.Units();
        shell.GetRulerUnit().Set(std::max(0.0, units.Current().factor), units.Current().abbreviation,
                                 units.unitSpacing);
        camera.UpdateLiveCalibration(
            {calibration.GetCurrentCalibrationScale(), calibration.GetCurrentCalibrationName()});
        shell.UpdateCommandUi();
    };
    QObject::connect(&calibration, &Calibration::Changed, shell.Window(), follow);
    follow();
}
