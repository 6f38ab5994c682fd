#include "app/opener.h"

#include "app/commandline.h"
#include "app/download.h"
#include "app/recentfiles.h"
#include "files/formats/imagefile.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/scopeview.h"
#include "view/shell.h"
#include "view/shownfile.h"
#include "view/stillimage.h"
#include "widgets/messages.h"
#include "widgets/progressdlg.h"

#include <QFileInfo>

using namespace Qt::StringLiterals;

namespace {
// What was fetched from the web has no place of its own yet: it is a new image with the name it had there.
NewImage ToShow(OpenedImage opened, const QString& path, bool web)
{
    NewImage image{std::move(opened.image), std::move(opened.info)};
    image.unsaved = web;
    (web ? image.title : image.path) = web ? QFileInfo(path).fileName() : path;
    return image;
}

// One text for all that couldn't be opened.
Failure CombineFailures(const std::vector<Failure>& failures)
{
    constexpr size_t kMaxListed = 10;
    if (failures.size() == 1) return failures.front();
    QStringList texts;
    for (size_t i = 0; i < std::min(failures.size(), kMaxListed); ++i)
        texts += FailureText(failures[i]).replace("\n\n"_L1, "\n"_L1); // empty lines part the files
    if (failures.size() > kMaxListed) texts += QStringLiteral("...");
    return Failure("ids_severalnotopened", {QString::number(failures.size()), texts.join("\n\n"_L1)});
}
} // namespace

Opener::Opener(Shell& shell, const CommandTable& commands, RecentFiles& recent)
    : m_shell(shell), m_commands(commands), m_recent(recent)
{
}

Opener::~Opener()
{
    for (const RequestPtr& request : m_requests)
        request->progress->Cancel();
}

void Opener::Open(const QString& pathOrUrl)
{
    const bool web = IsWebAddress(pathOrUrl);
    const QString path = AbsolutePath(pathOrUrl);
    if (ChildWindow* window = web ? nullptr : WindowShowing(m_shell, path)) return m_shell.Activate(window);
    for (const RequestPtr& request : m_requests)
        if (request->path == path) return;

    if (m_requests.empty()) Begin();
    ++m_asked;
    m_requests.push_back(std::make_shared<Request>(Request{path, web, std::make_shared<Progress>(), nullptr}));
    if (web)
        Fetch(m_requests.back());
    else
        Read(m_requests.back(), path);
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
    if (!QFileInfo::exists(path)) {
        m_recent.Remove(path);
        return Ready(request, [path] { throw Failure("ids_filenofound", {path}); });
    }
    if (const FileWindowRow* row = m_commands.FindFileWindow(path))
        return ReadInJob(
            request,
            [row, path](Progress& progress) {
                const auto make = row->read(path);
                progress.ThrowIfCancelled();
                return make;
            },
            [this](const FileWindowRow::MakeWindow& make) { m_shell.CreateChildFrame(make(m_shell)); });
    ReadInJob(
        request,
        [web = request->web, path](Progress& progress) {
            const auto tidy = qScopeGuard([&] {
                if (web) QFile::remove(path);
            });
            const FileStamp file = FileStamp::Of(path);
            return std::pair(OpenImageForDisplay(path, &progress), file);
        },
        [this, web = request->web, path](std::pair<OpenedImage, FileStamp> read) {
            const CScopeView* view = m_shell.OpenImageWindow(ToShow(std::move(read.first), path, web));
            if (!web) view->Still()->SetPath(path, read.second); // others may have written to it since
        });
}

template <class Work, class Show> void Opener::ReadInJob(const RequestPtr& request, Work work, Show show)
{
    request->progress = m_shell.GetServices().jobs.Run(this, std::move(work), [this, request, show](auto result) {
        auto kept = std::make_shared<decltype(result)>(std::move(result));
        Ready(request, [show, kept] { show(kept->Take()); });
    });
}

void Opener::Ready(const RequestPtr& request, std::function<void()> show)
{
    request->show = std::move(show);
    // Not at once: who asks for several gets all of them into the row first.
    QMetaObject::invokeMethod(this, &Opener::ShowReady, Qt::QueuedConnection);
}

void Opener::ShowReady()
{
    while (!m_requests.empty() && m_requests.front()->show) {
        const RequestPtr request = m_requests.front();
        m_requests.pop_front();
        Guarded([&] {
            try {
                request->show();
                if (!request->web) m_recent.Add(request->path);
            } catch (const Failure& failure) {
                m_failures.push_back(failure);
            }
        });
    }
    if (m_requests.empty()) End();
}

void Opener::Begin()
{
    m_asked = 0;
    m_dialog = new CProgressDlg(m_shell.Window(), glossan_string("ids_openingimages"));
    connect(m_dialog, &CProgressDlg::Polling, this, &Opener::UpdateProgress);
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
    double done = double(m_asked - m_requests.size());
    for (const RequestPtr& request : m_requests) {
        if (overall.IsCancelled()) request->progress->Cancel();
        done += request->show ? 1 : std::max(0.0, request->progress->Fraction());
    }
    overall.Report(done, double(m_asked));
}
