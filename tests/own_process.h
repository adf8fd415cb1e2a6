#pragma once

#include <cstdio>
#include <functional>
#include <iostream>
#include <sys/wait.h>
#include <unistd.h>

#include <gtest/gtest.h>

// What was played before leaves its traces, in the standard library's random numbers at least: what must always come
// out the same has a process of its own.
inline void RunApart(const std::function<void()>& test) {
    std::fflush(stdout);
    const pid_t process = fork();
    if (process == 0) {
        test();
        std::cout << std::flush;
        std::fflush(stdout);
        _exit(testing::Test::HasFailure());
    }
    int status = -1;
    waitpid(process, &status, 0);
    EXPECT_EQ(status, 0);
}
