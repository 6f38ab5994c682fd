#pragma once

#include <QString>

class CommandTable;
class LiveCamera;
class QWidget;

// What somebody who helps with a camera needs to know: the computer, the cameras that are found, and how the open one
// runs. Lines of "name: value".
QString DiagnosisText(const LiveCamera& camera);

void trelm_diagnose(const LiveCamera& camera, QWidget* parent); // shows that, to be copied
void RegisterDiagnose(CommandTable& table, LiveCamera& camera);
