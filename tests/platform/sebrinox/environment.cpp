#include "platform/sebrinox/cvimage.h"

#include <gtest/gtest.h>

namespace {

// These tests make their scenes with OpenCV, before the code under test would keep it from starting threads of its own.
class SharedThreads : public testing::Environment {
    void SetUp() override { ShareThreadsWithOpenCv(); }
};
const testing::Environment* const kSharedThreads = testing::AddGlobalTestEnvironment(new SharedThreads);

} // namespace
