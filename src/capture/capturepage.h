#pragma once

#include "base/profile.h"
#include "view/commands.h"

class QCheckBox;
class QComboBox;
class CNumEdit;

// The page of the preferences for captured images.
class CCapturePage : public CPreferencePage {
    Q_OBJECT
public:
    explicit CCapturePage(Shell& shell);
    void Apply() override;

private:
    struct Switch {
        const BoolSetting* setting;
        QCheckBox* box;
    };
    Shell& m_shell;
    std::vector<Switch> m_switches;
    QCheckBox* m_marks;
    QComboBox* m_measurements = nullptr; // not in the astronomy edition
    CNumEdit* m_dpi;
};
