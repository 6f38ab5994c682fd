#pragma once

#include <QTest>

// Ends as soon as the condition holds. The limit only ends a test that fails, so it is far above what a busy machine
// or a sanitizer needs.
template <class Condition> [[nodiscard]] bool WaitUntil(const Condition& condition)
{
    return QTest::qWaitFor(condition, 100'000);
}
