#pragma once

class Calibration;
class CommandTable;
class Measuring;

// Measuring on images: what it lays on every image window, its menu and its panes.
void RegisterMeasurePanes(CommandTable& table, Measuring& measuring);

// The properties of the selected objects, and the measurement options.
void RegisterMeasureProperties(CommandTable& table, Measuring& measuring, Calibration& calibration);

// The list of measured values.
void RegisterMeasureList(CommandTable& table, Measuring& measuring);
