#pragma once

#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "view/frames/scopeframe.h"
#include "view/shell.h"

#include <QStackedWidget>
#include <QTemporaryDir>
#include <latch>
#include <map>
#include <memory>

// The program around the windows, as small as a test needs it: one stack of windows, settings and files in a temporary
// folder. What it is asked for is kept for the test to look at, failures too.
class FakeShell : public Shell {
public:
    explicit FakeShell(bool astronomy = false)
        : m_profile(m_folder.filePath(QStringLiteral("settings.conf")), astronomy)
    {
        m_edition.features.astronomy = astronomy;
        glossan_init(SourcePath("lang"), QStringLiteral("en"));
        SetFailureReporter([this](const Failure& failure) { failures << QString::fromLatin1(failure.Key()); });
        m_stack.resize(800, 600);
    }
    ~FakeShell() override
    {
        DeleteWindows();
        SetFailureReporter({});
    }
    void DeleteWindows() // for tests that make what the windows need after the shell
    {
        while (!m_windows.isEmpty())
            delete m_windows.takeLast();
    }

    Services& GetServices() override { return m_services; }
    Naming& GetNaming() override
    {
        if (!m_naming) m_naming = std::make_unique<Naming>(m_services);
        return *m_naming;
    }
    QWidget* Window() override { return &m_stack; }

    void OpenPath(const QString& path) override { opened << path; }
    CScopeView* OpenImageWindow(NewImage image) override
    {
        const bool activate = image.activate;
        auto* frame = new CImageFrame(*this, std::move(image));
        CreateChildFrame(frame, activate);
        return frame->View();
    }
    void CreateChildFrame(ChildWindow* window, bool activate = true) override
    {
        m_windows << window;
        m_stack.addWidget(window);
        if (activate) Activate(window);
        emit Events().WindowOpened(window);
    }
    void Activate(ChildWindow* window) override
    {
        if (window == m_active) return;
        if (m_active) m_active->OnActivated(false);
        m_active = window;
        if (!window) return;
        m_stack.setCurrentWidget(window);
        window->OnActivated(true);
    }
    bool CloseWindow(ChildWindow* window) override
    {
        if (!window->CanClose()) return false;
        m_windows.removeOne(window);
        if (window == m_active) Activate(m_windows.isEmpty() ? nullptr : m_windows.last());
        emit Events().WindowClosed(window);
        delete window;
        return true;
    }
    ChildWindow* ActiveWindow() override { return m_active; }
    QList<ChildWindow*> Windows() override { return m_windows; }

    void ShowPane(int id) override { panes << id; }
    void PinPane(int id) override { panes << id; }
    void SetStatusText(int field, const QString& text) override { status[field] = text; }
    void UpdateCommandUi() override { ++updates; }
    void AddRecentFile(const QString& path) override { recent << path; }

    Edition& GetEdition() { return m_edition; }
    QString Folder() const { return m_folder.path(); } // for the test's files

    QStringList opened, recent, failures;
    QList<int> panes;
    std::map<int, QString> status;
    int updates = 0;

private:
    QTemporaryDir m_folder;
    Edition m_edition;
    ProgramPaths m_paths{m_folder.filePath(QStringLiteral("bin/orvalen")), m_edition.branding, m_folder.path()};
    Profile m_profile;
    JobRunner m_jobs;
    Services m_services{m_edition, m_paths, m_profile, m_jobs};
    std::unique_ptr<Naming> m_naming;
    QStackedWidget m_stack;
    QList<ChildWindow*> m_windows;
    ChildWindow* m_active = nullptr;
};

// A job then waits for its turn, until the latch is opened.
inline std::shared_ptr<std::latch> KeepWorkersBusy(Shell& shell)
{
    auto latch = std::make_shared<std::latch>(1);
    for (int i = 0; i < 100; ++i)
        shell.GetServices().jobs.Run(
            &shell.GetFrontView(), [latch](Progress&) { return (latch->wait(), 0); }, [](JobResult<int>) {});
    return latch;
}
