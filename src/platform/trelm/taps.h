#pragma once

#include "platform/sarnix/camera.h"

#include <QFlags>
#include <condition_variable>
#include <mutex>
#include <thread>

// A tap may change the picture and copies what it keeps. It never waits for the window. It runs on the thread that
// brings the picture, but never twice at once. Pictures of every kind may be grey or colour, with 8 to 16 bits a
// sample.
using FrameTap = std::function<void(CameraFrame& frame)>;

// Analysis sees the picture without overlays. What VideoOnly draws is in recordings and on the screen, not in captures.
enum class TapOrder { Correction, Stacking, Display, Analysis, Overlay, Capture, VideoOnly };

// The kinds of picture that a tap receives.
enum class TapPicture {
    Live = 1,     // the frames of the stream, which are also recorded, and captured where no still is needed
    Still = 2,    // separate stills; raw ones pass by all taps
    Playback = 4, // the frames of a video file in its own window
};
using TapPictures = QFlags<TapPicture>;
Q_DECLARE_OPERATORS_FOR_FLAGS(TapPictures)

class TapHold;

// An ordered list of taps. Any thread may add, remove and run them.
class TapList : public std::enable_shared_from_this<TapList> {
public:
    [[nodiscard]] std::shared_ptr<TapHold> Add(TapOrder order, TapPictures pictures, FrameTap tap);
    void Run(CameraFrame& frame, TapPicture kind);

private:
    friend class TapHold;
    struct Tap {
        TapOrder order;
        TapPictures pictures;
        FrameTap work;
        bool removed = false;
        std::thread::id runner{}; // none while it is idle
    };
    void Remove(const std::shared_ptr<Tap>& tap);

    std::mutex m_mutex; // guards the list and the state of its taps
    std::condition_variable m_finished;
    std::vector<std::shared_ptr<Tap>> m_taps;
};

// Removes a tap when it is destroyed, and returns once the tap no longer runs, unless the tap removes itself.
class TapHold {
public:
    TapHold(std::shared_ptr<TapList> list, std::shared_ptr<TapList::Tap> tap)
        : m_list(std::move(list)), m_tap(std::move(tap))
    {
    }
    ~TapHold() { m_list->Remove(m_tap); }
    TapHold(const TapHold&) = delete;

private:
    std::shared_ptr<TapList> m_list;
    std::shared_ptr<TapList::Tap> m_tap;
};
