#pragma once

#include "base/jobs.h"

#include <QString>
#include <cerrno>

// The reason to tell when there was no answer.
inline QString NoAnswer()
{
    return qt_error_string(ETIMEDOUT);
}

// Runs work() on a thread of its own and gives its result, or the fallback when that takes longer than a second, as on
// a network drive that no longer answers. For the window's thread, where a file dialog or a check needs to know
// something about a file. work must own all that it uses.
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
