#pragma once

#include "camera/trigger/triggerrun.h"

#include <QWidget>

class CNumEdit;
class QComboBox;
class QGridLayout;
class QLabel;
class QPushButton;
class Shell;

// The part of the trigger panel that is there in a trigger mode: the source, the values of triggered frames, and the
// buttons of the runs.
class CTriggerControls : public QWidget {
public:
    CTriggerControls(Shell& shell, LiveCamera& camera, TriggerRun& run);

    void ShowGain(bool shown);
    void UpdateFromCamera();
    void UpdateTriggerControls();

    void OnVideoMode();
    void OnTriggerMode();

    // The values in the fields. None for a time that is missing or out of range; other mistakes throw a Failure.
    std::optional<TriggerValues> CheckedValues();

private:
    QGridLayout* MakeFields();
    QPushButton* MakeRunButton(const char* name, TriggerRunState state);
    void ConnectFields();
    void ShowValues();
    void ShowTriggerExposure(OptionValue time);
    OptionValue ParseTriggerExposure();
    int ValidateGainEdit();
    TriggerValues ValidValues() const;
    TriggerValues ValuesOfSequence() const;
    bool AppliesAtOnce() const;
    void ApplyTriggerCount();
    void Arm();
    void Start(TriggerRunState state);
    void OnTriggerOptions();

    Shell& m_shell;
    LiveCamera& m_camera;
    TriggerRun& m_run;
    QComboBox* m_source;
    CNumEdit *m_seconds, *m_milliseconds, *m_microseconds, *m_gain, *m_count;
    QLabel* m_gainLabel;
    QPushButton *m_single, *m_loop, *m_multiple, *m_options;
    bool m_gainEdited = false; // and not yet given to the camera
};
