#pragma once

#include "base/packeddib.h"
#include "platform/sarnix/corrections.h"

#include <functional>
#include <memory>

// Stacks the frames of a camera while they come, grey or colour of any depth. The stack grows up to its number of
// frames; from then on older ones fade, so that it follows the scene and keeps the noise of that number. A frame of
// another size or depth begins a new one.

enum class LiveStackMode { Additive = 1, Average = 2 };
enum class LiveStackType { Planet = 1, DeepSky = 2 }; // what a frame must show to be aligned

// The result for a frame. Without alignment every frame is accepted.
enum class LiveStackStatus { Normal, ValidationFailed, NoStars, NoMatches };

// Called on the stack's thread for every frame that it has worked on, also for one that it leaves out: the levels may
// have changed. Without an image while there is no stack. exposures: of how many frames it has the light.
using LiveStackCallback = std::function<void(LiveStackStatus status, const PackedDib& stacked, int exposures)>;

class LiveStacker;
void sebrinox_livestack_delete(LiveStacker* stack); // stops it
using LiveStackHandle = std::unique_ptr<LiveStacker, decltype(&sebrinox_livestack_delete)>;
LiveStackHandle sebrinox_livestack_new(LiveStackMode mode, LiveStackType type, LiveStackCallback callback);

// From any thread, at any time.
void sebrinox_livestack_setalign(LiveStacker& stack, bool align);
void sebrinox_livestack_setnum(LiveStacker& stack, int frames);
void sebrinox_livestack_setlevels(LiveStacker& stack, const CameraLevels& levels); // for the result, not for the frames

// A started stack works on a thread of its own, never lets the caller of add wait, and drops what comes while it is
// busy. One that isn't started works on the caller's. No callback runs once stop has returned.
void sebrinox_livestack_start(LiveStacker& stack);
void sebrinox_livestack_add(LiveStacker& stack, const PackedDib& frame);
void sebrinox_livestack_stop(LiveStacker& stack);
