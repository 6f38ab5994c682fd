#pragma once

#include "base/memory.h"
#include "files/formats/metadatastore.h"
#include "files/formats/naming.h"
#include "platform/quandril/quandril.h"
#include "view/save/captureoptions.h"

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <thread>

// Makes the attachment by which a saved picture keeps its scale, in pixels per metre, and the calibration's name.
// The folder `measure` defines the format. Called on the queue's threads.
using ScaleBlobWriter = std::function<QByteArray(double scale, const QString& calibrationName)>;

// The progress of a series.
struct ShotCounts {
    int waiting = 0; // those that are being written too
    int saved = 0;
    int failedInRow = 0; // up to now
    QString folder{};    // that holds all saved pictures: their dates and targets may put them into several
};

// What the pictures of one series have in common. Made on the window's thread; from the first shot on it belongs to the
// queue.
struct ShotSeries {
    Naming naming;                    // a copy of the program's, with the user's choices for this series
    QString folder;                   // may get sub-folders
    std::optional<unsigned> number{}; // of the next one, in place of the running number
    bool timestampFile = false;       // each shot adds a line to a text file beside it
    ScaleBlobWriter writeScale{};
    int utcOffset = QDateTime::currentDateTime().offsetFromUtc(); // seconds; names don't run back when summer time ends
    ShotCounts counts{};                                          // kept by the queue: ask there
};

// How the pictures of one capture format are written.
struct ShotFileType {
    QString extension; // empty: as Naming has it
    SaveOptions options;
    bool eightBits = false; // reduce deeper images to 8 bits per sample
};

struct SaveQueueItem {
    std::shared_ptr<ShotSeries> series;
    PackedDib image;
    CaptureInfo capture;
    QDateTime taken;
    double scale = 0; // pixels per metre; 0: not calibrated
    QString calibrationName{};
    QString target{}; // may name the sub-folder
    CaptureOptions options{};
    std::optional<CMetadataStore> metadata{}; // of this moment: the user may change it during a series
    ShotFileType fileType{};
};

// Whether one more picture may wait for the disk: any number while memory is plentiful, else a few.
bool CanQueueCapture(int64_t availableMemory, int waiting);

// Saves pictures that come faster than they can be written. Those for one folder get their names in the order in
// which they came, and nothing that exists is ever written over. A disk that doesn't answer holds up only its folders.
class SaveQueue {
public:
    // workers: for each folder; 0: by the number of cores.
    explicit SaveQueue(std::function<int64_t()> availableMemory = AvailableMemory, int workers = 0);
    ~SaveQueue(); // returns when everything is written
    SaveQueue(const SaveQueue&) = delete;

    // Any thread. Never waits for the disk: it refuses a shot when memory is short.
    bool EnqueueCapture(SaveQueueItem shot);

    ShotCounts GetCounts(const ShotSeries& series) const;
    int Waiting() const; // of all series; those that are being written too

private:
    struct Folder {
        int workers = 0;       // that are at one of its shots
        bool isNaming = false; // one of them gives its shot a name
    };
    Folder& FolderOf(const SaveQueueItem& shot) { return m_folders[shot.series->folder]; }
    void SaveWorkerThread();
    void AddWorker();
    std::deque<SaveQueueItem>::iterator FirstFree();
    std::optional<SaveQueueItem> Next();
    QString GiveName(const SaveQueueItem& shot);
    void Finish(const SaveQueueItem& shot, const QString& saved); // empty: it failed

    const std::function<int64_t()> m_availableMemory;
    const int m_workersOfFolder;

    mutable std::mutex m_mutex; // guards what follows
    std::condition_variable m_changed;
    std::deque<SaveQueueItem> m_shots;
    int m_waiting = 0;
    bool m_closing = false;
    std::map<QString, Folder> m_folders;
    int m_busy = 0;                     // workers that are at a shot
    std::vector<std::thread> m_workers; // last: they use all of the above
};
