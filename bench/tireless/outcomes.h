/*
 * Follows orders from the click to their end, and complains when what happened doesn't fit what
 * was ordered or announced. Note makes promises of a click's orders; Watch, called after each
 * frame, asks of each whether it still runs, stands still or has ended, and judges the ended ones
 * by the unit's state and the journal. Shots and killings come in as events through Listen and are
 * compared with the attacks that were ordered. NoteMood has to follow a change of relations,
 * because its tick decides which older promises and shots are excused.
 */
#pragma once

#include <array>
#include <list>
#include <map>

#include "click.h"
#include "core/text/tick_text.h"
#include "net/messages/events.h"
#include "session/journal/log.h"
#include "session/view/refusals.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "units/orders/cursor.h"

// What comes of the orders of the tireless player while time goes on: who does what he was told, who waits for ever,
// what the journal says of it, and at whom is fired.

// An order that the game accepted.
struct Promise {
    std::string how{};
    // UIDs and not pointers, since a unit can be gone before its promise is judged. 0 means none.
    uint32_t unit = 0, target = 0, subject = 0;
    OrderKind kind = otNone;
    const UnitType* type = nullptr;     // its form
    GlobePoint point{}, destination{};  // of a landing both differ
    // -1 stands for "nothing announced" and "not ended yet".
    int64_t given = 0, announced = -1, ended = -1;
    bool wasLast = false;    // nothing else was left to do when it ended
    GlobePoint lastPlace{};  // while it had the order
    GlobePoint lastPlaceOfTarget{};
    float timeLeft = 0;
    int64_t lastMove = 0;
};

// Stays after the order is over, because a missile may be fired, or looked up, later than that.
// For a launched guest "unit" is the guest and not its host.
struct AttackOrder {
    uint32_t unit, target;
    GlobePoint point;
    std::string how;
};

struct Shot {
    int64_t tick;
    GlobePoint aim;
    std::string what;  // empty when the unit chose its target itself: who stands beside an enemy forgives that
};

// At a unit of who is at peace, as it seems: what units do is told before the war that begins in the same tick.
struct UnaskedShot {
    int64_t tick;
    int owner;
    std::string what;
};

class Outcomes {
  public:
    // The listeners are static and reach the living object through s_now, so there can be one at a
    // time. That is also why it can't be copied.
    Outcomes() { s_now = this; }
    ~Outcomes() { s_now = nullptr; }
    Outcomes(const Outcomes&) = delete;
    Outcomes& operator=(const Outcomes&) = delete;

    // Once: to every shot and its victims.
    static void Listen() {
        Happened.missileFired.Tell([](const Unit& missile, const Unit* target) {
            // The listeners remain when an Outcomes has gone. Events without one are passed over.
            if (s_now) s_now->JudgeShot(missile, target);
        });
        Happened.peopleKilled.Tell([](const StrikeFacts& facts, const Unit& city, int killed) {
            if (s_now && killed > 0 && facts.attacker == LocalPlayer && city.Owner != LocalPlayer)
                s_now->JudgeKilling(city, killed);
        });
    }

    // After each frame.
    void Watch() {
        // IsSettled may find that somebody landed and has farther to go. His new promise waits in
        // m_landed, so that the list isn't added to while it is walked; the splice then moves it
        // over and leaves m_landed empty.
        std::erase_if(m_promises, [&](Promise& promise) { return IsSettled(promise); });
        m_promises.splice(m_promises.end(), m_landed);
        // Stays true once there was war, until NoteMood sets it anew. A shot that follows a war
        // which has just ended is thereby not called unasked.
        for (int other = 0; other < PlayerCount; other++) m_atWar[size_t(other)] |= IsAtWarWith(LocalPlayer, other);
        // A shot at tick 500 is excused by a war that began at 500 or before. One that began at
        // 501 came after it, and without a war there is no excuse at all. The list is emptied
        // before it is walked, so a shot is judged once.
        for (const UnaskedShot& shot : std::exchange(m_unasked, {}))
            if (!IsAtWarWith(LocalPlayer, shot.owner) || GetWarBegin(shot.owner) > shot.tick)
                Complain("fires unasked at who is at peace", shot.what);
        ReadJournal();
        if (FreeMatch::Tick() >= m_nextRound) LookForForgotten();
    }

