#pragma once

#include "base/failure.h"

#include <QByteArray>
#include <gtest/gtest.h>
#include <string>

// What a test needs to say that something fails with a certain text.
template <class Action> std::string FailureKeyOf(Action action)
{
    try {
        action();
    } catch (const Failure& failure) {
        return failure.Key();
    }
    return "nothing failed";
}
