#pragma once

#include "view/commands.h"

class CListCtrlCy;
class QPushButton;

// The preferences' page on which the user keeps the list of targets. It edits a copy.
class CTargetPage : public CPreferencePage {
    Q_OBJECT
public:
    explicit CTargetPage(Shell& shell);
    void Apply() override;

private:
    void Add();
    void Remove();
    void Move(int by);
    void Import();
    void Export();
    void OnEdited(int selected = -1);
    void FillList(int selected);
    void UpdateButtons();

    Shell& m_shell;
    QStringList m_names;
    CListCtrlCy* m_list;
    QPushButton *m_remove, *m_up, *m_down;
};
