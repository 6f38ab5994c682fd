#pragma once

#include "view/commands.h"
#include "widgets/settingcontrols.h"

class QLabel;
class RecordLimitRows;
struct Naming;
struct RecordSettings;

inline constexpr IntSetting kBatchNumber{"BatchRecord", "Number", 10, 2, 10000};
inline constexpr IntSetting kBatchPause{"BatchRecord", "Inteval", 10, 0, 36000}; // in seconds

// The number of recordings in a batch and the pause between them. With the naming, also the limits of each recording;
// in the preferences, another page has these.
class CBatchRecordDlg : public CPreferencePage {
    Q_OBJECT
public:
    explicit CBatchRecordDlg(Profile& profile, Naming* naming = nullptr);
    void Apply() override;

private:
    RecordSettings Limited() const;
    void ShowWarning();

    SettingControls m_settings;
    Naming* const m_naming;
    RecordLimitRows* m_limits = nullptr;
    QLabel* m_endless = nullptr;
};
