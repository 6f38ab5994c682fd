#pragma once

#include "capture/live/livecamera.h"
#include "capture/overlay/textoverlay.h"
#include "capture/overlay/watermark.h"
#include "view/viewlayer.h"

class Shell;

// What is drawn into the camera's pictures: marker, watermark, and the text with the scale bar. Its taps do it, so
// screen, recordings and stills show the same. It is a layer of the live window, whose keys and rulers it follows. A
// video that is played in a window of its own has one too.
class VideoOverlay : public ViewLayer {
public:
    VideoOverlay(Shell& shell, CScopeView& view, LiveCamera& camera);
    // taps: those of a played video, which run on the window's thread. refresh shows its frame anew. hasText: the video
    // was recorded with a text, so it gets no other.
    VideoOverlay(Shell& shell, CScopeView& view, TapList& taps, std::function<void()> refresh,
                 std::function<bool()> hasText);
    ~VideoOverlay() override;

    void trelm_set_water(std::shared_ptr<const WatermarkSource> source); // null removes it
    bool trelm_water_can() const { return m_watermark.source != nullptr; }
    QString WatermarkPath() const { return trelm_water_can() ? m_watermark.source->path : QString(); }
    QPoint trelm_water_move(QPoint by); // both return the new position
    int trelm_water_rotate(int by);     // thousandths of a degree
    QString PositionText() const;       // of marker and watermark

    void Paint(QPainter& painter, const ViewMap& map, const ExportOptions* saved) override;
    bool KeyPress(QKeyEvent* event) override;
    void OnViewChanged() override;
    void OnSourceChanged(SourceChange change) override;

private:
    // All that the taps need. The window's thread replaces it whole.
    struct Scene {
        MarkerGeometry marker;
        MarkerText text;
        Watermark watermark;
        bool marksInCaptures = true;
        CaptureContext context;
        ScaleUnit unit;
        double tick = 0; // of the rulers, in pixels of the sensor
        QString clarityLabel;
        std::vector<std::pair<QSize, QRect>> stillParts; // by size, the part to which stills are cropped

        bool HasMarks() const { return marker.kind != MarkerKind::None || watermark.source; }
    };
    class Painter;

    VideoOverlay(Shell& shell, CScopeView& view, LiveCamera* camera);
    CaptureContext Context() const;
    double Tick(const CaptureContext& context) const;
    void OnOverlayChanged(); // in the settings
    void UpdateLiveScaleBar();
    std::shared_ptr<const Scene> CurrentScene() const;
    void AddTap(TapList& taps, TapPicture kind);
    void AddVideoOnlyTap(TapList& taps);

    Shell& m_shell;
    CScopeView& m_view;
    LiveCamera* m_camera; // null over a played video
    std::function<void()> m_refresh;
    std::function<bool()> m_hasText;
    MarkerGeometry m_marker;
    MarkerText m_text;
    Watermark m_watermark;
    bool m_marksInCaptures = true;

    mutable std::mutex m_mutex; // guards the scene
    std::shared_ptr<const Scene> m_scene;

    std::vector<std::shared_ptr<TapHold>> m_taps;
};
