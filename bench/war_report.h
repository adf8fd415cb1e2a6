/*
 * Explains each new war between two players by what happened shortly before it. Listeners gather
 * shots fired in peace and hits on people or allies; when a relation turns to war, the evidence
 * for that pair is weighed at once and kept for the frame. Look then compares each player's
 * enemies with those of the last call, reports the wars that are new and counts them by kind. Wars
 * that were already on when the object was made are therefore not reported.
 */
#pragma once

#include <algorithm>
#include <array>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "core/threads/world_slot.h"
#include "rules/missiles/missile_type.h"
#include "rules/units/unit_type.h"
#include "state/explosion.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/player_world_state.h"
#include "state/relations.h"
#include "state/units/unit.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/orders/new_orders.h"
#include "units/sieges/siege.h"
#include "units/unit_place.h"

// Tells how each war began. One at a time; it listens to the reference world.
class WarReport {
  public:
    std::map<std::string, int> kinds;

    // The listeners capture nothing and go through TheReport, so those that outlive this object
    // find null and do nothing.
    WarReport() {
        TheReport = this;
        for (int player = 0; player < PlayerCount; player++) m_enemies[player] = GetEnemyMask(player);
        Happened.missileFired.Tell([](const Unit& missile, const Unit* target) {
            const GlobePoint& place =
                missile.CurrentOrder.empty() ? missile.Position : missile.CurrentOrder.front().point;
            // Warheads strike where their missile was sent, whosever land that is by then.
            if (TheReport && missile.Host && !missile.Host->MissileType)
                TheReport->NoteShot(*missile.Host, *missile.MissileType, target, place);
        });
        Happened.relationChanges.Tell([](int relation, int player, int other) {
            // Pairs are keyed with the lower number first, so (5, 2) and (2, 5) meet in one entry.
            // If a pair is reported twice in a frame, insert keeps the first explanation.
            if (TheReport && !InHeadWorld() && relation == RelationWar && IsPair(player, other))
                TheReport->m_begun.insert({std::minmax(player, other), TheReport->Explain(std::minmax(player, other))});
        });
        Happened.allyStruck.Tell([](int attacker, int victim) { NoteHit(attacker, victim); });
        Happened.peopleKilled.Tell(
            [](const StrikeFacts& strike, const Unit& city, int) { NoteHit(strike.attacker, city.Owner); });
    }
    ~WarReport() { TheReport = nullptr; }

    // After every frame; `tell` is given a line for each new war.
    template <class Tell>
    void Look(const Tell& tell) {
        // Beams raise no event here, so they are picked up from the world. They are noted after
        // this frame's changes of relation and can explain a war in a later frame.
        for (const Beam& beam : referenceWorld->beams)
            if (beam.host && beam.target) NoteShot(*beam.host, *beam.missileType, beam.target, beam.targetPoint);
        for (int player = 0; player < PlayerCount; player++) {
            // Stores the new mask and keeps just the enemies that were not in the old one.
            const PlayerSet now = GetEnemyMask(player), begun = now - std::exchange(m_enemies[player], now);
            // Starting above player tells each war once: for 2 and 5 it is told at 2, and at 5 the
            // search begins with 6.
            for (int other = player + 1; other < PlayerCount; other++) {
                if (!begun.Has(other)) continue;
                const auto asked = m_begun.find({player, other});
                // A war that came without a noted change of relation is put down to an alliance.
                const Beginning beginning = asked == m_begun.end() ? Beginning{"for an ally", ""} : asked->second;
                kinds[beginning.kind]++;
                tell("war between " + PlayerTable[player].Id + " and " + PlayerTable[other].Id + ": " + beginning.kind +
                     beginning.details);
            }
        }
        m_begun.clear();
    }

  private:
    using Pair = std::pair<int, int>;  // the lower number first
    struct Beginning {
        std::string kind, details;
    };
    struct Shot {
        int64_t tick;
        const char* order;
        std::string text;
    };

    static constexpr const char* Ordered = "by an ordered attack";
    static constexpr const char* Answered = "by a shot at an ordered attacker";
    static constexpr const char* Unasked = "BY A SHOT THAT NOBODY ORDERED";

    static bool IsPair(int player, int other) {
        // Keeps owners who are no players, and a player paired with himself, out of the tables.
        return player >= 0 && other >= 0 && player != other && player < PlayerCount && other < PlayerCount;
    }
    static void NoteHit(int attacker, int victim) {
        if (TheReport && IsPair(attacker, victim))
            TheReport->m_hits[std::minmax(attacker, victim)] = referenceWorld->tick;
    }

