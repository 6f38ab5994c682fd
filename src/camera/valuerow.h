#pragma once

#include "camera/sliderrow.h"

class QLabel;
class QPushButton;

// The unit of a setting, which decides how its numbers are formatted.
enum class Unit {
    Number,
    Times,             // hundredths: "1.50"
    Time,              // exposure times: "2s500ms"
    Milliseconds,      // "31.250ms"
    WholeMilliseconds, // "2500ms"
    ShortMilliseconds, // "1.2ms"
};

QString ValueToText(OptionValue value, Unit unit);

// A setting of the camera that is a number: its name, its value and a slider.
class CValueRow : public CSliderRow {
    Q_OBJECT
public:
    CValueRow(LiveCamera& camera, CameraOptionCode option, const QString& name, Unit unit, QWidget* parent = nullptr);
    void SetEditable(bool editable);
    void SetUnit(Unit unit) { m_unit = unit; }
    void SetFormat(std::function<QString(OptionValue)> format) { m_format = std::move(format); } // in place of a unit
    void SetLinear(bool linear) { m_isLinear = linear; }      // a time has one position for each value that it can take
    void SetHighest(OptionValue value) { m_highest = value; } // limits the slider below the camera's maximum
    void SetFallback(const OptionRange& range);               // shown, with its default, for a camera that has none
    void ShowAsButton(std::function<void()> ask);             // a click on the value asks for another one

private:
    int ToPosition(OptionValue value) const;
    OptionValue FromPosition(int position) const override;
    OptionValue Value() const;
    void ShowTexts() override;
    void ShowPosition() override;
    void OnSliderAction(int action);

    Unit m_unit;
    OptionRange m_range, m_fallback;
    std::function<QString(OptionValue)> m_format;
    OptionValue m_highest = INT64_MAX;
    bool m_isLinear = false;
    QLabel *m_name, *m_value;
    QPushButton* m_button = nullptr; // shown instead of m_value
};