    void Note(const Click& click) {
        for (const auto& [unit, order] : click.given) {
            // Kept for every kind of order, not just attacks: JudgeShot takes a shot by anybody
            // listed here for asked.
            m_lastOrder[unit->UID] = "click " + std::to_string(TheComplaints.click) + " " + click.how;
            if (order.subject) m_lastOrder[order.subject->UID] = m_lastOrder[unit->UID];
            if (order.kind == otAttack)
                m_attacks.push_back({unit->UID, GetUnitUIDOrZero(order.target), order.point, m_lastOrder[unit->UID]});
            // A guest sent against a target fires by itself later, so the attack is noted under
            // its UID as well.
            if (order.kind == otLaunchAircraft && order.subject && order.target)
                m_attacks.push_back({order.subject->UID, order.target->UID, order.point, m_lastOrder[unit->UID]});
            // Whoever carries the one that is sent may stay aboard.
            if (order.kind == otLaunchAircraft && (order.opt.landingPoint || order.opt.nested)) continue;
            // Once more to the same place is over when the last order is.
            std::erase_if(m_promises, [&](const Promise& earlier) {
                return earlier.unit == unit->UID && IsPromised(order, earlier);
            });
            // The announced time is kept for the unit that the pointer spoke of, and not if it
            // told of closed land, since the way then ends elsewhere. For others -1 keeps
            // JudgeSuccess from comparing times.
            m_promises.push_back({.how = click.how,
                                  .unit = unit->UID,
                                  .target = GetUnitUIDOrZero(order.target),
                                  .subject = GetUnitUIDOrZero(order.subject),
                                  .kind = order.kind,
                                  .type = unit->Type,
                                  .point = order.point,
                                  .destination = FindDestination(click, order),
                                  .given = FreeMatch::Tick(),
                                  .announced = unit == click.timed && !TellsOfClosedLand(click.pointer.text)
                                                   ? click.pointer.GetArrival()
                                                   : -1,
                                  .lastPlace = unit->Position,
                                  .lastMove = FreeMatch::Tick()});
        }
    }
    // Gives the unit 5 minutes, 18000 ticks, from now. Noting it again starts the time anew.
    void NoteLoading(const Unit& unit) {
        m_loading[unit.UID] = {FreeMatch::Tick() + TimeToLoad, "click " + std::to_string(TheComplaints.click)};
    }
    // To be called when the new relations hold. It also clears the war flags that Watch has
    // gathered, so that old wars excuse nothing in the new mood.
    void NoteMood() {
        m_moodTick = FreeMatch::Tick();
        for (int other = 0; other < PlayerCount; other++) m_atWar[size_t(other)] = IsAtWarWith(LocalPlayer, other);
    }

    // Counts a unit as busy in any role: as the one ordered, as the target, or as the guest that
    // is sent.
    bool IsBusy(const Unit& unit) const {
        return std::ranges::any_of(m_promises, [&](const Promise& promise) {
            return promise.unit == unit.UID || promise.target == unit.UID || promise.subject == unit.UID;
        });
    }
    // By what he has just done himself.
    void ForgetWhatIsReplaced() {
        // Drops without a judgement what a newer order has pushed out. Left in the list, it would
        // look to Watch like an order that has ended, and be blamed for what it didn't reach. A
        // boarding also falls when the partner has pending orders without one.
        std::erase_if(m_promises, [](const Promise& promise) {
            const Unit* unit = FindUnitByUID(promise.unit);
            const Unit* partner = promise.kind == otBoard ? FindUnitByUID(promise.target) : nullptr;
            return !unit || !FindOrder(*unit, promise) ||
                   (partner && partner->PendingOrders && !HasOrderOfKind(*partner->PendingOrders, otBoard));
        });
    }

