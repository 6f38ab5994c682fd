#pragma once

#include "base/profile.h"

#include <cstdint>
#include <vector>

class ISarnixCamera;

// Trigger sequences: a list of steps of which a triggered capture runs one for each trigger.

struct SequenceStep {
    uint32_t exposureTime = 0; // microseconds; 0: as it is
    uint32_t gain = 0;         // 0: as it is
    uint32_t delay = 0;        // milliseconds before the trigger; a hardware sequencer knows none
    bool operator==(const SequenceStep&) const = default;
};

struct SequenceRecord {
    QString name; // may be empty
    std::vector<SequenceStep> steps;
    bool operator==(const SequenceRecord&) const = default;
};

enum class SequenceType { Off, Planned, Hardware };

// The sequence of the open camera. The trigger panel keeps it and the trigger sheet edits it.
struct LiveSequence {
    SequenceType type = SequenceType::Off;
    SequenceRecord current;
    int64_t launchTime = 0; // seconds since 1970; 0: none
};

// Where each triggered frame goes.
enum class TriggerOutputMode { VideoWindow, NewWindow, Disk };

namespace TriggerOptions {
inline constexpr IntSetting kOutputMode{"Auto", "seqmode", 0, 0, 2};     // read it with GetTriggerOutputMode
inline constexpr BoolSetting kSeqNew{"Settings", "TriggerSeqNew"};       // offers new windows for frames
inline constexpr BoolSetting kSeqLaunch{"Settings", "TriggerSeqLaunch"}; // offers a launch time
inline constexpr BoolSetting kTriggerMix{"Settings", "TriggerMix"};      // software triggers beside external ones
inline constexpr BoolSetting kSeqEnable{"Sequence", "SeqEnable"};        // running numbers begin with kSeqStart
inline constexpr IntSetting kSeqStart{"Sequence", "SeqStart", 1, 0};
} // namespace TriggerOptions

TriggerOutputMode GetTriggerOutputMode(const Profile& profile);

// The format in the settings. A damaged blob gives no sequences; one that is cut short gives those before the cut.
QByteArray BuildSequenceBlob(const std::vector<SequenceRecord>& records);
std::vector<SequenceRecord> ParseSequenceBlob(const QByteArray& blob);

// The named sequences.
constexpr size_t kMaxSavedSequences = 32;
std::vector<SequenceRecord> LoadSavedSequences(const Profile& profile);
void StoreSavedSequences(Profile& profile, const std::vector<SequenceRecord>& records);

// The current sequence of each model of camera; without steps when there is none.
SequenceRecord LoadModelSequence(const Profile& profile, const QString& model);
void StoreModelSequence(Profile& profile, const QString& model, const SequenceRecord& record);

// As a text file: the name, then a line for each step. Parsing throws a Failure that names the wrong line.
QByteArray SequenceToText(const SequenceRecord& record);
SequenceRecord ParseSequenceText(const QByteArray& text);

// Gives the steps to the camera's hardware sequencer, or turns that off for the other types. Nothing without one.
void LoadHardwareSequence(ISarnixCamera& camera, const LiveSequence& sequence);
