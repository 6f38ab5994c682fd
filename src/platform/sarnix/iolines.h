#pragma once

#include <QByteArray>
#include <cstdint>
#include <optional>
#include <vector>

// The connectors of trigger cameras. Any thread; what fails throws a Failure.

// Times are microseconds.
enum class IoSetting {
    // Of each line
    Capabilities, // read-only: 1 input, 2 output
    Direction,    // 0 input, 1 output
    Inverter,
    Activation, // 0 rising edge, 1 falling edge, 2 high, 3 low
    DebouncerTime,
    TriggerDelay,
    OutputMode, // 0 waiting for a trigger, 1 exposure active, 2 strobe, 3 user output, 4 counter, 5 timer

    // Of the camera, whichever line is named
    TriggerSource, // 0 the isolated input, 1 and 2 the GPIO lines, 3 the counter, 4 PWM, 5 software
    FramesPerTrigger,
    CounterSource,
    CounterValue,
    PwmSource,
    StrobeDelayMode,
    StrobeDelay,
    StrobeDuration,
    UserValue,
    ExposureActiveMode,
    ExposureStartLine,
    ExposureEndLine,
};

class IIoLines {
public:
    virtual ~IIoLines() = default;
    virtual std::optional<int> get_Io(int line, IoSetting setting) = 0; // none: the camera doesn't have it
    virtual void put_Io(int line, IoSetting setting, int value) = 0;
    virtual void ResetCounter() = 0;
};

struct UartSettings {
    bool enabled = false;
    int baudRate = 0; // index
    int lineMode = 0;
};

class IUart {
public:
    virtual ~IUart() = default;
    virtual void Configure(const UartSettings& settings) = 0;
    virtual void write_UART(const QByteArray& bytes) = 0;
    virtual QByteArray read_UART(int maxBytes) = 0; // what has come; doesn't wait
};

struct SequencerStep {
    int64_t exposureTime = 0; // 0: the camera's own
    int gain = 0;             // likewise
};

// Takes triggered frames with the values of one step after the other.
class ISequencer {
public:
    virtual ~ISequencer() = default;
    virtual void put_Sequence(const std::vector<SequencerStep>& steps) = 0; // none: off
};

enum class GuideDirection { Up, Down, Right, Left, Stop };

// The ST4 port, which corrects a telescope's mount.
class IGuidePort {
public:
    virtual ~IGuidePort() = default;
    virtual void Pulse(GuideDirection direction, int milliseconds) = 0;
    virtual bool IsIdle() = 0;
};
