#pragma once

#include "base/profile.h"
#include "view/commands.h"

class QCheckBox;

// Recordings of the microscope edition start at once, without asking for their settings.
inline constexpr BoolSetting kQuickRecord{"Record", "QuickRecord"};

// The page of the preferences for quick recordings.
class CQuickRecordPage : public CPreferencePage {
    Q_OBJECT
public:
    explicit CQuickRecordPage(Shell& shell);
    void Apply() override;

private:
    Shell& m_shell;
    QCheckBox* m_enabled;
    QCheckBox* m_rename;
};
