#pragma once

#include "view/commands.h"
#include "widgets/settingcontrols.h"

class CSequenceOption;
class QCheckBox;
class QComboBox;

// Where Quick Save puts its pictures, and as what. Microscope edition.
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

// Where the automatic capture of the astronomy edition puts its pictures, and when it takes them. It starts from this
// without asking.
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
