#pragma once

#include "capture/timelapse.h"
#include "view/batchsavedlg.h"

class QCheckBox;
class QRadioButton;

// Before a time-lapse: when and how often a picture is taken, and below that what is asked before all automatic saves.
class CTimelapseDlg : public CBatchSaveDlg {
    Q_OBJECT
public:
    explicit CTimelapseDlg(Shell& shell);
    void accept() override;
    TimeLapseSettings Settings() const;

private:
    void AddRows();
    void ShowValues();

    Shell& m_shell;
    QRadioButton* m_everyFrame;
    QRadioButton* m_everyInterval;
    QSpinBox* m_interval;
    QCheckBox* m_limited;
    QSpinBox* m_shots;
};
