#pragma once

#include <chrono>
#include <functional>

class LiveCamera;
class QWidget;
struct CaptureRuns;

// Whether the disk has all recordings of closed cameras, and all shots.
bool IsWritten(const CaptureRuns& runs, const LiveCamera& camera);

// At a logout that may still be called off: waits for recordings and shots on their way to the disk, or until it is
// over. Not for those of a capture that goes on, which might never end. False: the user cancels.
bool AwaitDisk(const CaptureRuns& runs, const LiveCamera& camera, QWidget* window, const std::function<bool()>& isOver);

// When the program ends. Both return true once everything is written. A disk that no longer answers would keep the
// program for ever: when nothing has been written for the timeout, a terminated program gives up.
constexpr std::chrono::seconds kLongestSilence{20};

// What takes longer than a moment is shown, as there is no other window any more. The user may give up, too, and is
// told what is lost.
bool FinishFiles(CaptureRuns& runs, const LiveCamera& camera, const std::function<bool()>& isTerminated,
                 std::chrono::milliseconds timeout = kLongestSilence);

// Without a window, and without handling any event.
bool AwaitFiles(const CaptureRuns& runs, const LiveCamera& camera, std::chrono::milliseconds timeout = kLongestSilence);
