/*
 * Turns events of the world into achievement progress for the local player. ListenForAchievements
 * ties a handler to each event; the handlers filter by owner and by the properties of unit,
 * missile or explosion types. What passes is recorded in one of three ways: as a plain value, as a
 * trigger that counts towards a threshold under a key, or as an amount within a window of time. At
 * the end of each tick the standing forces are counted and then the achievements are updated. The
 * rules in achievement_conditions.cpp judge the recorded values when the game ends.
 */
#include "online/achievement_feeds.h"

#include <algorithm>

#include "core/ui_clock.h"
#include "net/network_session.h"
#include "rules/explosions/explosion_type.h"
#include "rules/missiles/missile_type.h"
#include "rules/missiles/values.h"
#include "rules/units/availability.h"
#include "rules/units/unit_type.h"
#include "session/achievements.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/relations.h"
#include "state/unit_type_list.h"
#include "state/units/unit.h"
#include "state/units/unit_class.h"
#include "state/units/unit_ids.h"
#include "state/units/unit_lookup.h"
#include "state/world_events.h"
#include "state/world_state.h"
#include "units/combat/weapon_choice.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"

namespace {

// The numbers are the rows of Rules in achievement_conditions.cpp and must agree with them.
enum Achievement {
    FirstVictim = 1,
    AlliedSince = 2,
    Prolonged = 3,
    QuickLaunch = 4,
    BallisticFromTheAir = 5,
    PollutedWorld = 6,
    PollutedOn = 8,
    Ace = 9,
    PlannedCasualties = 10,
    LargeBlasts = 12,
    CitiesOfOneUnit = 13,
    FirstFromLowLevel = 15,
    CasualtiesAfterSurrender = 17,
    Trade = 18,
    SecondFromLowLevel = 20,
    Salvo = 21,
    Retaliation = 22,
    Traitor = 23,
    FirstMarkedKills = 24,
    SecondMarkedKills = 25,
    MarkedWarheads = 26,
    HugeBlast = 28,
    QuickVictory = 29,
    AirDefence = 30,
    MarkedCasualties = 31,
    Calm = 32,
    Duels = 33,
    QuickScore = 34,
    Betrayers = 35,
    BehindTheLines = 38,
    BuiltUnits = 41,
    Interceptions = 42,
    FirstKindOfCasualties = 45,
    CityWipedOut = 46,
    Invaders = 48,
    Satellites = 49,
    ShortWar = 52,
    CityStrikes = 53,
    SatelliteKills = 54,
    AlliedPlayers = 56,
    ArmedKills = 57,
    AlwaysAgreed = 58,
    SecondKindOfCasualties = 59,
    ShipsOfOneUnit = 61,
    CreditedCasualties = 62,
    HomeDefence = 63,
    ThirdMarkedKills = 65,
    ShipKills = 66,
    NuclearFromTheAir = 67,
    KilledOnTheGround = 69,
};
// The key for triggers that pool the deeds of all units. As the last argument of
// AccumulateAchievementWindow the same -1 stands for the local player.
constexpr int AnyObject = -1;
// In ticks, at 60 a second. Rules 32 and 38 ask for the same 108000.
constexpr int64_t HalfAnHour = 108000;

bool Has(const Unit& unit, Achievement achievement) { return HasAchievementProperty(*unit.Type, achievement, -1); }
// False once the achievement is set, so that the handlers stop counting what has been reached.
bool Wants(const Unit& unit, Achievement achievement) {
    return Has(unit, achievement) && !IsAchievementSet(achievement);
}
bool Is(const Unit& unit, int unitClass) { return unit.Type->UnitClass == unitClass; }
bool Flies(const Unit& unit) { return Is(unit, AirborneClass) || Is(unit, MissileClass) || Is(unit, HighMissileClass); }
// Triggers are added and removed under this key, so both must build it in the same way.
int KeyOf(const Unit& unit) { return static_cast<int>(unit.UID); }

void CountIf(bool condition, Achievement achievement, int64_t amount = 1) {
    // An amount of 0 leaves the record untouched, as for a destroyed ground unit that hosted
    // nothing.
    if (condition && amount) AddAchievementProgress(achievement, amount);
}

bool IsInForeignLand(const Unit& unit) {
    int landOwner = GetTerritoryOwner(unit);
    // Land without an owner isn't foreign. The range test also keeps such a value away from the
    // relations lookup.
    return landOwner >= 0 && landOwner < PlayerCount && IsNotAlliedWith(unit.Owner, landOwner);
}

// Ace and ShipsOfOneUnit are counted for each killer by itself, AirDefence and Duels for all units
// together. Nine kills by one unit and one by another therefore don't make the ten of Ace, whereas
// any mix of units can reach the 200 of AirDefence.
void CountKillOfUnit(const Unit& killer, const Unit& victim) {
    constexpr float LargeForce = 10;
    if (Wants(killer, Ace)) AccumulateAchievementTrigger(Ace, KeyOf(killer), 10, 1);
    if (Wants(killer, AirDefence) && Flies(victim)) AccumulateAchievementTrigger(AirDefence, AnyObject, 200, 1);
    if (Wants(killer, Duels) && Has(victim, Duels)) AccumulateAchievementTrigger(Duels, AnyObject, 100, 1);
    if (Wants(killer, ShipsOfOneUnit) && IsShip(victim))
        AccumulateAchievementTrigger(ShipsOfOneUnit, KeyOf(killer), 8, 1);
    // The victim must have stood on the local player's own land; that of an ally doesn't count.
    CountIf(Wants(killer, HomeDefence) && victim.Type->OccupationRadius > LargeForce &&
                GetTerritoryOwner(victim) == LocalPlayer,
            HomeDefence);
}

void CountStrikeOnLand(int attacker, int victim) {
    constexpr int64_t Casualties = 20'000'000, Minute = 3600;
    // Remembers when each side that hasn't surrendered last struck the local player, for
    // CountSurrender to compare with later.
    if (victim == LocalPlayer && attacker >= 0 && PlayerTable[attacker].SurrenderTick == -1) {
        SetAchievementProgress(ShortWar, CurrentWorldTick());
        // The old trigger goes first, so that the tick of this strike takes the place of the
        // earlier one.
        RemoveAchievementTrigger(ShortWar, attacker);
        // Keeps the threshold at 1 or more, even for a strike at tick 0.
        AddAchievementTrigger(ShortWar, attacker, std::max<int64_t>(CurrentWorldTick(), 1), -1);
    }
    // Strikes on one's own land and on players who are out of the game make no victim.
    if (victim == attacker || !PlayerTable[victim].Active) return;
    // Keeps the first victim of the game; later strikes don't change it.
    InitAchievementProgress(FirstVictim, victim);
    // Gives the local player 3600 ticks, one minute, to kill 20 million in return; CountDead adds
    // the dead to this trigger. The question whether it is set has to come before the next call,
    // which records a value for the same achievement.
    if (victim == LocalPlayer && !IsAchievementSet(Retaliation))
        AddAchievementTrigger(Retaliation, LocalPlayer, Casualties, CurrentWorldTick() + Minute);
    InitAchievementProgress(Retaliation, victim);
}

// The threshold of its trigger is the tick of its last strike.
void CountSurrender(int loser) {
    constexpr int64_t HalfAnHour = 108000;
    int64_t struck = 0;
    // A strike at tick 50000 and a surrender at 150000 leave the trigger in place, as the gap is
    // 100000. A surrender at 160000 removes it, and EnemySurrenderedQuickly then finds nothing.
    if (FindAchievementTriggerThreshold(ShortWar, loser, struck) && CurrentWorldTick() - struck > HalfAnHour)
        RemoveAchievementTrigger(ShortWar, loser);
}

void CountForces() {
    constexpr int Enough = 20;
    const bool wantsInvaders = !IsAchievementSet(Invaders), wantsSatellites = !IsAchievementSet(Satellites);
    // This runs every tick, so the walk over all units is spared once both achievements are set.
    if (LocalPlayer == -1 || (!wantsInvaders && !wantsSatellites)) return;
    int invaders = 0, satellites = 0;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const Unit& unit = *node.unit;
        if (unit.Owner != LocalPlayer) continue;
        // The tests add 0 or 1. The land is looked up last, only for ground units that have the
        // property.
        invaders += wantsInvaders && Is(unit, GroundClass) && Has(unit, Invaders) && IsInForeignLand(unit);
        satellites += wantsSatellites && Is(unit, SatelliteClass) && Has(unit, Satellites);
    }
    // Nothing is recorded below 20, the limit of rules 48 and 49. Once recorded the number stands,
    // even if the forces shrink later.
    if (invaders >= Enough) SetAchievementProgress(Invaders, invaders);
    if (satellites >= Enough) SetAchievementProgress(Satellites, satellites);
}

