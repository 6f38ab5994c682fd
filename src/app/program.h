#pragma once

#include "base/services.h"
#include "capture/live/livecamera.h"
#include "files/formats/naming.h"
#include "view/commands.h"
#include "widgets/closedwindows.h"
#include "widgets/controlnames.h"
#include "widgets/plaintexts.h"

#include <QTimer>
#include <memory>

class Accounts;
class Calibration;
class CameraPanelTable;
struct CaptureRuns;
class CMainFrame;
class Counting;
class ImageDatabase;
class Measuring;
class TriggerRun;

// All folders put together: their shared state, their rows and the main window. The start-up makes one, and so do the
// tests that use the program as a whole. What is made last goes first.
class Program {
public:
    // Tests may bring their own cameras. accounts: with a user logged in; null where the edition has none.
    explicit Program(Services& services, CameraOpener opener = {}, Accounts* accounts = nullptr);
    ~Program();

    void FinishFiles(); // ends all captures, and waits until they are on the disk, or the user gives up
    bool AwaitDisk(const std::function<bool()>& isOver); // at a logout. False: the user cancels
    // Before the event loop ends without asking the user: unsaved images are rescued; at a logout, not those that the
    // user has agreed to lose.
    void Terminate(bool isLogout);
    // Closes the window and the camera, and stores what is kept for the next start. False: a disk that doesn't answer
    // still holds files, and would hold the program, too, if it destroyed anything.
    bool Exit();
    void LeaveWindow(); // before an Exit in the middle of anything: the dialogs that are in use are the window's

    void ConnectDatabase(); // at the end of the start-up, if the user wants it so

    CMainFrame& Frame() { return *m_frame; }
    const CommandTable& Commands() const { return m_commands; }
    LiveCamera& Camera() { return *m_camera; }
    Calibration& GetCalibration() { return *m_calibration; }

private:
    void Load(); // the user's own files
    void RegisterRows(const Accounts* accounts);
    void Store(); // what is kept for the next start

    const PlainTexts m_plainTexts;
    const ControlNames m_controlNames;
    ClosedWindows m_closedWindows;
    Services& m_services;
    Naming m_naming;
    std::unique_ptr<Calibration> m_calibration;
    std::unique_ptr<Measuring> m_measuring; // not in the astronomy edition
    std::unique_ptr<Counting> m_counting;   // likewise
    std::unique_ptr<LiveCamera> m_camera;
    std::unique_ptr<CaptureRuns> m_runs;
    std::unique_ptr<TriggerRun> m_trigger;
    std::unique_ptr<CameraPanelTable> m_cameraPanels;
    CommandTable m_commands;
    std::unique_ptr<ImageDatabase> m_database; // not in the astronomy edition
    std::unique_ptr<CMainFrame> m_frame;
    QTimer m_waitTimer;       // runs once the program is terminated
    bool m_isGivenUp = false; // the user doesn't wait for the disk
};
