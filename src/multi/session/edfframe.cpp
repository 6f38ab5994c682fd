/*
 * Shows the picture that a live session fuses, and over it the camera's own picture as an inset
 * that can be dragged to another corner. A redraw fetches the session's result and emits Changed,
 * from which the frame also learns whether camera frames still fit. Changed colours freeze the
 * session. Either trouble turns the border of the inset red and selects another prompt.
 */
#include "multi/session/edfframe.h"

#include "image/display.h"
#include "multi/session/settings.h"
#include "platform/glossan/glossan.h"
#include "platform/sebrinox/liveedf.h"

#include <QPainter>

namespace {

class CEdfView : public SessionSource {
public:
    CEdfView(const Profile& profile, const LiveCamera& camera)
        : SessionSource(profile.Get(LiveEdfSettings::kCalibrated), camera),
          m_session(sebrinox_edf_new(profile.Get(LiveEdfSettings::kMethod), camera.Geometry().GetLiveImageSize()))
    {
    }

    QSize Size() const override { return m_session->FrameSize(); }
    // Gives the picture last fetched by RequestRedraw, while Result asks the session anew.
    PackedDib Copy(CaptureInfo* info) const override
    {
        if (info) *info = Capture();
        return m_shown;
    }
    LiveSession& Session() override { return *m_session; }
    PackedDib Result() override { return m_session->sebrinox_edf_readdata(); }
    bool LeavesOut() const { return m_session->LeavesOut(); }

    void Paint(QPainter& painter, const ViewMap& map, const QRectF& clip) override
    {
        if (m_shown)
            PaintImage(painter, map, clip, m_display, Size());
        else
            painter.fillRect(map.ToClient(QRectF(QPointF(), Size())), Qt::black);
    }

    // Changed is emitted even when there is no picture yet, and OnSourceChanged needs that to
    // notice that time has run out.
    void RequestRedraw() override
    {
        m_shown = Result();
        if (m_shown) m_display.SetImage(m_shown);
        emit Changed(SourceChange::Pixels);
    }

private:
    const std::unique_ptr<LiveEdfSession> m_session;
    PackedDib m_shown;
    DisplayImage m_display;
};

class InsetLayer : public SessionLayer {
public:
    InsetLayer(CEdfFrame& frame, Profile& profile) : SessionLayer(frame), m_edf(frame), m_profile(profile) {}

    void Paint(QPainter& painter, const ViewMap&, const ExportOptions* saved) override
    {
        // What is exported or saved doesn't get the inset.
        if (saved) return;
        m_frame.PaintCamera(painter, GetOverlayRect(LiveEdfSettings::Corner(m_profile)));
        painter.setPen(QPen(m_edf.IsStuck() ? Qt::red : Qt::darkGray, 2)); // both pictures may show the same
        painter.drawRect(GetOverlayRect(LiveEdfSettings::Corner(m_profile)));
        if (!m_hoverCorner) return;
        painter.setPen(QPen(Qt::red, 0));
        // drawRect puts the right and bottom lines one pixel outside the rectangle, so it is made
        // smaller by one to keep them in view.
        painter.drawRect(GetOverlayRect(m_hoverCorner).adjusted(0, 0, -1, -1));
    }

    bool MousePress(const LayerMouse& mouse) override
    {
        if (mouse.button != Qt::LeftButton || !IsOver(LiveEdfSettings::Corner(m_profile), mouse)) return false;
        // A corner other than 0 is what marks a drag, so it starts with the corner where the inset
        // already is.
        Hover(LiveEdfSettings::Corner(m_profile));
        return true;
    }

    bool MouseMove(const LayerMouse& mouse) override
    {
        if (!m_hoverCorner) return false;
        int corner = 1;
        while (corner <= 4 && !IsOver(corner, mouse))
            ++corner;
        // Over none of the four, the loop ends at 5 and the stored corner is taken, so letting go
        // there changes nothing.
        Hover(corner <= 4 ? corner : LiveEdfSettings::Corner(m_profile));
        return true;
    }

    bool MouseRelease(const LayerMouse&) override
    {
        if (!m_hoverCorner) return false;
        // This has to come before Abort, which sets m_hoverCorner to 0.
        m_profile.Set(LiveEdfSettings::kCorner, m_hoverCorner);
        Abort();
        return true;
    }

    bool KeyPress(QKeyEvent*) override
    {
        // Read before Abort clears it. Whichever key is pressed ends the drag, and the result
        // tells whether there was one.
        const bool dragging = m_hoverCorner != 0;
        Abort();
        return dragging;
    }

