#pragma once

#include "base/filestamp.h"
#include "base/jobs.h"

#include <QHash>
#include <QNetworkAccessManager>
#include <QObject>
#include <QSet>
#include <QTimer>
#include <deque>

class CommandTable;
class CProgressDlg;
class ChildWindow;
class RecentFiles;
class Shell;

// Opens files and addresses in windows. A few files are read at a time, and their windows appear in the order of the
// requests. Jobs read them, so Cancel also works when a drive doesn't answer.
class Opener : public QObject {
    Q_OBJECT
public:
    Opener(Shell& shell, const CommandTable& commands, RecentFiles& recent);
    ~Opener() override;

    void Open(const QString& pathOrUrl); // shows the window that has the file already, if there is one

private:
    using Show = std::function<void()>; // makes the window, or throws what went wrong
    struct Request {
        QString path; // or the address
        bool web;
        std::shared_ptr<Progress> progress;
        Show show; // once it is ready
    };
    using RequestPtr = std::shared_ptr<Request>;

    void Begin();
    void Fetch(const RequestPtr& request);
    void Read(const RequestPtr& request, const QString& path);
    ChildWindow* WindowOf(const QString& realPath) const;
    bool ActivateWindowOf(const QString& realPath, const QString& path);
    void Ready(const RequestPtr& request, Show show);
    void ShowNext();
    void Drop(const std::vector<RequestPtr>& requests);
    void End();
    void UpdateProgress();

    Shell& m_shell;
    const CommandTable& m_commands;
    RecentFiles& m_recent;
    std::vector<RequestPtr> m_new;     // asked for since the last turn of the event loop
    std::deque<RequestPtr> m_requests; // all requests, in their order
    QSet<QString> m_requested;         // their paths
    size_t m_begun = 0;                // requests since the queue was last empty
    QTimer m_showTimer;
    QHash<QString, QString> m_realPaths; // of the files that were opened
    QHash<QString, FileStamp> m_videos;  // as they were opened; one that was being recorded is opened anew
    std::vector<Failure> m_failures;
    QPointer<CProgressDlg> m_dialog;
    std::unique_ptr<QNetworkAccessManager> m_network; // made for the first address
    JobRunner m_readers;
};
