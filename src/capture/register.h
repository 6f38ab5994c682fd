#pragma once

#include <QByteArray>
#include <functional>

class CommandTable;
class LiveCamera;
class Shell;

// Makes the attachment by which a saved picture keeps its scale, given in pixels per metre. Measuring knows its format.
using ScaleBlobWriter = std::function<QByteArray(double)>;

// Capturing, recording and what the live window brings to menus, toolbar and status bar.
void RegisterCaptureCommands(CommandTable& table, LiveCamera& camera);
void RegisterRecordCommands(CommandTable& table, LiveCamera& camera); // and what the status bar tells of the camera
void RegisterTimelapseCommands(CommandTable& table, LiveCamera& camera, ScaleBlobWriter writeScale);
void RegisterSourceCommands(CommandTable& table, LiveCamera& camera); // videos and streams in place of a camera
void RegisterLiveCommands(CommandTable& table, LiveCamera& camera);   // freeze, region

// Shows the live window when a camera opens, and closes it with the camera. Called once the main window stands.
void AttachLiveWindow(Shell& shell, LiveCamera& camera);

// The window in which video files are played.
void RegisterPlayback(CommandTable& table);
