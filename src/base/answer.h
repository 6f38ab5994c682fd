#pragma once

#include "base/jobs.h"

// What work() finds out on the disk; the other value when that takes longer than a moment, as on a network drive that
// no longer answers. For the window's thread, where a file dialog or a check needs to know. work has to own what it
// uses.
template <class Value, class Work> Value AnswerOr(Value other, Work work)
{
    Progress cancelled; // so nobody waits longer than after a Cancel
    cancelled.Cancel();
    try {
        return ValueOrLeave([work = std::move(work)](Progress&) -> Value { return work(); }, cancelled);
    } catch (const Cancelled&) {
        return other;
    }
}
