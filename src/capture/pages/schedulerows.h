#pragma once

#include "capture/record/timelapse.h"

class CNumEdit;
class QCheckBox;
class QFormLayout;
class QRadioButton;

// When and how often a time-lapse takes its pictures, as the user last chose. Each edition keeps its own.
TimeLapseSettings ReadTimeLapseSettings(const Services& services);

// The rows of a dialog in which that is chosen.
class ScheduleRows : public QObject {
    Q_OBJECT
public:
    ScheduleRows(QFormLayout* form, Services& services); // belongs to the dialog
    void Store() const;                                  // a number that doesn't apply keeps its stored value

signals:
    void Changed();

private:
    void EnableNumbers();

    Services& m_services;
    QRadioButton* m_everyFrame;
    CNumEdit* m_interval;
    QCheckBox* m_limited;
    CNumEdit* m_shots;
};
