#pragma once

#include "view/commands.h"

class QCheckBox;
class RecordLimitRows;

// The preferences for recordings: where they are saved, under which names, as what, and how long they may be.
class CRecordPage : public CPreferencePage {
    Q_OBJECT
public:
    // The rows that are shown, besides the sample path. The settings of the others keep their values.
    enum Rows {
        Directory = 1,
        Names = 2,
        Limits = 4,
        Rename = 8,
        BeforeRecording = Directory | Names | Limits,
        All = 15
    };

    explicit CRecordPage(Shell& shell, Rows rows = All);
    void Apply() override;

private:
    class NameRows;

    Shell& m_shell;
    NameRows* m_names;
    QCheckBox* m_rename;
    RecordLimitRows* m_limits = nullptr;
};