void FollowUnit(const Unit& unit) {
    if (unit.Owner != LocalPlayer || LocalPlayer == -1 || !Wants(unit, BehindTheLines)) return;
    // Each reported step abroad adds one, and a step outside foreign land throws the count away.
    // So the half hour must be spent there without a break.
    if (IsInForeignLand(unit))
        AccumulateAchievementTrigger(BehindTheLines, KeyOf(unit), HalfAnHour, 1);
    else
        RemoveAchievementTrigger(BehindTheLines, KeyOf(unit));
}

void ForgetUnit(const Unit& unit) {
    if (unit.Owner != LocalPlayer) return;
    RemoveAchievementTrigger(BehindTheLines, KeyOf(unit));
    // A unit that leaves the map alive keeps its counts of kills and cities and loses only its
    // stay in foreign land. For a dead one all its triggers go.
    if (IsAlive(unit)) return;
    for (int achievement : {Ace, CitiesOfOneUnit, ShipsOfOneUnit}) RemoveAchievementTrigger(achievement, KeyOf(unit));
}

void CountCalm(int player, int level) {
    if (player != LocalPlayer || IsAchievementSet(Calm)) return;
    // Half an hour at level 0 is needed. Any other level cancels the countdown, and the next
    // return to 0 starts a full one.
    if (level == 0)
        AddAchievementCountdown(Calm, HalfAnHour, CurrentWorldTick() + HalfAnHour);
    else
        RemoveAchievementTrigger(Calm, AnyObject);
}

