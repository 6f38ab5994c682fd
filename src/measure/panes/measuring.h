#pragma once

#include "measure/custom/customvalues.h"
#include "measure/document/tool.h"
#include "measure/results/csvlog.h"
#include "measure/units/calibration.h"

// The state of measuring that all images share: the units, the appearance of new objects, the user's definitions, and
// the tool in use. Made once by the program.
class Measuring : public QObject {
    Q_OBJECT
public:
    Measuring(Services& services, const Calibration& calibration);
    void InitMeasureSettings(); // at start-up: the defaults, the options and the custom definitions
    void Save();                // after each change, and once more at exit

    const MeasureSettings& Settings() const { return m_settings; }
    void SetDefaults(const MeasureDefaults& defaults);
    int ExchangeCursorSetting(std::optional<int> cursor = std::nullopt); // returns the previous one
    const Calibration& GetCalibration() const { return m_calibration; }
    CustomDefinitions& Definitions() { return m_definitions; }
    const CustomValues& GetCustomValues() const { return m_customValues; }
    CsvLog& Log() { return m_log; }
    JobRunner& Jobs() { return m_services.jobs; }
    ToolMode& Tool() { return m_tool; }

signals:
    void SettingsChanged();

private:
    Services& m_services;
    const Calibration& m_calibration;
    CustomDefinitions m_definitions;
    CustomValues m_customValues;
    CsvLog m_log;
    MeasureSettings m_settings;
    ToolMode m_tool;
};
