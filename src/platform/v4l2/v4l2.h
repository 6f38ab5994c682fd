#pragma once

#include "platform/sarnix/camera.h"

#include <mutex>
#include <thread>

class VideoKernel;

// The USB cameras that are plugged in. All functions may be called on any thread.
class UvcCameras {
public:
    UvcCameras(VideoKernel& kernel, QString folder); // in which the system keeps its devices

    std::vector<CameraDevice> List();
    std::shared_ptr<ISarnixCamera> Open(const QString& id); // null when it isn't there; throws a Failure
    const QString& Folder() const { return m_folder; }

private:
    struct Node {
        QString path;
        qint64 changed = 0; // when the system made it or gave it to somebody
        QString name;       // empty: no camera
        QString bus;
        bool isReadable = false; // sends in a format that the program understands
    };
    struct Found {
        CameraDevice device;
        QString path;
    };
    std::vector<Found> Scan();
    Node Probe(const QString& path, qint64 changed) const;

    VideoKernel& m_kernel;
    const QString m_folder;
    std::mutex m_mutex;
    std::vector<Node> m_nodes; // cached: probing a device may wake it up, which is slow
};
UvcCameras& AttachedCameras(); // those of this machine

// Watches for hot-plug events; calls back on a thread of its own until it is destroyed.
class CameraWatch {
public:
    CameraWatch(UvcCameras& cameras, std::function<void()> changed); // throws a Failure
    ~CameraWatch();
    CameraWatch(const CameraWatch&) = delete;

private:
    struct Descriptor {
        explicit Descriptor(int opened);
        ~Descriptor();
        Descriptor(const Descriptor&) = delete;
        const int number;
    };
    void Run();

    UvcCameras& m_cameras;
    const std::function<void()> m_changed;
    const Descriptor m_folder, m_end; // the second is written to when it is to end
    std::vector<CameraDevice> m_last;
    std::thread m_thread;
};
