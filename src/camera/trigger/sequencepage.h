#pragma once

#include "base/presets.h"
#include "camera/trigger/sequence.h"
#include "view/commands.h"

class CListCtrlCy;
class CNumEdit;
class LiveCamera;
class QComboBox;
class QMenu;
class TimeField;

// The page of the trigger sheet on which the camera's sequence is edited, saved and loaded. It works on a copy.
class CSequencePage : public CPreferencePage {
public:
    CSequencePage(Profile& profile, LiveCamera& camera, LiveSequence& sequence, std::function<void(int steps)> applied);
    void Apply() override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    enum Column { IndexColumn, ExposureColumn, GainColumn, DelayColumn };

    void LayOut();
    SequenceType Type() const;
    void OnNumberReturn();
    void SetRowCount(int count);
    void LoadSequenceIntoList(const SequenceRecord& record);
    void ShowSteps();
    void OnCellDoubleClick(int row, int column);
    std::optional<uint32_t> AskValue(int column);
    SequenceRecord CollectSteps(bool allowEmpty); // throws a Failure
    void CheckStep(size_t row) const;

    void OnShowMenu(QMenu& menu);
    void ExportSequenceText();
    void ImportSequence();

    Profile& m_profile;
    LiveCamera& m_camera;
    LiveSequence& m_sequence;
    const std::function<void(int steps)> m_applied;
    const bool m_hasGain;
    PresetStore m_saved;
    std::vector<SequenceStep> m_steps;
    QComboBox* m_type;
    CNumEdit* m_number;
    CListCtrlCy* m_list;
    TimeField* m_launch = nullptr; // where a launch time is on offer
};
