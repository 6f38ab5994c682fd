#include "measure/calibration/calibrate.h"

#include "base/text.h"
#include "capture/live/livecamera.h"
#include "platform/glossan/glossan.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "widgets/dialogplace.h"
#include "widgets/messages.h"

namespace {
void CheckLiveGeometry(const LiveCamera& camera)
{
    const LiveGeometry& geometry = camera.Geometry();
    if (geometry.sensor.isEmpty()) throw Failure("ids_calibratelost"); // nothing tells how its last picture was read
    const bool isRecorded = camera.Model().sensorRatio > 1;            // it has no other resolution to choose
    if (geometry.video != geometry.sensor && !isRecorded) {
        QStringList sizes;
        for (int length :
             {geometry.video.width(), geometry.video.height(), geometry.sensor.width(), geometry.sensor.height()})
            sizes << QString::number(length);
        throw Failure("ids_videocalibratemax1", sizes);
    }
    if (geometry.Bin() > 1) throw Failure("ids_calibratebin", {QString::number(geometry.Bin())});
}
} // namespace

QDialog* CalibrateLive(Shell& shell, const LiveCamera& camera, CScopeView& view, const UnitTable& units,
                       CalibrationTarget target)
{
    if (view.FindLayer<CalibrationLayer>()) return nullptr; // what was entered there isn't thrown away
    if (view.Kind() == ViewKind::Live) {
        CheckLiveGeometry(camera);
        target.store = [&camera, store = std::move(target.store)](const MagnificationEntry& entry) {
            CheckLiveGeometry(camera); // it may have changed since the line was drawn
            store(entry);
        };
    }
    const Zoom zoom = view.CurrentZoom();
    const QString question = view.Still() ? glossan_string("ids_videozoomfloat", {NumberToText(zoom.Ratio() * 100, 1)})
                                          : glossan_string("ids_videozoomint", {QString::number(zoom.Percent())});
    if (zoom.num < zoom.den && !AskYesNo(shell.Window(), question, DefaultAnswer::No)) return nullptr;
    CloseCalibrationDialogs(shell);
    auto* dialog = new CCalibrateDlg(shell, view, units, std::move(target));
    // The line means nothing on the picture of another camera, or on one that lies otherwise.
    QObject::connect(&view.Source(), &ImageSource::Restarted, dialog, &QDialog::reject);
    QObject::connect(&view.Source(), &ImageSource::Moved, dialog, &QDialog::reject);
    MoveToCorner(*dialog); // the line begins across the middle of the image
    dialog->show();
    return dialog;
}

static constexpr const char* kToolDialog = "toolDialog";

void MarkToolDialog(QDialog& dialog)
{
    dialog.setProperty(kToolDialog, true);
}

void CloseCalibrationDialogs(Shell& shell)
{
    qDeleteAll(shell.Window()->findChildren<CCalibrateDlg*>());
    for (QDialog* dialog : shell.Window()->findChildren<QDialog*>())
        if (dialog->property(kToolDialog).toBool()) dialog->reject();
}
