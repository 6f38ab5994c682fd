#pragma once

#include "app/mainframe.h"
#include "app/program.h"
#include "platform/glossan/glossan.h"
#include "sourcepath.h"

#include <QTemporaryDir>

// The whole program with its main window, in a temporary folder of its own.
class MainWindow {
public:
    explicit MainWindow(const QString& folder, bool astronomy = false, CameraOpener opener = {})
        : m_edition{.features = {.astronomy = astronomy}, .branding = {QStringLiteral("Test"), QStringLiteral("Test")}},
          m_paths(QStringLiteral("/nowhere/test"), m_edition.branding, folder),
          m_profile(m_paths.ProfileFile(), astronomy)
    {
        glossan_init(SourcePath("lang"), QStringLiteral("en"));
        SetFailureReporter([this](const Failure& failure) { failures << QString::fromLatin1(failure.Key()); });
        program = std::make_unique<Program>(m_services, std::move(opener));
        frame = &program->Frame();
        program->Load();
    }
    ~MainWindow()
    {
        program->Exit();
        program.reset();
        SetFailureReporter({});
    }

    Services& GetServices() { return m_services; }
    const CommandTable& Commands() const { return program->Commands(); }

    std::unique_ptr<Program> program;
    CMainFrame* frame;
    QStringList failures; // the keys of those that the user would have seen

private:
    Edition m_edition;
    ProgramPaths m_paths;
    Profile m_profile;
    JobRunner m_jobs;
    Services m_services{m_edition, m_paths, m_profile, m_jobs};
};
