#pragma once

#include "platform/trelm/trelm.h"

#include <QObject>

class LiveCamera;
struct Services;

// When a recording ends by itself.
struct RecordTarget {
    int seconds = 0; // 0: no limit
    int frames = 0;  // likewise
};

// Records the live video. LiveCamera owns the recorder, and has the state Recording while a recording runs.
class LiveRecorder : public QObject {
    Q_OBJECT
public:
    LiveRecorder(Services& services, LiveCamera& camera) : m_services(services), m_camera(camera) {}

    void Start(const QString& path, const RecordTarget& target);
    void Stop(); // returns at once; Ended follows when the file is written
    RecordStatus Status() const;

    // Recordings of cameras that are closed, whose files are still being written. Ended follows for each.
    const std::vector<std::shared_ptr<class Recording>>& Unfinished() const { return m_unfinished; }

    const RecordTarget& Target() const { return m_target; }
    bool NeedsOneFormat() const; // an SER file is recorded: a change of colours or bit depth would end it

    // Whether a series of recordings runs, also in the pauses between them.
    bool IsBatch() const { return m_isBatch; }
    void SetBatch(bool on) { m_isBatch = on; }

signals:
    void Ended(const RecordStatus& status); // whatever the cause

private:
    friend class LiveCamera; // sets the stream and calls these
    void OnRecordEnded(const RecordStatus& status);
    void OnCameraCloses();
    void AwaitFiles(); // at the end

    Services& m_services;
    LiveCamera& m_camera;
    TrelmHandle m_stream;                                       // null while the camera is closed
    std::vector<std::shared_ptr<class Recording>> m_unfinished; // a state of the camera has the same name
    RecordTarget m_target;
    bool m_isBatch = false;
};
