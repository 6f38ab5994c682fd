#pragma once

#include <QSlider>
#include <QToolButton>
#include <functional>
#include <optional>

// Common controls of the panels for focus, zoom and lens. Their actions run inside Guarded.

// A step button. Held down, it repeats after the delay, at the rate of the keyboard.
class CRepeatButton : public QToolButton {
public:
    enum Sign { Plus, Minus };
    CRepeatButton(Sign sign, const QString& objectName, std::function<void()> step, int delayMs = 1000);
};

// A readout that becomes a button under the mouse.
class CAfButton : public QToolButton {
public:
    CAfButton(const QString& objectName, const QString& widestText, std::function<void()> action);
};

// The vertical slider of a motor, which is moved only when the slider is let go.
class CMotorSlider : public QSlider {
public:
    CMotorSlider(const QString& objectName, std::function<void(int)> moveTo);
    void ShowPosition(int minimum, int maximum, int position); // not while it is held
    void Step(int steps) { setValue(value() + steps); }
};

// Asks for a number that the camera counts in parts of its unit.
struct MotorQuestion {
    const char* templateName;
    QString title, unit;
    int parts; // of one unit
    int decimals;
    int minimum, maximum, value; // in parts
};
std::optional<int> AskMotorValue(QWidget* parent, const MotorQuestion& question); // nothing: cancelled
