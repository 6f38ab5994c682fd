/*
 * Keeps the shared measuring settings in step with their sources and passes each such change on as
 * SettingsChanged. Units are copied from the calibration, custom definitions are reached through
 * m_customValues, and defaults enter through SetDefaults, which also saves them.
 */
#include "measure/panes/measuring.h"

Measuring::Measuring(Services& services, const Calibration& calibration)
    : m_services(services), m_calibration(calibration), m_definitions(services),
      m_customValues(m_definitions, services.jobs), m_log(services.profile, m_definitions, m_customValues)
{
    m_settings.custom = &m_customValues;
    connect(&m_definitions, &CustomDefinitions::Changed, this, [this] {
        // Must come before the signal, or listeners would meet a tool whose custom type has been
        // deleted.
        if (!m_definitions.Get().FindCustomObjectType(m_tool.CustomType())) m_tool.ForgetCustomType();
        emit SettingsChanged();
    });
    m_settings.units = calibration.Units();
    connect(&calibration, &Calibration::Changed, this, [this] {
        m_settings.units = m_calibration.Units();
        emit SettingsChanged();
    });
}

void Measuring::SetDefaults(const MeasureDefaults& defaults)
{
    m_settings.defaults = defaults;
    Save(); // at once: a crash or a logout must not lose them
    emit SettingsChanged();
}

int Measuring::ExchangeCursorSetting(std::optional<int> cursor)
{
    MeasureDefaults defaults = m_settings.defaults;
    // Without an argument the value is exchanged for itself, so the call just reads it: nothing is
    // saved or signalled.
    const int before = std::exchange(defaults.cursor, cursor.value_or(defaults.cursor));
    if (defaults.cursor != before) SetDefaults(defaults);
    return before;
}

void Measuring::InitMeasureSettings()
{
    m_settings.defaults.LoadMeasureSettings(m_services.profile);
    m_definitions.Load();
}

void Measuring::Save()
{
    m_settings.defaults.SaveMeasureSettings(m_services.profile);
}
