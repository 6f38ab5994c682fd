#pragma once

#include <QDialog>

class CNumEdit;
class CPathEdit;
class Profile;
class VideoOverlay;

// Chooses the watermark of the running camera. OK keeps it open when the picture can't be used. A drawing that can't be
// read leaves the watermark as it was.
class CWatermarkDlg : public QDialog {
    Q_OBJECT
public:
    CWatermarkDlg(QWidget* parent, Profile& profile, VideoOverlay& overlay);
    void accept() override;

private:
    Profile& m_profile;
    VideoOverlay& m_overlay;
    CPathEdit* m_path;
    CNumEdit* m_transparency;
};

// Ask for the watermark's place and for its angle.
void trelm_water_movedlg(VideoOverlay& overlay, QWidget* parent);
void trelm_water_rotatedlg(VideoOverlay& overlay, QWidget* parent);
