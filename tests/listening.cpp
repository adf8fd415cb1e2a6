#include <gtest/gtest.h>

#include "session/view/world_listeners.h"

// In every test program the world is heard as in the game: notices, lessons and achievements follow what happens.
class Listening : public testing::Environment {
    void SetUp() override { ListenToWorld(); }
};
static testing::Environment* const listening = testing::AddGlobalTestEnvironment(new Listening);
