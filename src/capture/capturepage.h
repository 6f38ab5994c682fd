#pragma once

#include "view/commands.h"
#include "widgets/settingcontrols.h"

// The page of the preferences for captured images.
class CCapturePage : public CPreferencePage {
    Q_OBJECT
public:
    explicit CCapturePage(Shell& shell);
    void Apply() override;

private:
    SettingControls m_settings;
};
