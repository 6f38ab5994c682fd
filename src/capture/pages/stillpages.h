#pragma once

#include "view/commands.h"
#include "widgets/settingcontrols.h"

class CSequenceOption;
class QCheckBox;
class QComboBox;

// Folder, names and file type of Quick Save. Microscope edition.
class CQuickSavePage : public CPreferencePage {
    Q_OBJECT
public:
    explicit CQuickSavePage(Shell& shell);
    void Apply() override;

private:
    Shell& m_shell;
    CSequenceOption* m_names;
    QComboBox* m_rawType;
    QCheckBox* m_rename;
};

// Folder, names and schedule of the astronomy edition's automatic capture, which starts with them without asking.
class CAutoastroPage : public CPreferencePage {
    Q_OBJECT
public:
    CAutoastroPage(Shell& shell, bool raw); // raw: stills as the sensor reads them
    void Apply() override;
    CSequenceOption& Names() const { return *m_names; }

private:
    CSequenceOption* m_names;
    SettingControls m_settings;
};
