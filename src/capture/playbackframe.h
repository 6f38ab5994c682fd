#pragma once

#include "capture/playbackfeed.h"
#include "view/frames/playerframe.h"

#include <QElapsedTimer>
#include <QTimer>

class PlaybackSource;
class QLabel;

// A video file. It plays at its own speed; where decoding is too slow for that, it plays slower instead of in jumps.
class CPlaybackFrame : public CPlayerFrame {
    Q_OBJECT
public:
    // first is the frame that was read from the file already.
    CPlaybackFrame(Shell& shell, std::shared_ptr<VideoFile> file, std::shared_ptr<TapList> taps, VideoFrame first,
                   QWidget* parent = nullptr);

    QString Path() const override { return m_path; }
    void Step(int frames) override;
    void Play(bool on) override;
    bool IsPlaying() const override { return m_playing; }
    void Seek(int64_t time);      // in microseconds
    QString PositionText() const; // "1:01:05/1:35:00"

protected:
    void GoTo(int position) override { Seek(int64_t(position) * 1000); }

private:
    void Request(std::function<void()> request);
    void PlayFrom(int64_t time);
    void Poll();
    bool ShowNext();
    void Show(const VideoFrame& frame);
    void OnEnd();
    int64_t Now() const { return m_playedFrom + m_clock.nsecsElapsed() / 1000; }

    PlaybackSource& m_source;
    const QString m_path;
    const int64_t m_duration;
    QLabel* m_place;
    int64_t m_time = 0; // of the frame that is shown
    bool m_playing = false;
    bool m_awaiting = false;         // the next frame is shown whatever its time
    std::function<void()> m_pending; // requested while a frame was awaited
    QElapsedTimer m_clock;           // since the frame from which it plays
    int64_t m_playedFrom = 0;
    QTimer m_timer;      // until the next frame is due
    PlaybackFeed m_feed; // last: its thread calls this object
};