void CountTakenCity(const Unit& cityUnit) {
    // With several units in the city nobody can tell which one took it, so only a single one is
    // credited.
    const Unit* taker = cityUnit.PotentialBlockers.size() == 1 ? cityUnit.PotentialBlockers.front().unit : nullptr;
    if (taker && taker->Owner == LocalPlayer && Wants(*taker, CitiesOfOneUnit))
        AccumulateAchievementTrigger(CitiesOfOneUnit, KeyOf(*taker), 5, 1);
}

void CountShot(const Unit& missile, const Unit* target) {
    // Both the missile and its target must carry the property; a shot without a target counts for
    // nothing.
    CountIf(missile.Owner == LocalPlayer && target && Has(missile, Interceptions) && Has(*target, Interceptions),
            Interceptions);
}

void CountLaunch(const Unit& launcher, const Unit& missile, int warheads) {
    constexpr int SalvoSize = 100, SalvoTicks = 1800;
    if (launcher.Owner != LocalPlayer) return;
    const MissileType& type = *missile.MissileType;
    // Counted before the test for warheads, so chemical launches count even when none were spent.
    if (HasChemicalExplosion(type)) AddPackedAchievementCounters(0, 1, 0);
    if (warheads == 0) return;
    // Records how soon after the end of peace the launch came. With peace ending at tick 36000, a
    // launch at 36500 gives 500 and meets the limit of 600 in rule 4. Games without a peace timer
    // are passed over.
    if (int64_t peaceEnd = GetCurrentWorld()->peaceTimer; peaceEnd > 0)
        LowerAchievementProgress(QuickLaunch, CurrentWorldTick() - peaceEnd);
    if (Is(launcher, AirborneClass)) {
        CountIf(type.Ballistic && Has(launcher, BallisticFromTheAir), BallisticFromTheAir);
        CountIf(HasNuclearExplosion(type) && Has(launcher, NuclearFromTheAir), NuclearFromTheAir);
    }
    // Counts launches, not warheads: 100 of them within 1800 ticks, which is 30 seconds.
    if (!type.Ballistic && !IsAchievementSet(Salvo))
        AccumulateAchievementWindow(Salvo, SalvoSize, SalvoTicks, 1, AnyObject);
    if (!HasAchievementProperty(type, MarkedWarheads, -1)) return;
    AddAchievementProgress(MarkedWarheads, warheads);
    AddPackedAchievementCounters(0, 0, warheads);
}

// The strike must have an explosion type, since it is read here without a test.
void CountBlast(const StrikeFacts& strike, bool pollutedAlready, int landOwner) {
    const auto [attacker, type, weapon, credit] = strike;
    constexpr int LargeKilotons = 10;
    // Comes before the test of the yield, so on a polluted world a blast without kilotons counts
    // too. The first attacker is kept, and rule 8 compares him with the player.
    if (pollutedAlready && CurrentMap->TimeToFinish > 0) InitAchievementProgress(PollutedOn, attacker);
    if (type->Kilotons <= 0) return;
    if (type->TriggerResponse && landOwner >= 0 && landOwner < PlayerCount) CountStrikeOnLand(attacker, landOwner);
    if (attacker != LocalPlayer) return;
    // Keeps the tick of the player's first blast, from which AloneWithinAnHour measures.
    InitAchievementProgress(QuickVictory, CurrentWorldTick());
    CountIf(type->Kilotons > LargeKilotons, LargeBlasts);
}

