#pragma once

#include "app/commandline.h"
#include "base/services.h"
#include "files/formats/naming.h"
#include "view/commands.h"

#include <QApplication>
#include <memory>
#include <optional>

class Calibration;
class CMainFrame;
class LiveCamera;
class Measuring;
class SingleInstance;

// Answers --help and --version, which need no display. Gives the exit code, nothing when the program is to start.
std::optional<int> AnswerInTerminal(int argc, char** argv);

// The program from its start to its exit. What it makes lives as long as it does; the last made goes first.
class CApp {
public:
    CApp(int& argc, char** argv);
    ~CApp();
    int Run(); // the exit code

private:
    std::optional<int> InitInstance(); // an exit code when there is nothing to run
    void ExitInstance();
    void OnStartedAgain(const QStringList& files);

    QApplication m_application;
    const QString m_module;
    const CommandLine m_commandLine;

    std::optional<Edition> m_edition;
    std::optional<ProgramPaths> m_paths;
    std::unique_ptr<SingleInstance> m_instance;
    std::optional<Profile> m_profile;
    std::unique_ptr<JobRunner> m_jobs;
    std::optional<Services> m_services;
    std::optional<Naming> m_naming;
    std::unique_ptr<Calibration> m_calibration;
    std::unique_ptr<Measuring> m_measuring; // not in the astronomy edition
    std::unique_ptr<LiveCamera> m_camera;
    std::optional<CommandTable> m_commands;
    std::unique_ptr<CMainFrame> m_frame;
};
