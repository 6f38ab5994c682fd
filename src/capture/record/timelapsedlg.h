#pragma once

#include "capture/record/timelapse.h"
#include "view/save/batchsavedlg.h"

class QCheckBox;
class QComboBox;
class QRadioButton;
class CNumEdit;

// Before a time-lapse: when and how often a picture is taken, and below that what is asked before all automatic saves,
// or in its place what one video needs.
class CTimelapseDlg : public CBatchSaveDlg {
    Q_OBJECT
public:
    CTimelapseDlg(Shell& shell, bool raw); // raw: stills as the sensor reads them
    void accept() override;
    TimeLapseSettings Settings() const;
    const std::optional<ShotVideo>& Video() const { return m_result; } // after OK, when it is to be one

private:
    void AddRows();
    void AddVideoRows();
    void ShowValues();
    void ShowKind();
    void Store();
    QString VideoPath() const;

    Shell& m_shell;
    std::optional<ShotVideo> m_result;
    QComboBox* m_kind;
    QRadioButton* m_everyFrame;
    QRadioButton* m_everyInterval;
    CNumEdit* m_interval;
    QCheckBox* m_limited;
    CNumEdit* m_shots;
    CPathEdit* m_file;
    QCheckBox* m_compressed;
    CNumEdit* m_quality;
    CNumEdit* m_rate;
    int m_firstVideoRow;
    int m_firstImageRow;
};
