#pragma once

#include "view/scopeframe.h"

#include <QElapsedTimer>
#include <QTimer>

class QSlider;
class QSpinBox;
class QToolButton;
class SerReader;

// An SER sequence: the frames of a recording, one at a time, with a slider below. Frames are read in the background;
// when they are asked for faster than the disk gives them, only the newest is shown.
class CSerFrame : public CScopeFrame {
    Q_OBJECT
public:
    CSerFrame(Shell& shell, const QString& path, QWidget* parent = nullptr); // throws a Failure

    void ShowFrame(int index); // brought into the range of frames
    int Index() const { return m_wanted; }
    int FrameCount() const;
    void Play(bool on); // from the start when the last frame is shown
    bool IsPlaying() const { return m_clock.isActive(); }

private:
    QWidget* MakeBar();
    QToolButton* AddButton(QWidget* bar, const char* icon, const char* tip, const std::function<void()>& action);
    void Want(int index);
    void OnClock();
    void Read();

    std::shared_ptr<SerReader> m_reader;
    int m_wanted = 0;
    int m_shown = 0;
    bool m_reading = false;
    double m_rate;           // frames a second
    QTimer m_clock;          // runs while the sequence plays
    QElapsedTimer m_playing; // since the frame from which it plays
    int m_playedFrom = 0;
    QToolButton* m_play;
    QSlider* m_slider;
    QSpinBox* m_number;
};