    std::optional<QCursor> Cursor(const LayerMouse& mouse) override
    {
        if (m_hoverCorner) return Qt::ClosedHandCursor;
        return IsOver(LiveEdfSettings::Corner(m_profile), mouse) ? std::optional<QCursor>(Qt::OpenHandCursor)
                                                                 : std::nullopt;
    }

    void Abort() override { Hover(0); }

private:
    void Hover(int corner)
    {
        if (std::exchange(m_hoverCorner, corner) != corner) emit Repaint();
    }

    // Odd corners are on the left, those above 2 at the top: 1 is bottom left, 2 bottom right, 3
    // top left, 4 top right. At 25 percent, a client area of 1000 x 800 and a live size of 1600 x
    // 1200 give an inset of 250 x 188, and corner 2 puts it at 750, 612. The live width must not
    // be 0.
    QRect GetOverlayRect(int corner) const
    {
        const QSize client = m_frame.View()->viewport()->size(), live = m_frame.View()->Source().Size();
        const int width = client.width() * LiveEdfSettings::kInsetPercents[LiveEdfSettings::InsetSize(m_profile)] / 100;
        const int height = qRound(double(live.height()) * width / live.width());
        return {corner % 2 ? 0 : client.width() - width, corner > 2 ? 0 : client.height() - height, width, height};
    }

    bool IsOver(int corner, const LayerMouse& mouse) const
    {
        return GetOverlayRect(corner).contains(mouse.client.toPoint());
    }

    const CEdfFrame& m_edf;
    Profile& m_profile;
    int m_hoverCorner = 0; // where the inset would go; 0: it isn't dragged
};

// Also what sharpens: the sharpest picture stays.
bool ChangesLook(CameraOptionCode option)
{
    using enum CameraOptionCode;
    const auto isOneOf = [option](auto... options) { return ((option == options) || ...); };
    return isOneOf(Hue, Saturation, Brightness, Contrast, Gamma, Gray, Negative, ToneMapping, PseudoColorMap,
                   PseudoColorStart, PseudoColorEnd, BlackLevel, BlackBalanceRed, BlackBalanceGreen, BlackBalanceBlue,
                   Sharpness, SharpenStrength, SharpenRadius, SharpenThreshold);
}

} // namespace

CEdfFrame::CEdfFrame(Shell& shell, LiveCamera& camera, int number)
    : SessionFrame(WindowKind::Edf, shell, camera, std::make_unique<CEdfView>(shell.GetServices().profile, camera),
                   glossan_string("ids_edf") + QString::number(number))
{
    View()->AddLayer<InsetLayer>(*this, shell.GetServices().profile);
    // Started here, since hasExpired needs a running timer, and so that a new frame has the full
    // tolerance before it counts as lost.
    m_lastFit.start();
    connect(&Source(), &ImageSource::Changed, this, &CEdfFrame::OnSourceChanged);
    connect(&camera, &LiveCamera::OptionChanged, this, [this](CameraOptionCode option) {
        if (ChangesLook(option)) OnColorsChanged();
    });
    connect(&camera, &LiveCamera::EventReceived, this, [this](const CameraEvent& event) {
        if (event.kind == CameraEvent::LevelsChanged || event.kind == CameraEvent::CorrectionSwitched)
            OnColorsChanged();
    });
}

// Frames in other colours would leave patches. The user may set the colours back first, and then goes on with Freeze.
void CEdfFrame::OnColorsChanged()
{
    m_hasOtherColors = true;
    // The base is called directly, because the override below would clear the flag just set.
    SessionFrame::Freeze(true);
}

// An explicit call clears the colour warning, whether it freezes or goes on.
void CEdfFrame::Freeze(bool on)
{
    m_hasOtherColors = false;
    SessionFrame::Freeze(on);
}

const char* CEdfFrame::PromptKey() const
{
    // Changed colours come first, even if the picture is lost as well.
    if (m_hasOtherColors) return "ids_edfcolors";
    return m_isLost ? "ids_edflost" : "ids_edfprompt";
}

// A stage that is pushed soon comes back.
void CEdfFrame::OnSourceChanged(SourceChange change)
{
    constexpr int kTolerated = 3000; // milliseconds
    if (change != SourceChange::Pixels) return;
    // A fitting frame restarts the time before it is tested, so it ends the lost state at once. If
    // frames are left out for 3.1 seconds, the next redraw sets it. StateChanged is emitted just
    // when the state flips.
    if (!static_cast<CEdfView&>(Source()).LeavesOut()) m_lastFit.start();
    const bool isLost = m_lastFit.hasExpired(kTolerated);
    if (std::exchange(m_isLost, isLost) != isLost) emit StateChanged();
}
