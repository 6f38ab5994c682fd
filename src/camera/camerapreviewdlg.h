#pragma once

#include "camera/camerapanel.h"

class QComboBox;
class QFormLayout;
class QPushButton;

// Takes stills and recordings, and chooses the size and the depth of the picture.
class CCameraPreviewDlg : public CCameraBaseDlg {
public:
    CCameraPreviewDlg(Shell& shell, LiveCamera& camera, const CommandTable& commands);
    void UpdateFromCamera() override;
    void OnOptionChanged(CameraOption option) override;
    void OnStateChanged() override;

private:
    QPushButton* MakeButton(const QString& text, int command);

    const CommandTable& m_commands;
    QFormLayout* m_form;
    QPushButton* m_snap;
    QPushButton* m_record;
    QComboBox* m_resolutions;
    QComboBox* m_depths;
};
