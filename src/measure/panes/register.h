#pragma once

class Calibration;
class CommandTable;
class LiveCamera;
class Measuring;
class Shell;

// Measuring on images: what it lays on every image window, its menu and its panes.
void RegisterMeasurePanes(CommandTable& table, Measuring& measuring);

// The properties of the selected objects, and the measurement options.
void RegisterMeasureProperties(CommandTable& table, Measuring& measuring, Calibration& calibration);

// The list of measured values.
void RegisterMeasureList(CommandTable& table, Measuring& measuring);

// Calibrating, the tables of calibrations and objectives, and the boxes for calibration and unit on the toolbar.
void RegisterCalibration(CommandTable& table, Calibration& calibration, LiveCamera& camera);

// Lets the live image and the rulers follow the calibration. Called once the main window stands.
void AttachCalibration(Shell& shell, Calibration& calibration, LiveCamera& camera);
