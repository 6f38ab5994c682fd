#pragma once

#include "app/mainframe.h"
#include "app/shellcommands.h"
#include "files/formats/naming.h"
#include "platform/glossan/glossan.h"
#include "view/commands.h"
#include "view/register.h"

#include <QTemporaryDir>

// The program's main window with everything that stands behind it, in a temporary folder of its own.
class MainWindow {
public:
    explicit MainWindow(const QString& folder, bool astronomy = false)
        : m_edition{.features = {.astronomy = astronomy}, .branding = {QStringLiteral("Test"), QStringLiteral("Test")}},
          m_paths(QStringLiteral("/nowhere/test"), m_edition.branding, folder),
          m_profile(m_paths.ProfileFile(), astronomy), m_commands(astronomy)
    {
        glossan_init(QStringLiteral(SOURCE_FOLDER "/lang"), QStringLiteral("en"));
        SetFailureReporter([this](const Failure& failure) { failures << QString::fromLatin1(failure.Key()); });
        RegisterMenus(m_commands);
        RegisterViewCommands(m_commands);
        RegisterSaveCommands(m_commands);
        RegisterImageCommands(m_commands);
        RegisterShellCommands(m_commands);
        frame = std::make_unique<CMainFrame>(m_services, m_naming, m_commands);
    }
    ~MainWindow()
    {
        frame.reset();
        SetFailureReporter({});
    }

    Services& GetServices() { return m_services; }
    const CommandTable& Commands() const { return m_commands; }

    std::unique_ptr<CMainFrame> frame;
    QStringList failures; // the keys of those that the user would have seen

private:
    Edition m_edition;
    ProgramPaths m_paths;
    Profile m_profile;
    JobRunner m_jobs;
    Services m_services{m_edition, m_paths, m_profile, m_jobs};
    Naming m_naming{m_services};
    CommandTable m_commands;
};
