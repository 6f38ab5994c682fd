/*
 * Builds the window of the live picture and keeps it in step with the camera. Signals of the
 * camera reset selection and zoom, while the selection in the view is passed back to the camera.
 * The free functions find this window among those of the shell, ask before its picture is lost,
 * and tie the scaling of a view to the preferences.
 */
#include "capture/live/videoframe.h"

#include "capture/live/arealayer.h"
#include "capture/live/focuslayer.h"
#include "capture/live/liveindicators.h"
#include "capture/live/livesource.h"
#include "capture/live/livestatus.h"
#include "capture/live/roilayer.h"
#include "capture/live/settings.h"
#include "platform/glossan/glossan.h"
#include "view/losses.h"

// The indicators are made in the initialiser list and so are added before the layers in the body.
// They need the view and its LiveSource, which the base class has received by then.
CVideoFrame::CVideoFrame(Shell& shell, LiveCamera& camera, QWidget* parent)
    : CScopeFrame(WindowKind::Live, shell, new CScopeView(ViewKind::Live, std::make_unique<LiveSource>(camera)),
                  parent),
      m_camera(camera), m_indicators(View()->AddLayer<LiveIndicators>(camera, Live())),
      m_video(camera.Geometry().video), m_exposure(shell, camera)
{
    View()->AddLayer<FocusLayer>(*View(), camera);
    View()->AddLayer<RoiLayer>(*View(), camera); // below the small rectangles, which lie in it
    View()->AddLayer<AreaLayer>(*View(), camera);
    connect(&camera, &LiveCamera::GeometryChanged, this, &CVideoFrame::ResetLiveView);
    connect(&camera, &LiveCamera::Opened, this, &CVideoFrame::ResetLiveView);
    // With nothing selected the camera gets a null rectangle, which also follows from the reset of
    // the selection below.
    connect(View(), &CScopeView::SelectionChanged, &camera,
            [this] { m_camera.SetSelection(View()->SelectedPixels().value_or(QRect())); });
    ApplyLiveInterpolation(shell, *View(), Live().Display());
    View()->ZoomToFit();
    ShowCameraName();
}

// What was selected is somewhere else now, and a picture of another resolution is shown whole again.
void CVideoFrame::ResetLiveView()
{
    View()->SetSelection(std::nullopt);
    // The new size is stored and compared with the old one in one step. From 1920x1080 to 1280x720
    // the view is fitted again; at the same size the user's zoom stays.
    if (std::exchange(m_video, m_camera.Geometry().video) != m_camera.Geometry().video) View()->ZoomToFit();
}

bool CVideoFrame::CanClose()
{
    // After LetGo the question about closing the camera is skipped, and just the view itself can
    // still object.
    return m_isLetGo ? View()->MayClose() : CScopeFrame::CanClose();
}

LiveSource& CVideoFrame::Live()
{
    return static_cast<LiveSource&>(View()->Source());
}

void CVideoFrame::ShowFrameRate()
{
    // Without a frame the number is given as 0.
    const auto frame = m_camera.GrabFrame();
    const QString rate = RateText(m_camera.FrameRate(), frame ? frame->number : 0);
    GetShell().SetStatusText(kFrameRateField, m_series.isEmpty() ? rate : m_series + QLatin1String("; ") + rate);
}

void CVideoFrame::SetSeriesText(const QString& text)
{
    // The status bar is written again just when the text differs.
    if (std::exchange(m_series, text) != text) ShowFrameRate();
}

void CVideoFrame::ShowCameraName()
{
    setWindowTitle(QStringLiteral("%1 [%2]").arg(glossan_string("ids_video"), m_camera.Device().name));
    emit TitleChanged();
}

void CVideoFrame::UpdateIndicators()
{
    emit m_indicators->Repaint();
}

CVideoFrame* CurrentVideoFrame(Shell& shell)
{
    // The cast relies on the kind alone, so a window of kind Live has to be a CVideoFrame.
    for (ChildWindow* window : shell.Windows())
        if (window->Kind() == WindowKind::Live) return static_cast<CVideoFrame*>(window);
    return nullptr;
}

bool MayEndLivePicture(Shell& shell, ViewEnd end)
{
    CVideoFrame* frame = CurrentVideoFrame(shell);
    // Without a live window there is nothing to lose, and the answer is yes without a question.
    return !frame || MayLose(shell, {frame->View()}, end);
}

bool MayChangeReadout(Shell& shell, const LiveCamera& camera, int resolution, OptionValue hardwareBin)
{
    // A command that changes neither resolution nor binning passes without a question, even while
    // the size is locked. Otherwise the lock is looked at after the answer, because work may begin
    // while the question is open.
    const bool isSame = resolution == camera.Resolution() && hardwareBin == camera.Get(CameraOptionCode::HardwareBin);
    return isSame || (MayEndLivePicture(shell, ViewEnd::Resized) && !camera.IsSizeLocked());
}

void ApplyLiveInterpolation(Shell& shell, CScopeView& view, DisplayImage& display)
{
    // The lambda keeps references, so shell and display must last as long as the view, whose end
    // also ends the connection.
    const auto apply = [&] {
        display.SetInterpolation(DisplayInterpolation(shell.GetServices().profile.Get(CaptureSettings::kVideoInterp)));
        view.viewport()->update();
    };
    QObject::connect(&shell.Events(), &ShellEvents::PreferencesChanged, &view, apply);
    apply();
}
