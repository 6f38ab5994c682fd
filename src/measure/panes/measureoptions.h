#pragma once

class Calibration;
class CommandTable;
class CPreferencePage;
class Measuring;
class Shell;

// The pages of the measurement options. They edit copies, which take effect when they are applied.
inline constexpr const char* kMeasureOptions = "ids_measurement"; // the sheet in which they are

CPreferencePage* MakeGeneralPage(Measuring& measuring, Calibration& calibration);
CPreferencePage* MakeUnitPage(Calibration& calibration);
CPreferencePage* MakeAngleUnitPage(Measuring& measuring, Calibration& calibration);
CPreferencePage* MakePropPage(Measuring& measuring); // the default appearance of new objects

void ShowMeasureOptions(Shell& shell, const CommandTable& table, const char* page); // the "ids_" key of its title
