#pragma once

// What tests and benchmarks share to play without a screen: both worlds run in turns on the calling thread.

#include <algorithm>
#include <thread>

#include "core/clock.h"
#include "core/files/crc32.h"
#include "core/memory/bit_stream.h"
#include "core/random.h"
#include "core/threads/world_slot.h"
#include "core/ui_clock.h"
#include "net/messages/unit_creation.h"
#include "net/network_game.h"
#include "players/land/ownership_jobs.h"
#include "rules/technologies/research.h"
#include "rules/units/unit_type.h"
#include "seams/turns.h"
#include "seams/units.h"
#include "session/network_frame.h"
#include "session/reference_step.h"
#include "session/side_by_side.h"
#include "session/simulation_thread.h"
#include "state/units/unit.h"
#include "state/world_state.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"

// The second and the third give the same game. The last is what the game does: no two are alike.
enum class WorldOrder { InTurn, CloseBehind, SideBySide, OnGameThreads };
inline WorldOrder OrderOfWorlds = WorldOrder::InTurn;

// On two threads, with random numbers of its own for the head world.
inline void RunBothWorlds(bool atOnce) {
    std::thread simulation;
    {
        Follower follower;
        simulation = std::thread([] {
            SetThreadWorldSlot(SimulationWorldSlot);
            const SimulationRandomScope random;
            RunHeadWorldBatch();
        });
        if (!atOnce) AwaitHeadWorld();
        FollowBatch(follower);
    }
    simulation.join();
}

// One frame of the game loop, without drawing.
inline void RunHeadlessFrame() {
    UITick++;
    LastFrameTime = 1.0 / 60;  // a test with a screen may have left a slow one
    if (OrderOfWorlds == WorldOrder::OnGameThreads) {
        StartSimulationThread();
        for (FollowHeadWorld(); StepHandoff != MainTurn; FollowHeadWorld()) SleepForMilliseconds(1);
        ProcessNetworkFrame();
        return StepReferenceWorld();
    }
    ProcessNetworkFrame();
    if (OrderOfWorlds != WorldOrder::InTurn && MayFollowBatch())
        RunBothWorlds(OrderOfWorlds == WorldOrder::SideBySide);
    else if (headWorld)
        RunHeadWorldBatch();
    StepOwnershipMapJobs();
    StepHandoff = MainTurn;
    StepReferenceWorld();
}

// A unit out of nothing, like the wished one, which ends here. The reference world's comes in one of the next frames.
inline Unit& RequestUnit(Unit* wished, const GlobePoint& place) {
    PrepareUnitWithoutReserve(*wished, nullptr, place.mapX, place.mapY);
    RequestCreate(*wished, nullptr, false);
    FreeUnit(wished);
    return *RecentlyCreatedUnits.back();
}
inline bool IsInReferenceWorld(const Unit& unit) {
    return std::ranges::count(referenceWorld->units, &unit, &UnitNode::unit) > 0;
}

// Of everything that both worlds must agree on.
inline uint32_t WorldFingerprint(const WorldState& world) {
    BitStream stream;
    WorldScope scope(const_cast<WorldState*>(&world));
    for (int i = 0; i < PlayerCount; i++) {
        const PlayerWorldState& state = world.players[i];
        stream.WriteUInt32(static_cast<uint32_t>(state.DEFCONLevel));
        for (int32_t relation : state.Relations) stream.WriteUInt32(static_cast<uint32_t>(relation));
        for (const ConstructionItem& item : state.Construction) stream.WriteFloat(item.remainingCost);
        for (const UnitTypeCountNode& node : state.AvailableUnits) {
            stream.WriteUInt32(static_cast<uint32_t>(node.type->Id));
            stream.WriteUInt32(static_cast<uint32_t>(node.count));
        }
        for (const Technology* technology : Technologies.all) stream.WriteFloat(GetProgress(*technology, i));
    }
    for (const UnitNode& node : world.units) {
        stream.WriteUInt32(node.unit->UID);
        stream.WriteVec3(node.unit->Position.vector);
        stream.WriteFloat(node.unit->power);
    }
    return ComputeCrc32(stream.Data(), stream.ByteCount());
}
