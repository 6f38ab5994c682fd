#pragma once

#include "base/profile.h"
#include "view/commands.h"

class CNumEdit;

inline constexpr IntSetting kBatchNumber{"BatchRecord", "Number", 10, 2, 10000};
inline constexpr IntSetting kBatchPause{"BatchRecord", "Inteval", 10, 0, 36000}; // in seconds

// How many recordings a batch has, and the pause between them.
class CBatchRecordDlg : public CPreferencePage {
    Q_OBJECT
public:
    explicit CBatchRecordDlg(Profile& profile);
    void Apply() override;

private:
    Profile& m_profile;
    CNumEdit* m_number;
    CNumEdit* m_pause;
};