  private:
    // In ticks: waiting for ever begins after 36000, and loading may take 18000.
    static constexpr int64_t Minute = 3600, ForEver = 10 * Minute, TimeToLoad = 5 * Minute;
    static constexpr int64_t AfterTheEnd = 60,
                             AfterAnAttack = 900;  // ticks until the journal has told of it, and the missile flies
    static constexpr float ArrivedKm = 30;         // in a group not everybody has the very point

    // A guest can appear in several orders of one click, and the last of them tells where he is to
    // end up. Without a subject the order's own point is the destination.
    static GlobePoint FindDestination(const Click& click, const UnitOrder& order) {
        GlobePoint destination = order.point;
        for (const GivenOrder& given : click.given)
            if (order.subject && given.order.subject == order.subject) destination = given.order.point;
        return destination;
    }
    static bool IsPromised(const UnitOrder& order, const Promise& promise) {
        // Some orders outlive their targets.
        const Unit* target = promise.target ? FindUnitByUID(promise.target) : nullptr;
        // An order whose target has died may go on without one. It still matches the promise if
        // the promised target is gone too and the points lie within 30 km. An order with a target
        // is matched by the UID, wherever its point is by now.
        const bool hasTarget = target && IsAlive(*target);
        return order.kind == promise.kind && (order.target ? order.target->UID == promise.target : !hasTarget) &&
               GetUnitUIDOrZero(order.subject) == promise.subject &&
               (order.target || KmBetween(order.point, promise.point) < ArrivedKm);
    }
    // Both callers just ask whether there is one, and use nothing of the order itself.
    static const UnitOrder* FindOrder(const Unit& unit, const Promise& promise) {
        for (const UnitOrder& order : GetLatestOrders(unit))
            if (IsPromised(order, promise)) return &order;
        return nullptr;
    }

    // ---- The ends of orders ----

    bool IsSettled(Promise& promise) {
        // True drops the promise. A unit that died or changed hands is dropped without a word,
        // since nothing can be expected of it.
        const Unit* unit = FindUnitByUID(promise.unit);
        if (!unit || !IsAlive(*unit) || unit->Owner != LocalPlayer) return true;
        const int64_t now = FreeMatch::Tick();
        if (FindOrder(*unit, promise)) {
            // An order can be missing for a moment and come back. The end is taken back then, and
            // the time after it starts anew.
            promise.ended = -1;
            return HasStoodForEver(promise, *unit);
        }
        // The first look without the order fixes the tick of its end. What else was left to do is
        // noted now, because orders given later would blur it.
        if (promise.ended < 0) {
            promise.ended = now;
            promise.wasLast = GetLatestOrders(*unit).empty();
        }
        // An order that ended at tick 1000 is judged from 1060 on, an attack from 1900 on.
        if (now < promise.ended + (promise.kind == otAttack ? AfterAnAttack : AfterTheEnd)) return false;
        JudgeEnd(promise, *unit);
        return true;
    }

