#pragma once

class LiveCamera;
struct CaptureRuns;

// When the program ends: returns once the recording and the shots of a time-lapse are written. What takes longer than a
// moment is shown, as there is no other window any more.
void FinishFiles(CaptureRuns& runs, const LiveCamera& camera);
