#pragma once

#include "app/commandline.h"
#include "app/termination.h"
#include "base/services.h"

#include <QApplication>
#include <memory>
#include <optional>

class Accounts;
class Program;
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
    bool IsFirstStart(); // false: a running instance has taken the files, or the user gave up waiting for its end
    bool LogIn();
    void CreateMainFrame();
    bool ExitInstance(); // false: as Program::Exit
    void WatchEnd();     // from now on, a drive that doesn't answer can't hold the program
    void OnStartedAgain(const QStringList& files);

    QApplication m_application;
    const QString m_module;
    const CommandLine m_commandLine;
    QStringList m_forwardedFiles; // files from later starts, until there is a window
    bool m_isTerminated = false;  // from outside: nobody may be there to answer

    std::optional<Edition> m_edition;
    std::optional<ProgramPaths> m_paths;
    std::unique_ptr<SingleInstance> m_instance;
    std::optional<EndWatch> m_endWatch;
    std::optional<Profile> m_profile;
    std::unique_ptr<Accounts> m_accounts; // where the edition has them
    std::unique_ptr<JobRunner> m_jobs;
    std::optional<Services> m_services;
    std::unique_ptr<Program> m_program;
};