    bool HasStoodForEver(Promise& promise, const Unit& unit) const {
        const int64_t now = FreeMatch::Tick();
        const Unit* target = promise.target ? FindUnitByUID(promise.target) : nullptr;
        // There is a first one: the caller has just found the promised order in this list. It may
        // be another than the promised one.
        const UnitOrder& first = GetLatestOrders(unit).front();  // others wait behind it
        const float timeLeft = first.compl_;
        const GlobePoint& other = first.target ? first.target->Position : unit.Position;
        // Three things count as progress: the unit and whom it deals with have together shifted by
        // more than 0.5 km since the last look, the first order's compl_ has changed, or a shot
        // was fired after the last progress. The + 1 keeps a shot in an already counted tick from
        // counting again.
        if (KmBetween(unit.Position, promise.lastPlace) + KmBetween(other, promise.lastPlaceOfTarget) > 0.5f ||
            std::exchange(promise.timeLeft, timeLeft) != timeLeft || HasFiredSince(unit, promise.lastMove + 1))
            promise.lastMove = now;
        promise.lastPlace = unit.Position;
        promise.lastPlaceOfTarget = other;
        // Following and patrolling have no end of their own, so standing still is no offence
        // there.
        if (now - promise.lastMove < ForEver || promise.kind == otFollow || promise.kind == otPatrolPoint) return false;
        // Of two who meet the one that is held up says why, and the next ones wait behind them.
        auto explains = [](const Unit* one) { return one && IsOwn(*one) && !ExplainWait(*one).empty(); };
        // One explanation is enough, from the unit, its promised target or the target of its first
        // order, if that one is our own. The promise is dropped in either case, so it is reported
        // once at most.
        if (!explains(&unit) && !explains(target) && !explains(first.target))
            Complain(std::string("waits for ever: ") + OrderNames[promise.kind] + " of " + unit.Type->Name,
                     Describe(unit) + " with" + DescribeArms(unit) + (target ? ", and " + Describe(*target) : "") +
                         " after " + promise.how);
        return true;
    }

    void JudgeEnd(const Promise& promise, const Unit& unit) {
        enum { ArrivedEvent = 2110 };
        std::string news;
        bool saysDone = false, saysWhyNot = false;
        // The newest entries come first, and 200 of them are looked through. Those from more than
        // 60 ticks before the end are passed over.
        for (size_t i = 0; i < std::min<size_t>(EventLog.size(), 200); i++) {
            const EventLogEntry& entry = EventLog[i];
            if (entry.tick < promise.ended - AfterTheEnd) continue;
            const bool isAbout = entry.about.unit == &unit || entry.about.unit2 == &unit;
            // Like ones stand there once, for the first of them.
            if (!isAbout && (entry.count == 1 || entry.text.find(GetDisplayName(unit)) == entry.text.npos)) continue;
            saysDone |=
                entry.code == ArrivedEvent || (entry.code == OrdersDoneEvent && entry.about.value == CarriedOut);
            // Any reason other than "carried out" is an explanation. It clears the order below,
            // whatever was missed.
            saysWhyNot |= entry.code == OrdersDoneEvent && entry.about.value != CarriedOut;
            news += "\"" + entry.text + "\" ";
        }
        const std::string kind = std::string(OrderNames[promise.kind]) + " of " + unit.Type->Name;
        // Empty when the order was fulfilled as far as the unit's state shows. Otherwise it is the
        // middle of a sentence, after the unit's description.
        const std::string miss = FindMiss(promise, unit);
        if (saysWhyNot) return;
        if (miss.empty()) return JudgeSuccess(promise, unit, kind);
        const std::string what = Describe(unit) + " " + miss + (HasMoodChangedSince(promise) ? ", in a new mood" : "") +
                                 "; journal " + news + "after " + promise.how;
        // Two kinds of complaint: the journal claims success, or it says nothing. Both need that
        // nothing else was left to do, because the journal may well keep silent about an order in
        // the middle of several.
        if (saysDone && promise.wasLast)
            Complain("\"carried out\", but not: " + kind, what);
        else if (news.empty() && promise.wasLast)
            Complain("ended without a word: " + kind, what);
    }
    // Nations have changed sides, and land its owner.
    bool HasMoodChangedSince(const Promise& promise) const { return promise.given < m_moodTick; }

