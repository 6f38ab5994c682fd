#pragma once

#include "base/jobs.h"

#include <QNetworkAccessManager>
#include <QObject>
#include <deque>

class CommandTable;
class CProgressDlg;
class RecentFiles;
class Shell;

// Opens files and addresses in windows. Files are read side by side, but their windows appear in the order asked for.
class Opener : public QObject {
    Q_OBJECT
public:
    Opener(Shell& shell, const CommandTable& commands, RecentFiles& recent);
    ~Opener() override;

    void Open(const QString& pathOrUrl); // shows the window that has the file already, if there is one

private:
    struct Request {
        QString path; // or the address
        bool web;
        std::shared_ptr<Progress> progress;
        std::function<void()> show; // once it is ready: makes the window, or throws what went wrong
    };
    using RequestPtr = std::shared_ptr<Request>;

    void Begin();
    void Fetch(const RequestPtr& request);
    void Read(const RequestPtr& request, const QString& path);
    template <class Work, class Show> void ReadInJob(const RequestPtr& request, Work work, Show show);
    void Ready(const RequestPtr& request, std::function<void()> show);
    void ShowReady();
    void End();
    void UpdateProgress();

    Shell& m_shell;
    const CommandTable& m_commands;
    RecentFiles& m_recent;
    std::deque<RequestPtr> m_requests; // in the order asked for
    size_t m_asked = 0;                // since there was nothing to do
    std::vector<Failure> m_failures;
    QPointer<CProgressDlg> m_dialog;
    std::unique_ptr<QNetworkAccessManager> m_network; // made for the first address
};
