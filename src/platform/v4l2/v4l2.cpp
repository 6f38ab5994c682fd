#include "platform/v4l2/v4l2.h"

#include "platform/v4l2/uvccamera.h"

#include <QDateTime>
#include <QDir>
#include <cerrno>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <unistd.h>

using namespace Qt::StringLiterals;

UvcCameras::UvcCameras(VideoKernel& kernel, QString folder) : m_kernel(kernel), m_folder(std::move(folder)) {}

UvcCameras::Node UvcCameras::Probe(const QString& path, qint64 changed) const
{
    Node node{.path = path, .changed = changed};
    try {
        const DeviceFile file(m_kernel, path);
        node.isReadable = file.Streams() && !VideoModes(file).empty();
        node.bus = file.Bus();
        // Who has such a camera shall be told why it can't be opened. A computer's own chips have nodes that are none.
        const bool isCamera = file.Streams() && node.bus.startsWith("usb-"_L1) && !FormatNames(file).isEmpty();
        if (node.isReadable || isCamera) node.name = file.Name();
    } catch (const Failure&) { // it is somebody else's, or was pulled just now: no camera for the program
    }
    return node;
}

// A camera has several nodes, whose numbers depend on what was plugged in first. The system's links are named for the
// camera itself; where there is none, the place where it is plugged in must do.
std::vector<UvcCameras::Found> UvcCameras::Scan()
{
    constexpr auto kNodes = QDir::Files | QDir::System;
    std::lock_guard lock(m_mutex);
    std::vector<Node> nodes;
    for (const QFileInfo& file : QDir(m_folder).entryInfoList({u"video*"_s}, kNodes, QDir::Name)) {
        const qint64 changed = file.metadataChangeTime().toMSecsSinceEpoch();
        const auto known = std::ranges::find_if(m_nodes, [&](const Node& node) {
            return node.path == file.canonicalFilePath() && node.changed == changed;
        });
        nodes.push_back(known == m_nodes.end() ? Probe(file.canonicalFilePath(), changed) : *known);
    }
    m_nodes = std::move(nodes);
    const auto isShown = [this](const Node& node) { // not for what only repeats a camera's pictures, compressed
        const auto isSame = [&](const Node& other) { return other.isReadable && other.bus == node.bus; };
        return !node.name.isEmpty() && (node.isReadable || std::ranges::none_of(m_nodes, isSame));
    };

    const QFileInfoList links = QDir(m_folder + u"/v4l/by-id"_s).entryInfoList(kNodes);
    std::vector<Found> cameras;
    for (const Node& node : m_nodes) {
        if (!isShown(node)) continue;
        const auto link = std::ranges::find(links, node.path, &QFileInfo::canonicalFilePath);
        QString id = link == links.end() ? node.bus : link->fileName();
        while (std::ranges::count(cameras, id, [](const Found& each) { return each.device.id; }))
            id += u'+'; // a second picture of the same camera, such as infrared
        cameras.push_back({{id, node.name}, node.path});
    }
    return cameras;
}

std::vector<CameraDevice> UvcCameras::List()
{
    std::vector<CameraDevice> devices;
    for (const Found& found : Scan())
        devices.push_back(found.device);
    return devices;
}

std::shared_ptr<ISarnixCamera> UvcCameras::Open(const QString& id)
{
    for (const Found& found : Scan())
        if (found.device.id == id) return std::make_shared<UvcCamera>(m_kernel, found.path);
    return nullptr;
}

UvcCameras& AttachedCameras()
{
    static UvcCameras cameras(SystemKernel(), u"/dev"_s);
    return cameras;
}

CameraWatch::Descriptor::Descriptor(int opened) : number(opened)
{
    if (number < 0) throw SystemFailure(errno);
}

CameraWatch::Descriptor::~Descriptor()
{
    close(number);
}

CameraWatch::CameraWatch(UvcCameras& cameras, std::function<void()> changed)
    : m_cameras(cameras), m_changed(std::move(changed)), m_folder(inotify_init1(IN_CLOEXEC | IN_NONBLOCK)),
      m_end(eventfd(0, EFD_CLOEXEC))
{
    const QByteArray folder = QFile::encodeName(cameras.Folder());
    if (inotify_add_watch(m_folder.number, folder, IN_CREATE | IN_DELETE | IN_ATTRIB) < 0)
        throw SystemFailure(errno, cameras.Folder());
    m_last = cameras.List();
    m_thread = std::thread([this] { Run(); });
}

CameraWatch::~CameraWatch()
{
    eventfd_write(m_end.number, 1);
    m_thread.join();
}

void CameraWatch::Run()
{
    // For each camera the system makes several nodes and links, and at last gives the right to use them.
    constexpr int kDebounceMs = 300; // milliseconds
    bool isPending = false;
    for (;;) {
        pollfd waiting[] = {{m_folder.number, POLLIN, 0}, {m_end.number, POLLIN, 0}};
        const int happened = poll(waiting, 2, isPending ? kDebounceMs : -1);
        if (waiting[1].revents) return;
        if (happened > 0) {
            char events[4096];
            isPending = read(m_folder.number, events, sizeof events) > 0 || isPending;
        } else if (happened == 0) {
            isPending = false;
            Guarded([this] {
                if (auto now = m_cameras.List(); std::exchange(m_last, now) != now) m_changed();
            });
        }
    }
}
