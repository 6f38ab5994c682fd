#pragma once

#include "capture/live/livecamera.h"
#include "capture/record/savequeue.h"
#include "capture/record/stillsofframes.h"

class ShotTarget;

// Takes the triggered frames on the camera's thread: counts each of them, and saves them if it is asked to. Unlike a
// time-lapse it skips none for a slow disk: the camera's thread waits until the queue has room.
class TriggeredFrames : public QObject {
    Q_OBJECT
public:
    TriggeredFrames(Services& services, Naming& naming, LiveCamera& camera, SaveQueue& queue,
                    ScaleBlobWriter writeScale);
    ~TriggeredFrames() override;

    // Counts the frames that are taken from now on, up to the limit (0: none), but not those that were already being
    // taken.
    void Begin(bool save, int limit);
    void End();
    void RestartNumbers();           // of the files
    const ShotTarget* Shots() const; // where frames are being saved; null: they aren't
    bool HasFailed() const;          // nothing can be saved any more

signals:
    void Arrived(int count, uint32_t lastNumber); // several at once when the window's thread is behind
    void Saved(int count, const QString& folder); // the last file of a run is written

private:
    class Receiver;
    void UpdateContext();
    void NotifyWhenSaved(std::shared_ptr<Receiver> ended);
    std::optional<unsigned> NextNumber();

    Services& m_services;
    Naming& m_naming;
    LiveCamera& m_camera;
    SaveQueue& m_queue;
    const ScaleBlobWriter m_writeScale;
    std::optional<unsigned> m_firstNumber; // of the files
    unsigned m_saved = 0;                  // since that one
    StillsOfFrames m_stills{m_camera};
    std::shared_ptr<Receiver> m_receiver; // between Begin and End
    std::shared_ptr<TapHold> m_tap;
};
