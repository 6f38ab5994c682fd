#pragma once

#include "capture/live/livecamera.h"

#include <QWidget>

class CValueEdit;
class QPushButton;
class QSlider;

// What the numbers of a setting stand for. It decides how they are formatted and parsed.
enum class Unit {
    Number,
    Time,              // exposure times: "2s500ms"
    Milliseconds,      // "31.250ms"
    WholeMilliseconds, // "2500ms"
    ShortMilliseconds, // "1.2ms"
    Percent,
    Times,
    Celsius,
    Fahrenheit
};

Unit TemperatureUnit(const Profile& profile);

QString ValueToText(OptionValue value, Unit unit);
std::optional<OptionValue> TextToValue(const QString& text, Unit unit); // empty when it doesn't parse

// A setting of the camera that is a number: its name, its value, which can be typed, and a slider.
class CValueRow : public QWidget {
    Q_OBJECT
public:
    CValueRow(LiveCamera& camera, CameraOptionCode option, const QString& name, Unit unit, QWidget* parent = nullptr);
    void ShowValue(); // reads value and range anew; a slider that is held stays where it is
    void SetEditable(bool editable);
    void SetUnit(Unit unit) { m_unit = unit; }
    void SetFormat(std::function<QString(OptionValue)> format) { m_format = std::move(format); } // in place of a unit
    void SetLinear(bool linear) { m_isLinear = linear; }      // a time has one position for each value that it can take
    void SetHighest(OptionValue value) { m_highest = value; } // where the camera would go further

    // The value isn't typed in place: it is only shown, or a click on it asks for another one.
    void ShowAsLabel();
    void ShowAsButton(std::function<void()> ask);

private:
    int ToPosition(OptionValue value) const;
    OptionValue FromPosition(int position) const;
    OptionValue Parse(const QString& text) const; // throws a Failure
    void ShowRange();
    void OnSliderAction(int action);
    void OnSlider(int position);
    void OnTyped(const QString& text, bool entered);

    LiveCamera& m_camera;
    const CameraOptionCode m_option;
    Unit m_unit;
    OptionRange m_range;
    std::function<QString(OptionValue)> m_format;
    OptionValue m_highest = INT64_MAX;
    bool m_isLinear = false;
    CValueEdit* m_edit;
    QPushButton* m_button = nullptr; // in place of the field
    bool m_isLabel = false;
    QSlider* m_slider;
};
