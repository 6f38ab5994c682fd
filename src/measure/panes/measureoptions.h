#pragma once

class Calibration;
class CPreferencePage;
class Measuring;

// The pages of the measurement options. They edit copies, which count as a whole once they are applied.
inline constexpr const char* kMeasureOptions = "ids_measurement"; // the sheet in which they are

CPreferencePage* MakeGeneralPage(Measuring& measuring, Calibration& calibration);
CPreferencePage* MakeUnitPage(Calibration& calibration);
CPreferencePage* MakeAngleUnitPage(Measuring& measuring, Calibration& calibration);
CPreferencePage* MakeLookPage(Measuring& measuring); // how new objects look
