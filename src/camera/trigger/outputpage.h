#pragma once

#include "view/commands.h"

class CSequenceOption;
class QButtonGroup;

// The page of the trigger sheet that says where triggered frames go, and how their files are named.
class COutputPage : public CPreferencePage {
public:
    COutputPage(Shell& shell, bool raw); // raw frames always go to disk
    void Apply() override;
    CSequenceOption& Names() { return *m_option; }

private:
    void UpdateEnables();

    Shell& m_shell;
    const bool m_raw;
    QButtonGroup* m_modes; // by TriggerOutputMode
    CSequenceOption* m_option;
};
