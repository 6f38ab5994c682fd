#pragma once

#include "view/commands.h"

// The commands of the live window, for whoever runs them from elsewhere.
namespace CaptureCommands {
inline constexpr CommandId kRecord{CommandOwner::LiveFrame, 30823};
inline constexpr CommandId kRecordAtOnce{CommandOwner::LiveFrame, 39823}; // without asking, for the camera's button
inline constexpr CommandId kCaptureImage{CommandOwner::LiveFrame, 30835};
inline constexpr CommandId kTimeLapse{CommandOwner::LiveFrame, 30844};
inline constexpr CommandId kFreeze{CommandOwner::LiveFrame, 31246};
inline constexpr CommandId kBatchRecord{CommandOwner::LiveFrame, 31452};
inline constexpr CommandId kSetRoi{CommandOwner::LiveFrame, 33040};
inline constexpr CommandId kClearRoi{CommandOwner::LiveFrame, 33041};
} // namespace CaptureCommands