    void JudgeSuccess(const Promise& promise, const Unit& unit, const std::string& kind) {
        if (promise.kind == otDisassemble) {
            // Others may have come near since it was ordered, and the land may be lost around one that stays.
            const bool hasMoved = KmBetween(promise.lastPlace, unit.Position) > 1;
            if (hasMoved && !MayHaveBeenPlacedAt(*unit.Type, unit.Position, unit.Owner))
                Complain("a building stands in foreign land", GetDisplayName(unit) + " after " + promise.how);
        }
        // Who was put ashore goes on to where the click was, or to where the unit under it is by now.
        const Unit* landed = promise.kind == otLaunchAircraft ? FindUnitByUID(promise.subject) : nullptr;
        const Unit* goal = promise.target ? FindUnitByUID(promise.target) : nullptr;
        // Makes a second promise out of the landing: to reach the goal on foot. It keeps the tick
        // of the first order, so a change of mood in between still excuses it, and has no
        // announced time.
        if (landed && landed->Type->UnitClass == GroundClass && landed->OnMap && !TellsOfClosedLand(promise.how))
            m_landed.push_back({.how = promise.how,
                                .unit = landed->UID,
                                .kind = otGoto,
                                .point = goal ? goal->Position : promise.destination,
                                .given = promise.given,
                                .lastPlace = landed->Position,
                                .lastMove = FreeMatch::Tick()});
        // Aboard somebody other than the target, the unit was picked up before the end, and its
        // time says nothing about the announced one.
        const bool wasFetched = !unit.OnMap && unit.Host && unit.Host->UID != promise.target;  // on the way
        if (promise.announced < 0 || wasFetched || HasMoodChangedSince(promise) ||
            (promise.kind != otGoto && promise.kind != otDisassemble && promise.kind != otBoard))
            return;
        // Counted to the end of the order and not to this judgement. With 3600 ticks announced the
        // slack is 1200 + 180 = 1380, so 4900 ticks pass and 5000 don't.
        const int64_t took = promise.ended - promise.given, slack = promise.announced / 3 + 180;
        if (std::abs(took - promise.announced) > slack)
            Complain("arrives at another time: " + kind, "said " + FormatTicksAsTime(promise.announced, false) +
                                                             ", took " + FormatTicksAsTime(took, false) + " after " +
                                                             promise.how);
    }

    // What of it hasn't come true.
    std::string FindMiss(const Promise& promise, const Unit& unit) const {
        const Unit* target = promise.target ? FindUnitByUID(promise.target) : nullptr;
        const Unit* subject = promise.subject ? FindUnitByUID(promise.subject) : nullptr;
        // The nearer of two places counts: where it is now, and where it was while it still had
        // the order. It may have been there and gone on since.
        const float km = std::min(KmBetween(unit.Position, promise.point), KmBetween(promise.lastPlace, promise.point));
        const bool flies = IsFlyingClass(unit.Type->UnitClass);
        switch (promise.kind) {
            case otGoto:
                // Who is aboard somebody has no place of his own, and aircraft that return by
                // themselves have left the point again.
                if (!unit.OnMap || (flies && unit.Type->AutoReturn)) return "";
                // The one it was sent to is aboard it now, so they have met.
                if (target && target->Host == &unit) return "";
                return km < ArrivedKm ? "" : "is " + Km(km) + " from where it was sent";
            case otDisassemble:
                return km < ArrivedKm ? "" : "stands " + Km(km) + " from where it was to be";
            case otAttack:
                // A target that is gone fulfils the order, no matter who destroyed it.
                if (promise.target && (!target || !IsAlive(*target))) return "";
                if (flies || !unit.LaunchedHosted.empty()) return "";  // and loads at home
                // Asked before the shots are, so a unit that fired all it had at a target that
                // still lives is described by its empty stock.
                if (CountRounds(unit) == 0 && target) return "has no ammunition left, and the target lives";
                if (HasFiredSince(unit, promise.given)) return "";
                return target && !target->OnMap ? "hasn't fired, and its target has landed" : "hasn't fired";
            case otLaunchAircraft:
                if (promise.target == promise.unit) return "";  // it comes back at once
                // Missed just when the guest lives and still isn't on the map. One that was lost
                // after its start did start.
                return !subject || subject->OnMap || !IsAlive(*subject)
                           ? ""
                           : "still has " + GetDisplayName(*subject) + " aboard";
            case otBoard:
                // A dead partner is a miss, whereas one who is off the map has been taken aboard
                // somewhere.
                if (!target || !IsAlive(*target)) return "and its partner haven't met";
                if (!target->OnMap || !unit.OnMap) return "";  // somebody else was first
                return "and " + GetDisplayName(*target) + " haven't met";
            case otFollow:
                if (!target || !IsAlive(*target) || !target->OnMap) return "";  // gone aboard somebody
                // An aircraft, a unit with a leader, one that is boarding and one off the map are
                // all excused.
                return flies || GetLeaderToFollow(unit) || HasOrderOfKind(unit, otBoard) || !unit.OnMap
                           ? ""
                           : "follows nobody";
            case otStateUp:
            // The form is compared with the one noted at the click. An unchanged type means that
            // the order changed nothing.
            case otStateDown:
                return unit.Type == promise.type ? "is in the same form" : "";
            default:
                return "";
        }
    }

