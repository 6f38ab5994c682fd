#pragma once

#include "base/jobs.h"
#include "platform/sarnix/camera.h"

#include <QString>
#include <functional>
#include <memory>
#include <vector>

class Recording;
struct RecordStatus;

// The live stream: from an open camera to the screen, to stills and to recordings.

// The cameras that there are now: the attached ones, and where there is none, the two usual simulated ones. On
// demand, every simulated one is there.
std::vector<CameraDevice> trelm_enum(bool astronomy, bool everySimulated = false);

// Calls back on a thread of its own when that list changes, as long as the result is kept. Throws a Failure.
std::shared_ptr<void> trelm_watch(std::function<void()> changed);

class TrelmSource;
using TrelmHandle = std::shared_ptr<TrelmSource>;

// Opens a camera by its id, without starting it. The path of a video file is an id too, and so is the address of a
// stream on the network (streamaddress.h), whose password nobody should see: show the name. Takes its time, until the
// progress is cancelled: call it from a job. Throws a Failure.
TrelmHandle trelm_device(const QString& id, const Progress& progress = {});
TrelmHandle trelm_device(std::shared_ptr<ISarnixCamera> camera); // one that is open already
std::shared_ptr<ISarnixCamera> trelm_get_interface(const TrelmHandle& handle);

// Frames go through the taps, in their order, and then into a slot of one, from which the screen takes the newest. Each
// function below may be called on any thread. Callbacks come on the camera's thread, recordEnded on the recording's. A
// callback only posts: it must not start or stop anything.
struct TrelmCallbacks {
    std::function<void()> frameReady; // the slot was empty and holds a frame now
    std::function<void(const CameraEvent&)> event;
    std::function<void(CameraFrame)> still; // that trelm_grab_still has asked for; without an image when it failed
    std::function<void(const RecordStatus&)> recordEnded; // whatever the cause: the file is closed
};
void trelm_start(const TrelmHandle& handle, TrelmCallbacks callbacks); // throws a Failure
// Ends a recording, too. No callback runs when it returns, but recordEnded is still to come when there was one.
void trelm_stop(const TrelmHandle& handle);
std::optional<CameraFrame> trelm_take(const TrelmHandle& handle); // the newest frame, once
std::optional<CameraFrame> trelm_grab(const TrelmHandle& handle); // the last frame, as often as wanted

// Takes a still, separately from the stream. If the camera has no such stills, the next frame serves, provided that it
// has the requested format and size.
bool trelm_can_grab(const TrelmHandle& handle, const StillRequest& request);
void trelm_grab_still(const TrelmHandle& handle, const StillRequest& request); // comes through the still callback

double trelm_get_framerate(const TrelmHandle& handle); // of the last seconds
double trelm_get_silence(const TrelmHandle& handle);   // seconds since the last frame, or since the start

// Frames and stills pass the taps (taps.h) that the stream was given before it started. They may outlive it.
class TapList;
void trelm_put_taps(const TrelmHandle& handle, std::shared_ptr<TapList> taps);

// Recording, which trelm_record_astro begins (recordoptions.h). Frames wait in a queue of limited size for their
// writer: a slow disk loses frames of the recording, never of the picture.
struct RecordStatus {
    bool running = false;
    bool saving = false; // no longer takes frames, but still writes the queued ones
    QString path;
    int taken = 0;      // frames, also those that still wait to be written
    int frames = 0;     // written; 0 at the end: there is no file
    int dropped = 0;    // came while the queue was full
    double seconds = 0; // since its start
    int64_t bytes = 0;
    QString error; // the text to show when it isn't what was asked for; empty otherwise
};

// Returns at once; recordEnded follows when the file is closed. Whoever keeps the result may let the stream go before
// that, and its camera. Else that waits for the disk.
std::shared_ptr<Recording> trelm_stop_record(const TrelmHandle& handle);
RecordStatus trelm_get_record(const TrelmHandle& handle);
