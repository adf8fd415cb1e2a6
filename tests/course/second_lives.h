/*
 * Two steps that replace the reference world of a running match, once from a save and once from a
 * snapshot, and check that it is still the same. Both first apply the messages that are due, then
 * take a digest of the world, replace it and compare a digest of the new one.
 */
#pragma once

// Where a known match goes on from a save, or as somebody has it who joins, it must be the same game.

#include "match_course.h"
#include "net/message_queue.h"
#include "saved_digest.h"
#include "session/files/saved_games.h"
#include "session/head_world.h"
#include "session/reference_step.h"

inline void SaveAndLoad(MatchCourse& course, auto&& load) {
    ApplyDueMessages();
    WriteWorldText("world.txt");
    course.ReadSave("world.txt");
    const SavedDigest saved;
    load("world.txt");
    EXPECT_EQ(saved.DescribeDifferences(WorldDigest(*referenceWorld, WorldDigest::OfSave)), "");
    course.TellSums("once it is loaded");
}

inline void LetSomebodyJoin(MatchCourse& course) {
    // How far the digests may differ after a join. The comparison after a load is given no such
    // allowance.
    constexpr double OfRoutes = 1e-4;
    ApplyDueMessages();
    course.GoOnAs("joined");
    const WorldDigest before(*referenceWorld, WorldDigest::OfSnapshot);
    BitStream snapshot;
    WriteGameSnapshot(snapshot);
    ResetWorldToEmpty();
    ASSERT_TRUE(ReadGameSnapshot(snapshot));
    EXPECT_EQ(before.DescribeDifferences(WorldDigest(*referenceWorld, WorldDigest::OfSnapshot), OfRoutes), "");
    course.TellSums("for who joins");
    // The allowed tick, the world on display, the head world and the pacing all still belong to
    // the time before the snapshot, so each is set anew from the world that was read.
    Session.AllowedTick = referenceWorld->tick;
    displayWorld = referenceWorld;
    RebuildHeadWorld();
    ResetSimulationPacing();
}
