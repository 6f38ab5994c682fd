#pragma once

#include "camera/trigger/sequence.h"

#include <functional>

class LiveCamera;
class QWidget;
class Shell;

// Callbacks from the sheet to the trigger panel.
struct TriggerSheetHooks {
    std::function<void(int steps)> sequenceApplied{}; // at each Apply or OK of the sequencer page
    std::function<void()> triggerMixChanged{};        // TriggerOptions::kTriggerMix has its new value
};

// The options of triggered captures, for the open camera. Modal; it closes by itself when the camera does.
void ShowTriggerSheet(QWidget* parent, Shell& shell, LiveCamera& camera, LiveSequence& sequence,
                      const TriggerSheetHooks& hooks = {});
