/*
 * Checks that reaching UNBUILT twice in the same function logs that function's name just once, as
 * a warning.
 */
#include "core/unbuilt.h"

#include <gtest/gtest.h>

#include "core_folders.h"

static void CallUnbuilt() { UNBUILT(); }

TEST(Unbuilt, IsReportedOnce) {
    const TestFolders folders;
    CallUnbuilt();
    CallUnbuilt();
    EXPECT_THAT(folders.Log(), testing::EndsWith("WARNING:: Not built yet: CallUnbuilt\n"));
    EXPECT_EQ(folders.Log().find("Not built"), folders.Log().rfind("Not built"));
}
