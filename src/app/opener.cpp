#include "app/opener.h"

#include "app/commandline.h"
#include "app/download.h"
#include "app/recentfiles.h"
#include "files/formats/imagefile.h"
#include "platform/glossan/glossan.h"
#include "platform/glossan/shortlist.h"
#include "platform/trelm/recording.h"
#include "view/commands.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/stillimage.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QFileInfo>
#include <set>

using namespace Qt::StringLiterals;

namespace {
// A file from the web was only stored temporarily: it opens as a new image with its name.
NewImage ToShow(OpenedImage opened, const QString& path, bool web)
{
    NewImage image{std::move(opened.image), std::move(opened.info)};
    image.unsaved = web;
    (web ? image.title : image.path) = web ? QFileInfo(path).fileName() : path;
    return image;
}

// Decoding takes all cores but the window's. On a slow drive, the first window waits for as many files.
size_t FilesAtOnce()
{
    return std::clamp(std::thread::hardware_concurrency(), 3u, 8u) - 1;
}

// One text for all that couldn't be opened.
Failure CombineFailures(const std::vector<Failure>& failures)
{
    if (failures.size() == 1) return failures.front();
    QStringList texts;
    for (const Failure& failure : failures)
        texts += FailureText(failure).replace("\n\n"_L1, "\n"_L1); // empty lines part the files
    return Failure("ids_severalnotopened", {QString::number(failures.size()), ShortList(texts).join("\n\n"_L1)});
}
} // namespace

Opener::Opener(Shell& shell, const CommandTable& commands, RecentFiles& recent)
    : m_shell(shell), m_commands(commands), m_recent(recent), m_readers(FilesAtOnce())
{
    m_showTimer.setSingleShot(true);
    m_showTimer.callOnTimeout(this, &Opener::ShowNext);
}

Opener::~Opener()
{
    for (const RequestPtr& request : m_requests)
        request->progress->Cancel();
}

void Opener::Open(const QString& pathOrUrl)
{
    const QString path = AbsolutePath(pathOrUrl);
    if (!m_commands.FindFileWindow(path)) // a video may have grown since
        for (ChildWindow* window : m_shell.Windows())
            if (window->Path() == path) return m_shell.Activate(window);
    if (m_requested.contains(path)) return;

    m_requested.insert(path);
    m_new.push_back(
        std::make_shared<Request>(Request{path, IsWebAddress(pathOrUrl), std::make_shared<Progress>(), nullptr}));
    m_requests.push_back(m_new.back());
    // Not at once: who asks for several gets all of them into the row first.
    if (m_new.size() == 1)
        QMetaObject::invokeMethod(
            this, [this] { Guarded([this] { Begin(); }); }, Qt::QueuedConnection);
}

void Opener::Begin()
{
    constexpr size_t kMany = 50; // each gets a window of its own
    const std::vector<RequestPtr> requests = std::exchange(m_new, {});
    if (requests.size() > kMany &&
        !AskYesNo(m_shell.Window(), glossan_string("ids_openmany", {QString::number(requests.size())}),
                  DefaultAnswer::No))
        return Drop(requests);
    if (!m_dialog) {
        m_begun = 0;
        m_dialog = new CProgressDlg(m_shell.Window(), glossan_string("ids_openingimages"));
        connect(m_dialog, &CProgressDlg::Polling, this, &Opener::UpdateProgress);
    }
    m_begun += requests.size();
    for (const RequestPtr& request : requests)
        request->web ? Fetch(request) : Read(request, request->path);
}

void Opener::Fetch(const RequestPtr& request)
{
    if (!m_network) m_network = std::make_unique<QNetworkAccessManager>();
    auto* download =
        new Download(*m_network, QUrl(request->path), m_shell.GetServices().paths.TemporaryFolder(), request->progress);
    download->setParent(this);
    connect(download, &Download::Finished, this, [this, request, download] {
        download->deleteLater();
        try {
            Read(request, download->Take());
        } catch (...) {
            Ready(request, [error = std::current_exception()] { std::rethrow_exception(error); });
        }
    });
}