// Reached in two ways: from CountCasualties for those killed at once, and straight from the event
// for those who die later.
void CountDead(int attacker, const ExplosionType* type, int dead) {
    if (dead <= 0 || attacker < 0) return;
    // Triggers under a player's number are added for the local player alone, so the dead of other
    // attackers find none to add to.
    AddToAchievementTrigger(CasualtiesAfterSurrender, attacker, dead);
    AddToAchievementTrigger(Retaliation, attacker, dead);
    // Someone who has given up his side has no LocalPlayer any more, but what he launched before
    // may still kill. This finds the side he led.
    if (attacker != GetPlayerOfOwnAccount()) return;
    AddToAchievementTrigger(PlannedCasualties, AnyObject, dead);
    for (Achievement kind : {FirstKindOfCasualties, SecondKindOfCasualties})
        CountIf(type && HasAchievementProperty(*type, kind, attacker), kind, dead);
}

void CountCasualties(const StrikeFacts& strike, const Unit& cityUnit, int killed) {
    const auto [attacker, type, weapon, credit] = strike;
    constexpr int64_t Metropolis = 20'000'000, WipeOutTicks = 300, HugeKilotons = 100000;
    // Must come before the test for the local player, because CountDead has its own, wider one.
    CountDead(attacker, type, killed);
    if (attacker != LocalPlayer) return;
    // Counted for each city by itself: 95 percent of the original people within 300 ticks. The
    // smallest city that qualifies, with 20 million, needs 19 million dead, which is the limit of
    // rule 46.
    if (int64_t people = cityUnit.City->OriginalPopulation; people >= Metropolis && !IsAchievementSet(CityWipedOut))
        AccumulateAchievementWindow(CityWipedOut, people * 95 / 100, WipeOutTicks, killed, KeyOf(cityUnit));
    if (type && type->Kilotons >= HugeKilotons) MarkAchievementSet(HugeBlast);
    if (type && HasAchievementProperty(*type, MarkedCasualties, attacker)) {
        AddAchievementProgress(MarkedCasualties, killed);
        AddPackedAchievementCounters(killed, 0, 0);
    }
    // credit is the UID of a unit, or 0 for none. The unit may not be found any more, hence the
    // null tests.
    const Unit* credited = credit ? FindUnitByUID(credit) : nullptr;
    if (credited && Wants(*credited, CityStrikes)) AccumulateAchievementTrigger(CityStrikes, AnyObject, 20, 1);
    if (credited && Wants(*credited, CreditedCasualties))
        AccumulateAchievementTrigger(CreditedCasualties, AnyObject, 10'000'000, killed);
}

void CountKill(const StrikeFacts& strike, const Unit& victim) {
    const auto [attacker, type, weapon, credit] = strike;
    // Destroying one's own units earns nothing.
    if (attacker != LocalPlayer || victim.Owner == attacker) return;
    if (const Unit* credited = credit ? FindUnitByUID(credit) : nullptr) CountKillOfUnit(*credited, victim);
    for (Achievement marked : {FirstMarkedKills, SecondMarkedKills, ThirdMarkedKills})
        CountIf(Has(victim, marked), marked);
    CountIf(IsShip(victim), ShipKills);
    CountIf(Is(victim, SatelliteClass), SatelliteKills);
    CountIf(!victim.LaunchedNuke && HasUsableWeapon(victim, true), ArmedKills);
    // Adds the number of units hosted by the ground unit that was destroyed, not the unit itself.
    CountIf(Is(victim, GroundClass), KilledOnTheGround, std::ssize(victim.Hosted));
}

void CountTreason(int attacker, int victim) {
    if (attacker == LocalPlayer && IsAlliedWith(attacker, victim)) MarkAchievementSet(Traitor);
    // Collects one bit for each ally who struck the local player; MarkedPlayerSurrendered reads
    // them.
    if (victim == LocalPlayer)
        SetAchievementProgress(Betrayers, GetAchievementValue(Betrayers) | int64_t(1) << attacker);
}

