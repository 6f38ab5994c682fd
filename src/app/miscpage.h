#pragma once

#include "view/commands.h"
#include "widgets/settingcontrols.h"

class CPathEdit;
class Measuring;
class QFormLayout;

// Preferences without a page of their own: the program's appearance, measuring aids and the camera pane.
class CMiscPage : public CPreferencePage {
    Q_OBJECT
public:
    CMiscPage(Shell& shell, Measuring* measuring); // null in the astronomy edition
    void Apply() override;

private:
    QWidget* MakeGeneralGroup();
    QWidget* MakeMeasuringGroup(Measuring& measuring);
    QWidget* MakeBrowserGroup();
    QWidget* MakeGrayGroup();
    QWidget* MakeCameraGroup();
    QWidget* MakePaneGroupList();
    void AddLanguage(QFormLayout& form);

    Shell& m_shell;
    Profile& m_profile;
    SettingControls m_settings;
    CPathEdit* m_external;
};