void Opener::Read(const RequestPtr& request, const QString& path)
{
    const FileWindowRow* row = m_commands.FindFileWindow(path);
    const auto read = [this, path, web = request->web,
                       readForWindow = row ? row->read : nullptr](Progress& progress) -> Show {
        const auto tidy = qScopeGuard([&] {
            if (web) QFile::remove(path);
        });
        const QString realPath = QFileInfo(path).canonicalFilePath();
        if (realPath.isEmpty()) throw Failure("ids_filenofound", {path});
        if (readForWindow) {
            AwaitRecording(path, progress);
            const FileStamp file = FileStamp::Of(path);
            return [=, this, make = readForWindow(path)] {
                ChildWindow* const old = WindowOf(realPath);
                if (old && m_videos.value(realPath) != file) m_shell.CloseWindow(old);
                if (ActivateWindowOf(realPath, path)) return;
                m_videos[realPath] = file;
                m_shell.CreateChildFrame(make(m_shell));
            };
        }
        const FileStamp file = FileStamp::Of(path);
        const auto opened = std::make_shared<OpenedImage>(OpenImageForDisplay(path, &progress));
        return [=, this] {
            if (ActivateWindowOf(realPath, path)) return;
            const CScopeView* view = m_shell.OpenImageWindow(ToShow(std::move(*opened), path, web));
            if (!web) view->Still()->SetPath(path, file); // others may have written to it since
        };
    };
    request->progress = m_readers.Run(this, Leavable(read), [this, request](JobResult<Show> result) {
        Ready(request, [result]() mutable { result.Take()(); });
    });
}

// A window may show the file by another path. Where those lead was found out when they were opened: the disk of a file
// that is open may not answer now.
ChildWindow* Opener::WindowOf(const QString& realPath) const
{
    for (ChildWindow* window : m_shell.Windows())
        if (!window->Path().isEmpty() && m_realPaths.value(window->Path(), window->Path()) == realPath) return window;
    return nullptr;
}

bool Opener::ActivateWindowOf(const QString& realPath, const QString& path)
{
    if (ChildWindow* const window = WindowOf(realPath)) {
        m_shell.Activate(window);
        return true;
    }
    m_realPaths[path] = realPath;
    return false;
}

void Opener::Ready(const RequestPtr& request, Show show)
{
    request->show = std::move(show);
    m_showTimer.start();
}

// One window in each turn of the event loop. Files may be read faster than their windows open: Cancel is seen between
// two of them.
void Opener::ShowNext()
{
    if (m_dialog && m_dialog->GetProgress().IsCancelled()) return Drop({m_requests.begin(), m_requests.end()});
    if (m_requests.empty() || !m_requests.front()->show) return;
    const RequestPtr request = m_requests.front();
    m_requests.pop_front();
    m_requested.remove(request->path);
    Guarded([&] {
        try {
            request->show();
            if (!request->web) m_recent.Add(request->path);
        } catch (const Failure& failure) {
            if (qstrcmp(failure.Key(), "ids_filenofound") == 0) m_recent.Remove(request->path);
            m_failures.push_back(failure);
        }
    });
    m_requests.empty() ? End() : m_showTimer.start();
}

// Abandons requests. Running jobs may end later; their results are ignored.
void Opener::Drop(const std::vector<RequestPtr>& requests)
{
    for (const RequestPtr& request : requests)
        request->progress->Cancel();
    const std::set<RequestPtr> dropped(requests.begin(), requests.end());
    std::erase_if(m_requests, [&](const RequestPtr& request) { return dropped.contains(request); });
    m_requested.clear();
    for (const RequestPtr& request : m_requests)
        m_requested.insert(request->path);
    m_requests.empty() ? End() : m_showTimer.start();
}

void Opener::End()
{
    if (m_dialog) {
        m_dialog->Finish();
        m_dialog->deleteLater();
        m_dialog = nullptr;
    }
    if (const auto failures = std::exchange(m_failures, {}); !failures.empty())
        ReportFailure(CombineFailures(failures));
}

void Opener::UpdateProgress()
{
    Progress& overall = m_dialog->GetProgress();
    if (overall.IsCancelled()) return Drop({m_requests.begin(), m_requests.end()});
    double done = double(m_begun) - double(m_requests.size());
    for (const RequestPtr& request : m_requests)
        done += request->show ? 1 : std::max(0.0, request->progress->Fraction());
    overall.Report(done, double(m_begun));
}
