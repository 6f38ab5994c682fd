#pragma once

#include "measure/calibration/calibratedlg.h"

class LiveCamera;
class Shell;

// Opens the calibration dialog on a view; that of another view closes. Null when this one has its dialog already, and
// when the user rather zooms in first. Throws a Failure when the camera doesn't show the pixels of its sensor, since
// calibrations are made for these.
QDialog* CalibrateLive(Shell& shell, const LiveCamera& camera, CScopeView& view, const UnitTable& units,
                       CalibrationTarget target);

// Of the dialogs that work with the mouse on an image, one is open at a time. Those of other folders are marked for it.
void MarkToolDialog(QDialog& dialog);
void CloseCalibrationDialogs(Shell& shell);
