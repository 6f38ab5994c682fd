#pragma once

#include "app/mainframe.h"
#include "app/program.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"
#include "users/login.h"
#include "widgets/dialogkeys.h"

#include <QTemporaryDir>

// The whole program with its main window, in a temporary folder of its own.
class MainWindow {
public:
    explicit MainWindow(const QString& folder, bool astronomy = false, CameraOpener opener = {},
                        bool withAccounts = false)
        : m_edition{.features = {.astronomy = astronomy}, .branding = {QStringLiteral("Test"), QStringLiteral("Test")}},
          m_paths(QStringLiteral("/nowhere/test"), m_edition.branding, folder),
          m_profile(m_paths.ProfileFile(), astronomy)
    {
        glossan_init(SourcePath("lang"), QStringLiteral("en"));
        SetFailureReporter([this](const Failure& failure) {
            const std::lock_guard lock(m_mutex); // any thread may report
            failures << QString::fromLatin1(failure.Key());
        });
        if (withAccounts)
            m_accounts = RunStartupLogin(m_edition, m_paths, m_profile,
                                         Profile(folder + QStringLiteral("/machine.conf"), false));
        program = std::make_unique<Program>(m_services, std::move(opener), m_accounts.get());
        frame = &program->Frame();
    }
    ~MainWindow()
    {
        program->Exit();
        if (m_accounts) FinishAuditLog(*m_accounts);
        program.reset();
        SetFailureReporter({});
    }

    Services& GetServices() { return m_services; }
    const CommandTable& Commands() const { return program->Commands(); }

    std::unique_ptr<Program> program;
    CMainFrame* frame;
    QStringList failures; // the keys of those that the user would have seen

private:
    std::mutex m_mutex;
    Edition m_edition;
    ProgramPaths m_paths;
    Profile m_profile;
    std::unique_ptr<Accounts> m_accounts;
    JobRunner m_jobs;
    const DialogKeys m_dialogKeys;
    Services m_services{m_edition, m_paths, m_profile, m_jobs};
};
