#pragma once

#include "camera/optionspanel.h"

class QButtonGroup;

// The panels that consist of controls for single settings.

class CCameraExposureDlg : public COptionsPanel {
public:
    CCameraExposureDlg(Shell& shell, LiveCamera& camera);

protected:
    void EnableControls() override;
};

class CCameraWBTemptintDlg : public COptionsPanel {
public:
    CCameraWBTemptintDlg(Shell& shell, LiveCamera& camera);

protected:
    void EnableControls() override;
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
