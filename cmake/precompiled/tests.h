// The same for tests.
#include "widgets.h"

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>
