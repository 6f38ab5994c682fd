#pragma once

#include "view/shell.h"
#include "widgets/steadylist.h"

class LiveCamera;

// The capture metadata that the astronomy edition takes from the main toolbar.

// The target: one of the list in the preferences, or a name that is typed.
class CTargetBox : public SteadyList {
    Q_OBJECT
public:
    CTargetBox(Shell& shell, LiveCamera& camera, QWidget* parent = nullptr);

protected:
    void hidePopup() override;

private:
    void GiveKeysBack();
    void Fill();
    void ShowTarget();
    void TakeTarget();
    void OnTyped();

    Shell& m_shell;
    LiveCamera& m_camera;
};

// The frame type: light, or one of the calibration frames.
class CImageTypeBox : public SteadyList {
    Q_OBJECT
public:
    CImageTypeBox(Shell& shell, LiveCamera& camera, QWidget* parent = nullptr);
};