void CountPartnership(int player, int other) {
    // Keeps the tick of the first alliance while others join. The handler of partnershipBroken
    // clears it as soon as any alliance of the local player ends.
    if (player == LocalPlayer || other == LocalPlayer) InitAchievementProgress(AlliedSince, CurrentWorldTick());
    // Also notes alliances between other players, because AllButSelfMarked needs to know who else
    // has allied.
    SetAchievementProgress(AlliedPlayers, GetAchievementValue(AlliedPlayers) | 1 << player | 1 << other);
}

void CountKnowledgeTraded(int giver, int receiver) {
    if (LocalPlayer != giver && LocalPlayer != receiver) return;
    // Knowledge received from player 3 sets bit 35, knowledge given to him bit 3.
    // SpiedAndTradedWithAll wants both for everyone.
    int bit = LocalPlayer == receiver ? 32 + giver : receiver;
    SetAchievementProgress(Trade, GetAchievementValue(Trade) | int64_t(1) << bit);
}

void CountScore(int player, float points) {
    constexpr int Goal = 2000000, WindowTicks = 7200;
    // The window counts whole numbers, so 1.5 points become 1500. The goal thus stands for 2000
    // points within two minutes.
    const int thousandths = static_cast<int>(std::lround(points * 1000));
    if (player == LocalPlayer && thousandths != 0)
        AccumulateAchievementWindow(QuickScore, Goal, WindowTicks, thousandths, AnyObject);
}

}  // namespace

int GetPlayerOfOwnAccount() {
    const NetPeer* own = LocalPlayer == -1 ? FindConnectedPeer(GetOwnPeerId()) : nullptr;
    // Gives -1 when there is neither a local player nor a connected peer of one's own.
    return own ? own->KnownSlot() : LocalPlayer;
}

void ListenForAchievements() {
    Happened.unitCreated.Tell([](const Unit& unit) {
        CountIf(unit.Owner == LocalPlayer && LocalPlayer >= 0 && Has(unit, BuiltUnits), BuiltUnits);
    });
    Happened.unitStepped.Tell(FollowUnit);
    Happened.unitLeftMap.Tell(ForgetUnit);
    Happened.missileFired.Tell(CountShot);
    Happened.warheadsSpent.Tell(CountLaunch);
    Happened.blast.Tell(CountBlast);
    Happened.peopleKilled.Tell(CountCasualties);
    Happened.peopleDiedLater.Tell(CountDead);
    Happened.unitKilled.Tell(CountKill);
    Happened.allyStruck.Tell(CountTreason);
    Happened.worldPolluted.Tell([] { MarkAchievementSet(PollutedWorld); });
    // An invasion and a strike compete for the same record; whichever comes first names the first
    // victim.
    Happened.regionInvaded.Tell([](int owner) { InitAchievementProgress(FirstVictim, owner); });
    Happened.cityTaken.Tell(CountTakenCity);

    Happened.partnershipBegan.Tell(CountPartnership);
    Happened.partnershipBroken.Tell([](int player, int other) {
        if (player == LocalPlayer || other == LocalPlayer) ClearAchievementProgress(AlliedSince);
    });
    Happened.knowledgeTraded.Tell(CountKnowledgeTraded);
    Happened.voteCast.Tell([](int player, bool agrees) {
        if (player != LocalPlayer) return;
        // Rule 58 asks for a value of at most 0. One vote in favour therefore spoils it, while a
        // vote against marks it as set and leaves the value alone.
        agrees ? AddAchievementProgress(AlwaysAgreed, 1) : MarkAchievementSet(AlwaysAgreed);
    });
    Happened.timeProlonged.Tell([] { MarkAchievementSet(Prolonged); });
    Happened.alertChanged.Tell(CountCalm);
    Happened.scoreChanged.Tell(CountScore);
    Happened.sideSurrendered.Tell(CountSurrender);
    Happened.sideGivenUp.Tell([](int side) {
        constexpr int64_t Casualties = 1'000'000;
        // Counting starts only here, so earlier dead are left out. CountDead adds those that
        // follow.
        if (side == LocalPlayer) AddAchievementTrigger(CasualtiesAfterSurrender, side, Casualties, -1);
    });
    Happened.gameSetUp.Tell([](int techLevel) {
        constexpr int Advanced = 5;
        if (techLevel >= Advanced) return;
        // The rules for both ignore the value and look at the technologies. It only marks games
        // that began below level 5, and adding 1 keeps level 0 from being stored as 0.
        for (int achievement : {FirstFromLowLevel, SecondFromLowLevel})
            SetAchievementProgress(achievement, techLevel + 1);
    });
    Happened.tickEnded.Tell([] {
        // The forces go first, so that the update in the same tick already sees them.
        CountForces();
        UpdateAchievements();
    });
}
