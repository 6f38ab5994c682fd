#pragma once

#include "view/frames/playerframe.h"

#include <QElapsedTimer>
#include <QTimer>

class SerReader;

class CNumEdit;

// The part of a sequence that a worker reads before the window opens, so that a slow disk doesn't block. Throws a
// Failure.
struct OpenedSequence {
    OpenedSequence(const QString& path);
    QString path;
    std::shared_ptr<SerReader> reader;
    PackedDib first;
};

// An SER sequence: the frames of a recording, one at a time, with a slider below. Frames are read in the background;
// when they are asked for faster than the disk gives them, only the newest is shown.
class CSerFrame : public CPlayerFrame {
    Q_OBJECT
public:
    CSerFrame(Shell& shell, const OpenedSequence& sequence, QWidget* parent = nullptr);

    void ShowFrame(int index); // brought into the range of frames
    int Index() const { return m_requested; }
    int FrameCount() const;
    void Step(int frames) override { ShowFrame(m_requested + frames); }
    void Play(bool on) override;
    bool IsPlaying() const override { return m_clock.isActive(); }

protected:
    void GoTo(int position) override { ShowFrame(position); }

private:
    QWidget* MakeNumber();
    void RequestFrame(int index);
    void OnClock();
    void Read();

    std::shared_ptr<SerReader> m_reader;
    int m_requested = 0;
    int m_shown = 0;
    bool m_reading = false;
    double m_rate;           // frames a second
    QTimer m_clock;          // runs while the sequence plays
    QElapsedTimer m_playing; // since the frame from which it plays
    int m_playedFrom = 0;
    CNumEdit* m_number;
};
