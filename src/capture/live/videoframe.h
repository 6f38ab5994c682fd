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
};

// The window of the live picture among those of the program; null while no camera is open.
CVideoFrame* CurrentVideoFrame(Shell& shell);

// Scales the video of a view as the preferences say, now and after each change of them.
void ApplyLiveInterpolation(Shell& shell, CScopeView& view, DisplayImage& display);
