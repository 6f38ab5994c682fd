#pragma once

#include <QString>

class CommandTable;
class LiveCamera;
class QWidget;

// Diagnostics for the support of cameras: the computer, the cameras that are found, and how the open one runs. Lines of
// "name: value".
QString DiagnosisText(const LiveCamera& camera);

void trelm_diagnose(const LiveCamera& camera, QWidget* parent); // shows that text in a dialog that can copy it
void RegisterDiagnose(CommandTable& table, LiveCamera& camera);
