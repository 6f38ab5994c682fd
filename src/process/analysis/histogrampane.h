#pragma once

#include <QPointer>
#include <QWidget>
#include <memory>

class CHistogramCtrl;
class CScopeView;
class HistogramTap;
class LiveCamera;
class Shell;
struct SampleCounts;

// The histogram of the image in front, or of the live camera. Nothing is counted while it is hidden.
class CHistogramPane : public QWidget {
    Q_OBJECT
public:
    static constexpr int kId = 560;

    CHistogramPane(Shell& shell, LiveCamera& camera);
    ~CHistogramPane() override;
    QSize sizeHint() const override;

protected:
    void showEvent(QShowEvent*) override;
    void hideEvent(QHideEvent*) override;

private:
    void Follow(CScopeView* view);
    void UpdateHistogramForView();
    void UpdateHistogramPane(const SampleCounts& histogram);
    void CountStill();
    void SetSource(bool camera);
    void UpdateTap();
    void OnCameraOpened();
    void OnCameraClosed();
    bool IsCameraGray() const;
    void EditOptions();
    void Export();

    Shell& m_shell;
    LiveCamera& m_camera;
    CHistogramCtrl* m_control;
    QAction* m_pause;
    QPointer<CScopeView> m_view;
    QMetaObject::Connection m_viewChanges;
    bool m_visible = false;
    bool m_attached = false; // to the camera
    std::unique_ptr<HistogramTap> m_tap;

    // One still is counted at a time. Of those that come meanwhile, as in a preview, only the last one is.
    bool m_counting = false;
    bool m_countAgain = false;
};