    // ---- What nobody ordered ----

    // Ships and bases that wait for supplies where none come.
    void LookForForgotten() {
        // Once a minute, so the numbers in m_minutesOfWaiting are counted in rounds of this
        // method.
        m_nextRound = FreeMatch::Tick() + Minute;
        for (const Unit* unit : ListUnits(IsOwn)) {
            const bool isSupplied = unit->Type->CanAccessWeaponStockpile || IsInSupplyArea(*unit);
            const bool isIdle = GetLatestOrders(*unit).empty();
            if (const auto loading = m_loading.find(unit->UID);
                loading != m_loading.end() && FreeMatch::Tick() > loading->second.first) {
                // The deadline less the time to load is the tick at which the loading was noted. A
                // unit that has fired since may be empty again for a good reason.
                const bool hasFired = HasFiredSince(*unit, loading->second.first - TimeToLoad);
                if (CountRounds(*unit) == 0 && !unit->Missiles.empty() && isSupplied && isIdle && !hasFired)
                    Complain("\"Load missiles\" leaves it empty", Describe(*unit) + " at " + loading->second.second);
                // Looked at once after its deadline, whatever came of it.
                m_loading.erase(loading);
            }
            const bool waits = unit->OnMap && unit->State & (WaitsForMissiles | WaitsForGuests);
            int& minutes = m_minutesOfWaiting[unit->UID];
            // One round with supplies, with orders or without waiting sets it back to 0. The
            // comparison with exactly 5 below reports a wait once, however long it goes on.
            minutes = waits && !isSupplied && isIdle ? minutes + 1 : 0;
            if (minutes == 5)
                Complain("waits for supplies where none come", Describe(*unit) + ", " + m_lastOrder[unit->UID]);
        }
    }

    // One city of the owner within 2500 km that a path leads to is enough. The distance is tested
    // first, which spares the search for those far away.
    static bool FindsAWayHome(const Unit& unit) {
        return std::ranges::any_of(CurrentMap->Cities, [&](const auto& city) {
            Route way;
            return city->Owner == unit.Owner && KmBetween(city->Position, unit.Position) < 2500 &&
                   FindPathForUnit(way, *CurrentMap, unit.Position, city->Position, &unit, true, true);
        });
    }
    void ReadJournal() {
        for (const EventLogEntry& entry : EventLog) {
            // The newest stand in front, so the first one already read ends the walk.
            if (entry.tick <= m_journalRead) break;
            // Gaps betray a word that wasn't filled in. "is  lost" has two spaces and no "  x",
            // and is reported; in "Arrived  x3" the first double space belongs to the count, and
            // it passes.
            if (entry.text.empty() || entry.text.front() == ' ' || entry.text.find('%') != entry.text.npos ||
                entry.text.find("  ") < entry.text.find("  x"))
                Complain("words are missing in the journal", "\"" + entry.text + "\"");
            if (entry.code == OrdersDoneEvent && entry.about.value == GivenUpByPeace && entry.about.unit &&
                IsMobile(*entry.about.unit->Type) && FindsAWayHome(*entry.about.unit))
                Complain("given up, though there is a way home", "\"" + entry.text + "\"");
            if (entry.code == WarBegunEvent) JudgeWar(WarBeginning::OfValue(entry.about.value), entry.text);
        }
        m_journalRead = FreeMatch::Tick();
    }

