#pragma once

#include "view/commands.h"

class CPathEdit;
class QCheckBox;
class QComboBox;

// What has no page of its own.
class CMiscPage : public CPreferencePage {
    Q_OBJECT
public:
    explicit CMiscPage(Shell& shell);
    void Apply() override;

private:
    Shell& m_shell;
    QComboBox* m_language;
    CPathEdit* m_external;
    QCheckBox* m_renameQuickSave;
    QCheckBox *m_graySum, *m_grayDeviation;
};
