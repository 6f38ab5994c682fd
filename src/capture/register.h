#pragma once

#include "capture/record/captureruns.h"

class CommandTable;
class Shell;

// Capturing, recording and what the live window brings to menus, toolbar and status bar.
void RegisterCaptureCommands(CommandTable& table, LiveCamera& camera);
void RegisterRecordCommands(CommandTable& table, LiveCamera& camera,
                            BatchRecord& batch); // and the camera's status fields
void RegisterTimelapseCommands(CommandTable& table, LiveCamera& camera, CaptureRuns& runs, ScaleBlobWriter writeScale);
void RegisterSourceCommands(CommandTable& table, LiveCamera& camera); // videos and streams in place of a camera
void RegisterLiveCommands(CommandTable& table, LiveCamera& camera);   // freeze, ROI

// Shows the live window when a camera opens, and closes it with the camera. Called once the main window stands.
void AttachLiveWindow(Shell& shell, LiveCamera& camera, CaptureRuns& runs);

// The window in which video files are played.
void RegisterPlayback(CommandTable& table, std::shared_ptr<TapList> taps);
void AttachPlayback(Shell& shell, const LiveCamera& camera); // played videos and SER sequences follow the calibration