    // Others declare it for reasons of their own.
    void JudgeWar(const WarBeginning& war, const std::string& news) const {
        const auto& [tick, shot] = m_shotsAt[size_t(war.whose)];
        // Needs a war that we caused and a shot noted by JudgeShot less than 7200 ticks ago. Those
        // are shots under an attack order, at somebody not at war with us, of whose risk nothing
        // had been said.
        if (war.cause == WarBeginning::AttackedByUs && FreeMatch::Tick() - tick < 2 * Minute)
            Complain("a war begins unasked", "\"" + news + "\" " + shot);
    }

    // ---- Shots ----

    bool HasFiredSince(const Unit& unit, int64_t tick) const {
        // A shot in the very tick that is asked for counts.
        const auto shot = m_lastShots.find(unit.UID);
        return shot != m_lastShots.end() && shot->second >= tick;
    }

    // Of the launcher, or of the base that has sent it off; null when nobody ordered it.
    const AttackOrder* FindAttack(const Unit& launcher, const Unit* target, const GlobePoint& aim) const {
        // Searched from the back, so the latest fitting order answers for the shot. A target must
        // be the same unit; a bare place is compared within 30 km, since a group doesn't aim at
        // one point.
        const auto attack = std::ranges::find_if(m_attacks.rbegin(), m_attacks.rend(), [&](const AttackOrder& order) {
            if (order.unit != launcher.UID && order.unit != GetUnitUIDOrZero(launcher.Host)) return false;
            return target ? order.target == target->UID : KmBetween(order.point, aim) < ArrivedKm;
        });
        return attack == m_attacks.rend() ? nullptr : &*attack;
    }

    void JudgeShot(const Unit& missile, const Unit* target) {
        if (missile.Owner != LocalPlayer) return;
        const Unit* launcher = missile.Host;
        if (!launcher || launcher->MissileType) return;  // a warhead of a missile
        // The shot is credited to everybody up the chain of hosts. A base whose aircraft fires has
        // thereby fired itself, which HasFiredSince relies on.
        for (const Unit* unit = launcher; unit; unit = unit->Host) m_lastShots[unit->UID] = FreeMatch::Tick();
        // A missile without an order of its own is taken to aim at where it is.
        const GlobePoint aim = missile.CurrentOrder.empty() ? missile.Position : missile.CurrentOrder.front().point;
        const AttackOrder* attack = FindAttack(*launcher, target, aim);
        const auto last = m_lastOrder.find(launcher->UID);
        // Any earlier order makes the shot asked for, even if it was no attack. What it says is
        // then quoted in place of an attack.
        const bool isAsked = attack || last != m_lastOrder.end();
        const std::string shot = Describe(*launcher) + " with " + missile.MissileType->Name + " at " +
                                 (target ? NameOf(*target) : "a place") + ", " +
                                 (attack    ? attack->how
                                  : isAsked ? last->second
                                            : "unasked");
        m_shots.push_back({FreeMatch::Tick(), aim, attack ? shot : ""});
        // Shots at missiles aren't judged. Neither is one without a target when the order had one:
        // that unit is gone, and the land's owner would be blamed in its stead.
        if (target ? target->MissileType != nullptr : attack && attack->target) return;  // who is gone by now
        const int owner = target ? target->Owner : GetTerritoryOwnerAt(aim.mapX, aim.mapY);
        // Aircraft that meet away from their own lands may fight in peace.
        if (target && IsFlyingClass(target->Type->UnitClass) && GetTerritoryOwner(*target) != owner &&
            !IsFriend(owner) && !HasTreaty(owner))
            return;
        // Kept for JudgeWar, should a war follow. Land without a unit counts too, by its owner.
        if (IsPlayer(owner) && !IsAtWarWith(LocalPlayer, owner) && HasOrderOfKind(*launcher, otAttack) &&
            !WarnsOfWar(shot) && !TellsOfOwnHits(shot))
            m_shotsAt[size_t(owner)] = {FreeMatch::Tick(), shot};
        if (!target || !IsPlayer(target->Owner) || TellsOfOwnHits(shot)) return;
        if (IsFriend(target->Owner) && !WarnsOfWar(shot)) Complain("fires at a friend", shot);
        if (HasTreaty(target->Owner)) Complain("fires in spite of a treaty", shot);
        // Can't be decided yet, as the war may be noted later in the same tick. Watch settles it
        // after the frame.
        if (!IsFriend(target->Owner) && !m_atWar[size_t(target->Owner)] && !IsAtWarWith(LocalPlayer, target->Owner) &&
            !isAsked && !target->Type->DoesNotTriggerWarWhenAttacked)
            m_unasked.push_back({FreeMatch::Tick(), target->Owner, shot});
    }
    // Turns the time that the war has lasted into the tick of its beginning.
    static int64_t GetWarBegin(int other) { return FreeMatch::Tick() - GetTicksSinceWarStart(LocalPlayer, other); }

