#pragma once

#include "capture/live/livecamera.h"

#include <QWidget>

class CValueEdit;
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
    Decibels,
    Celsius,
    Fahrenheit
};

Unit GainUnit(const Profile& profile); // the user's display mode for gains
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

    // For dialogs. Invalid input then stays when the field is left, and Commit takes the focus and throws for it.
    void KeepInvalidInput() { m_keepsInvalid = true; }
    void Commit();

private:
    int ToPosition(OptionValue value) const;
    OptionValue FromPosition(int position) const;
    OptionValue Parse(const QString& text) const; // throws a Failure
    void OnSlider(int position);
    void OnTyped(const QString& text, bool entered);

    LiveCamera& m_camera;
    const CameraOptionCode m_option;
    Unit m_unit;
    OptionRange m_range;
    bool m_keepsInvalid = false;
    CValueEdit* m_edit;
    QSlider* m_slider;
};
