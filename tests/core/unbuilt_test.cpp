#include "core/unbuilt.h"

#include <gtest/gtest.h>

static void CallUnbuilt() { UNBUILT(); }

TEST(Unbuilt, IsReportedOnce) {
    testing::internal::CaptureStderr();
    CallUnbuilt();
    CallUnbuilt();
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "Not built yet: CallUnbuilt\n");
}
