#pragma once

#include "camera/optionspanel.h"

class QButtonGroup;
class QCheckBox;
class QLabel;

// The panels that consist of controls for single settings.

class CCameraExposureBaseDlg : public COptionsPanel {
public:
    CCameraExposureBaseDlg(Shell& shell, LiveCamera& camera);
    void Arrange(const CameraLayout& layout) override;

protected:
    void EnableControls() override;
    void PutDefaults() override;

private:
    CValueRow* m_time;
    QPushButton* m_options;
};

// By temperature and tint or by gains of the colours, as the camera has it and the user wants it.
class CCameraWBBaseDlg : public COptionsPanel {
public:
    CCameraWBBaseDlg(Shell& shell, LiveCamera& camera);
    void Arrange(const CameraLayout& layout) override;
    void UpdateFromCamera() override;

protected:
    void EnableControls() override;
    void PutDefaults() override;

private:
    void AskForPeriod();
    QCheckBox* m_automatic;
    QWidget* m_modes; // in place of it
    QPushButton* m_once;
    QPushButton* m_period;
    QLabel* m_note;
};

class CCameraHSBDlg : public COptionsPanel {
public:
    CCameraHSBDlg(Shell& shell, LiveCamera& camera);
};

class CCameraFlipDlg : public COptionsPanel {
public:
    CCameraFlipDlg(Shell& shell, LiveCamera& camera);
};

class CCameraRotateDlg : public COptionsPanel {
public:
    CCameraRotateDlg(Shell& shell, LiveCamera& camera);

protected:
    void EnableControls() override;

private:
    QButtonGroup* m_angles;
};

class CCameraCoolDlg : public COptionsPanel {
public:
    CCameraCoolDlg(Shell& shell, LiveCamera& camera);

protected:
    void EnableControls() override;
};
