#pragma once

#include "base/jobs.h"
#include "capture/live/liverecorder.h"

#include <QTimer>

struct Naming;

// A series of recordings with a pause after each. Owned by the program.
class BatchRecord : public QObject {
    Q_OBJECT
public:
    BatchRecord(JobRunner& jobs, Naming& naming, LiveCamera& camera);

    // The first recording starts at once. Throws a Failure when it can't.
    void Start(int number, int pause); // in seconds
    void SkipPause();                  // starts the next recording now
    void Stop();                       // also the recording that runs

    bool IsRunning() const { return m_number > 0; }
    int Number() const { return m_number; }
    int Done() const { return m_done; }
    int Pause() const { return m_pause; }
    int PauseElapsed() const; // seconds of the pause that have passed

signals:
    void Changed();

private:
    void RecordNext();
    void Record();
    void OnRecordEnded(const RecordStatus& status);
    void End();

    JobRunner& m_jobs;
    Naming& m_naming;
    LiveCamera& m_camera;
    int m_number = 0; // 0: none runs
    int m_done = 0;
    QString m_path; // of its latest recording
    int m_pause = 0;
    QTimer m_next;
    std::shared_ptr<Progress> m_makingFolder;
};