    // What a player or his strategy told somebody to attack.
    static const UnitOrder* FindOrderedAttack(const Unit& unit, const auto& matches) {
        // Orders marked automatic do not count, since nobody gave them. The pointer leads into the
        // unit's own list and holds only until that list changes.
        const auto found = std::ranges::find_if(unit.CurrentOrder, [&](const UnitOrder& order) {
            return (order.kind == otAttack || order.kind == otLaunchAircraft) && !order.automatic && matches(order);
        });
        return found == unit.CurrentOrder.end() ? nullptr : &*found;
    }

    void NoteShot(const Unit& launcher, const MissileType& weapon, const Unit* target, const GlobePoint& place) {
        // Shooting down a missile is no attack on its owner.
        if (target && target->MissileType) return;
        const int attacker = launcher.Owner,
                  victim = target ? target->Owner : GetTerritoryOwnerAt(place.mapX, place.mapY);
        // Shots between players already at war cannot begin one, so only those fired in peace are
        // kept.
        if (!IsPair(attacker, victim) || IsAtWarWith(attacker, victim)) return;
        const char* order = Unasked;
        if (FindOrderedAttack(launcher,
                              [&](const UnitOrder& one) { return !target || !one.target || one.target == target; }))
            order = Ordered;
        else if (target && FindOrderedAttack(*target, [&](const UnitOrder& one) {
                     return one.target && IsAlliedWith(attacker, one.target->Owner);
                 }))
            order = Answered;
        auto nameOf = [](int player) {
            // The owner of land may be no player, so the number is checked before it indexes
            // PlayerTable.
            return player < 0 || player >= PlayerCount ? "nobody" : PlayerTable[player].Id;
        };
        auto describe = [&](const Unit& unit) {
            return nameOf(unit.Owner) + "'s " + unit.Type->Name + " over land of " + nameOf(GetTerritoryOwner(unit));
        };
        std::string text = describe(launcher) + " fires " + weapon.Name + " at " +
                           (target ? describe(*target) : "a place of " + nameOf(victim));
        if (GetCeaseFirePlayers(attacker).Has(victim)) text += ", IN SPITE OF A TREATY";
        m_shots[std::minmax(attacker, victim)].push_back({referenceWorld->tick, order, std::move(text)});
    }

    // A blast comes before the war that follows from it.
    Beginning Explain(const Pair& pair) {
        constexpr int64_t justNow = 60, longestFlight = 36000;
        const int64_t now = referenceWorld->tick;
        // Takes the shots away whatever the verdict, so they cannot be blamed for a later war of
        // the same pair.
        const std::vector<Shot> shots = std::exchange(m_shots[pair], {});
        const auto hit = m_hits.find(pair);
        // At tick 100000 a hit counts from 99940 on. Without one the war is not put down to a
        // blast, even if shots were noted.
        if (hit == m_hits.end() || hit->second < now - justNow)
            return {Besieges(pair) ? "by troops in the other's city" : "declared", ""};
        // Shots are appended as they happen, so this finds the oldest one still in reach: at tick
        // 100000, the first from 64000 on.
        const auto first =
            std::ranges::find_if(shots, [&](const Shot& shot) { return shot.tick >= now - longestFlight; });
        if (first == shots.end()) return {"by a blast that was meant for others", ""};
        return {first->order, "; " + first->text};
    }

    static bool Besieges(const Pair& pair) {
        return std::ranges::any_of(CurrentMap->Cities, [&](const auto& city) {
            const int owner = city->Owner;
            // Either side may be the besieger: whichever of the pair owns the city, the other is
            // looked for among the troops there.
            const int other = owner == pair.first ? pair.second : owner == pair.second ? pair.first : -1;
            return GetBesiegerMask(*city->CityUnit[0], true).Has(other);
        });
    }

    // Set by the constructor and cleared by the destructor, so a new report must not be made until
    // the old one is gone.
    static inline WarReport* TheReport = nullptr;
    ByPlayer<PlayerSet> m_enemies{};
    std::map<Pair, Beginning> m_begun;          // in this frame
    std::map<Pair, int64_t> m_hits;             // the latest
    std::map<Pair, std::vector<Shot>> m_shots;  // while there was peace
};