    // The last one there since the nations agreed: what was on its way by then can't be called back.
    const Shot* FindShotAt(const Unit& city) const {
        constexpr float nearKm = 300;
        // Stops at the first shot that is near the city or older than the mood, whichever comes
        // first from the back. Shots are added in the order of time, so all before an old one are
        // older still, and the result is null.
        const auto shot = std::ranges::find_if(m_shots.rbegin(), m_shots.rend(), [&](const Shot& one) {
            return one.tick < m_moodTick || KmBetween(one.aim, city.Position) < nearKm;
        });
        return shot == m_shots.rend() || shot->tick < m_moodTick ? nullptr : &*shot;
    }
    void JudgeKilling(const Unit& city, int killed) {
        const Shot* shot = FindShotAt(city);
        // Nobody is blamed without a shot nearby, for one that the unit chose itself, or when the
        // player was told of hits on his own.
        if (!shot || shot->what.empty() || TellsOfOwnHits(shot->what)) return;
        const std::string what = std::to_string(killed) + " in " + NameOf(city) + ", " + shot->what;
        // A warning of hits on this very owner excuses the harm to a friend. A treaty allows no
        // such excuse.
        if (IsFriend(city.Owner) && !WarnsOfHits(what, city.Owner)) Complain("kills people of a friend", what);
        if (HasTreaty(city.Owner)) Complain("kills people in spite of a treaty", what);
    }

    static inline Outcomes* s_now = nullptr;

    std::list<Promise> m_promises, m_landed;
    // By player, and possibly true after the war is over; NoteMood brings it back to what holds.
    std::array<bool, MaxPlayers> m_atWar{};
    int64_t m_moodTick = 0, m_journalRead = 0, m_nextRound = 0;
    std::map<uint32_t, int> m_minutesOfWaiting;
    std::map<uint32_t, std::pair<int64_t, std::string>> m_loading;      // until when
    std::array<std::pair<int64_t, std::string>, MaxPlayers> m_shotsAt;  // the last, by whose land or unit
    // Both this and m_shots grow in the order of time, which the searches from the back need.
    std::vector<AttackOrder> m_attacks;
    std::vector<Shot> m_shots;
    std::vector<UnaskedShot> m_unasked;
    std::map<uint32_t, std::string> m_lastOrder;  // by unit
    std::map<uint32_t, int64_t> m_lastShots;      // likewise
};
