#pragma once

#include "capture/live/exposureprogress.h"
#include "view/frames/scopeframe.h"

class DisplayImage;
class LiveSource;

// The window of the live picture.
class CVideoFrame : public CScopeFrame {
    Q_OBJECT
public:
    CVideoFrame(Shell& shell, LiveCamera& camera, QWidget* parent = nullptr);
    bool CanClose() override;
    void LetGo() { m_isLetGo = true; } // its camera was closed, which the user was asked about before
    LiveSource& Live();
    void ShowCameraName(); // in the title
    void UpdateIndicators();
    void ShowFrameRate();                    // in the status bar
    void SetSeriesText(const QString& text); // such as "3/10"; it stands before the frame rate

private:
    void ResetLiveView();

    LiveCamera& m_camera;
    ViewLayer* m_indicators;
    QSize m_video; // the size of the shown resolution
    ExposureProgress m_exposure;
    QString m_series;
    bool m_isLetGo = false;
};

// The window of the live picture among those of the program; null while no camera is open.
CVideoFrame* CurrentVideoFrame(Shell& shell);

// Before a command of the user closes the camera or opens another one: asks when something would be lost with the live
// picture.
bool MayEndLivePicture(Shell& shell, ViewEnd end);

// The same before a command that may have the sensor read in another resolution or binning. False also when work has
// begun meanwhile that needs the size.
bool MayChangeReadout(Shell& shell, const LiveCamera& camera, int resolution, OptionValue hardwareBin);

// Scales the video of a view as the preferences say, now and after each change of them.
void ApplyLiveInterpolation(Shell& shell, CScopeView& view, DisplayImage& display);
