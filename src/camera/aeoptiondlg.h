#pragma once

#include "camera/optionspanel.h"

#include <QDialog>

// How far auto exposure may go. The camera follows at once; Cancel brings back what it had.
class CAeOptionDlg : public QDialog {
    Q_OBJECT
public:
    CAeOptionDlg(Shell& shell, LiveCamera& camera, QWidget* parent);
    void reject() override;

private:
    LiveCamera& m_camera;
    const int m_maxTime;
    const int m_maxGain;
};
