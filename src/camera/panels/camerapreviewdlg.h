#pragma once

#include "camera/camerapanel.h"

class QComboBox;
class QFormLayout;
class QPushButton;
struct Command;

// Takes stills and recordings, and chooses their sizes and formats.
class CCameraPreviewDlg : public CCameraBaseDlg {
public:
    CCameraPreviewDlg(Shell& shell, LiveCamera& camera, const CommandTable& commands);
    void UpdateFromCamera() override;
    void DetachCamera() override;
    void OnOptionChanged(CameraOptionCode option) override;
    void OnGeometryChanged() override;
    void OnStateChanged(bool, uint32_t) override { UpdateEnabled(); }
    void EnableControls(bool reset) override;
    void OnPreferencesChanged() override;

protected:
    virtual void UpdateEnabled();
    virtual void OnRecord(); // the second button

    QFormLayout* m_form;
    QPushButton* m_record;
    bool m_savesAtOnce = false; // the second button, in place of recording
    QComboBox* m_resolutions;
    QComboBox* m_stills;

private:
    void RunOnLivePicture(const Command& command);
    QComboBox* AddList(const char* objectName, const QString& name, std::function<void(int value)> choose);
    void FillLiveList();
    void FillStillList();
    bool OffersLiveSizes() const;
    void OnLiveResolutionSelected(int index);
    void OnStillResolutionSelected(int index);
    void FillCaptureFormats();
    void ShowRecording(bool isRecording); // on the button that starts and stops it

    const CommandTable& m_commands;
    const Command* m_snapCommand = nullptr;
    const Command* m_recordCommand = nullptr;
    QPushButton* m_snap;
    QComboBox* m_formats;
    int m_lastStill = 0; // among the live sizes, while those are offered
};
