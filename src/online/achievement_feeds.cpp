#include "online/achievement_feeds.h"

#include <algorithm>

#include "effects/explosion_type.h"
#include "online/achievements.h"
#include "players/player.h"
#include "players/relations.h"
#include "rules/missile_type.h"
#include "rules/missile_values.h"
#include "rules/unit_availability.h"
#include "rules/unit_class.h"
#include "rules/unit_type.h"
#include "session/world_state.h"
#include "units/unit.h"
#include "units/unit_ids.h"
#include "units/unit_place.h"
#include "units/unit_queries.h"
#include "units/weapon_choice.h"
#include "world/city.h"
#include "world/map_struct.h"

namespace {

enum Achievement {
    FirstVictim = 1,
    QuickLaunch = 4,
    BallisticFromTheAir = 5,
    PollutedOn = 8,
    Ace = 9,
    PlannedCasualties = 10,
    LargeBlasts = 12,
    CitiesOfOneUnit = 13,
    CasualtiesAfterSurrender = 17,
    Salvo = 21,
    Retaliation = 22,
    FirstMarkedKills = 24,
    SecondMarkedKills = 25,
    MarkedWarheads = 26,
    HugeBlast = 28,
    QuickVictory = 29,
    AirDefence = 30,
    MarkedCasualties = 31,
    Calm = 32,
    Duels = 33,
    BehindTheLines = 38,
    Interceptions = 42,
    FirstKindOfCasualties = 45,
    CityWipedOut = 46,
    Invaders = 48,
    Satellites = 49,
    ShortWar = 52,
    CityStrikes = 53,
    SatelliteKills = 54,
    ArmedKills = 57,
    SecondKindOfCasualties = 59,
    ShipsOfOneUnit = 61,
    CreditedCasualties = 62,
    HomeDefence = 63,
    ThirdMarkedKills = 65,
    ShipKills = 66,
    NuclearFromTheAir = 67,
    KilledOnTheGround = 69,
};
constexpr int AnyKey = -1;
constexpr int64_t HalfAnHour = 108000;

int64_t Now() { return GetCurrentWorld()->tick; }
bool Has(const Unit& unit, Achievement achievement) { return HasAchievementProperty(*unit.Type, achievement, -1); }
bool Wants(const Unit& unit, Achievement achievement) {
    return Has(unit, achievement) && !IsAchievementSet(achievement);
}
bool Is(const Unit& unit, int unitClass) { return unit.Type->UnitClass == unitClass; }
bool IsShip(const Unit& unit) { return Is(unit, NavalClass) || Is(unit, SubwaterClass); }
bool Flies(const Unit& unit) { return Is(unit, AirborneClass) || Is(unit, MissileClass) || Is(unit, HighMissileClass); }
int KeyOf(const Unit& unit) { return static_cast<int>(unit.UID); }

void CountIf(bool condition, Achievement achievement, int64_t amount = 1) {
    if (condition && amount) AddAchievementProgress(achievement, amount);
}

bool IsInForeignLand(const Unit& unit) {
    int landOwner = GetTerritoryOwner(unit);
    return landOwner >= 0 && landOwner < PlayerCount && IsNotAlliedWith(unit.Owner, landOwner);
}

void CountKillOfUnit(const Unit& killer, const Unit& victim) {
    constexpr float LargeForce = 10;
    if (Wants(killer, Ace)) AddToAchievementTrigger(Ace, KeyOf(killer), 1);
    if (Wants(killer, AirDefence) && Flies(victim)) AccumulateAchievementTrigger(AirDefence, AnyKey, 200, 1);
    if (Wants(killer, Duels) && Has(victim, Duels)) AccumulateAchievementTrigger(Duels, AnyKey, 100, 1);
    if (Wants(killer, ShipsOfOneUnit) && IsShip(victim))
        AccumulateAchievementTrigger(ShipsOfOneUnit, KeyOf(killer), 8, 1);
    CountIf(Wants(killer, HomeDefence) && victim.Type->OccupationRadius > LargeForce &&
                GetTerritoryOwner(victim) == LocalPlayer,
            HomeDefence);
}

void CountStrikeOnLand(int attacker, int victim) {
    constexpr int64_t Casualties = 20'000'000, Minute = 3600;
    if (victim == LocalPlayer) SetAchievementProgress(ShortWar, Now());
    if (victim == attacker || !PlayerTable[victim].Active) return;
    InitAchievementProgress(FirstVictim, victim);
    if (victim == LocalPlayer && !IsAchievementSet(Retaliation))
        AddAchievementTrigger(Retaliation, LocalPlayer, Casualties, Now() + Minute);
    InitAchievementProgress(Retaliation, victim);
}

}  // namespace

void CountTickForAchievements() {
    constexpr int Enough = 20;
    int invaders = 0, satellites = 0;
    for (const UnitNode& node : GetCurrentWorld()->units) {
        const Unit& unit = *node.unit;
        if (unit.Owner != LocalPlayer || LocalPlayer == -1) continue;
        invaders += Is(unit, GroundClass) && Has(unit, Invaders) && IsInForeignLand(unit);
        satellites += Is(unit, SatelliteClass) && Has(unit, Satellites);
    }
    if (invaders >= Enough) InitAchievementProgress(Invaders, invaders);
    if (satellites >= Enough) InitAchievementProgress(Satellites, satellites);
}

void CountUnitStepForAchievements(const Unit& unit) {
    if (unit.Owner != LocalPlayer || LocalPlayer == -1 || !Wants(unit, BehindTheLines)) return;
    if (IsInForeignLand(unit))
        AccumulateAchievementTrigger(BehindTheLines, KeyOf(unit), HalfAnHour, 1);
    else
        RemoveAchievementTrigger(BehindTheLines, KeyOf(unit));
}

void CountDefconForAchievements(int player, int level) {
    if (player != LocalPlayer || IsAchievementSet(Calm)) return;
    if (level == 0)
        AddAchievementCountdown(Calm, HalfAnHour, Now() + HalfAnHour);
    else
        RemoveAchievementTrigger(Calm, AnyKey);
}

void CountCaptureForAchievements(const Unit& cityUnit) {
    const Unit* captor = cityUnit.PotentialBlockers.size() == 1 ? cityUnit.PotentialBlockers.front().unit : nullptr;
    if (captor && captor->Owner == LocalPlayer && !IsAchievementSet(CitiesOfOneUnit))
        AddToAchievementTrigger(CitiesOfOneUnit, KeyOf(*captor), 1);
}

void CountShotForAchievements(const Unit& missile, const Unit* target) {
    CountIf(missile.Owner == LocalPlayer && target && Has(missile, Interceptions) && Has(*target, Interceptions),
            Interceptions);
}

void CountLaunchForAchievements(const Unit& launcher, const Unit& missile, int warheads) {
    constexpr int SalvoSize = 100, SalvoTicks = 1800;
    if (launcher.Owner != LocalPlayer) return;
    const MissileType& type = *missile.MissileType;
    if (int64_t peaceEnd = GetCurrentWorld()->peaceTimer; peaceEnd > 0)
        LowerAchievementProgress(QuickLaunch, Now() - peaceEnd);
    if (Is(launcher, AirborneClass)) {
        CountIf(type.Ballistic && Has(launcher, BallisticFromTheAir), BallisticFromTheAir);
        CountIf(HasNuclearExplosion(type) && Has(launcher, NuclearFromTheAir), NuclearFromTheAir);
    }
    if (!type.Ballistic && !IsAchievementSet(Salvo))
        AccumulateAchievementWindow(Salvo, SalvoSize, SalvoTicks, 1, AnyKey);
    if (!HasAchievementProperty(type, MarkedWarheads, -1)) return;
    AddAchievementProgress(MarkedWarheads, warheads);
    AddPackedAchievementCounters(0, 0, warheads);
}

const Unit* FindCreditedHost(const Unit& exploding) {
    const Unit* host = exploding.Host;
    if (!host || host->MissileType) return host;
    auto counted = {Ace, AirDefence, Duels, CityStrikes, CreditedCasualties, HomeDefence, ShipsOfOneUnit};
    bool wanted = std::ranges::any_of(counted, [&](Achievement achievement) { return Has(*host, achievement); });
    return wanted && !PlayerTable[exploding.Owner].AI ? host : nullptr;
}

void AchievementStrike::CountExplosion(bool pollutedAlready, int landOwner) const {
    constexpr int LargeKilotons = 10;
    if (pollutedAlready && CurrentMap->TimeToFinish > 0) InitAchievementProgress(PollutedOn, attacker);
    if (type->Kilotons <= 0) return;
    if (type->TriggerResponse && landOwner >= 0 && landOwner < PlayerCount) CountStrikeOnLand(attacker, landOwner);
    if (attacker != LocalPlayer) return;
    InitAchievementProgress(QuickVictory, Now());
    CountIf(type->Kilotons > LargeKilotons, LargeBlasts);
}

void CountDeadForAchievements(int attacker, const ExplosionType* type, int dead) {
    if (dead <= 0 || attacker < 0) return;
    AddToAchievementTrigger(CasualtiesAfterSurrender, attacker, dead);
    AddToAchievementTrigger(Retaliation, attacker, dead);
    if (attacker != LocalPlayer) return;
    AddToAchievementTrigger(PlannedCasualties, AnyKey, dead);
    for (Achievement kind : {FirstKindOfCasualties, SecondKindOfCasualties})
        CountIf(type && HasAchievementProperty(*type, kind, attacker), kind, dead);
}

void AchievementStrike::CountCasualties(const Unit& cityUnit, int killed) const {
    constexpr int64_t Metropolis = 20'000'000, WipeOutTicks = 300, HugeKilotons = 100000;
    CountDeadForAchievements(attacker, type, killed);
    if (attacker != LocalPlayer) return;
    if (int64_t people = cityUnit.City->OriginalPopulation; people >= Metropolis && !IsAchievementSet(CityWipedOut))
        AccumulateAchievementWindow(CityWipedOut, people * 95 / 100, WipeOutTicks, killed, KeyOf(cityUnit));
    if (type && type->Kilotons >= HugeKilotons) MarkAchievementSet(HugeBlast);
    if (type && HasAchievementProperty(*type, MarkedCasualties, attacker)) {
        AddAchievementProgress(MarkedCasualties, killed);
        AddPackedAchievementCounters(killed, 0, 0);
    }
    const Unit* credited = credit ? FindUnitByUID(credit) : nullptr;
    if (credited && Wants(*credited, CityStrikes)) AccumulateAchievementTrigger(CityStrikes, AnyKey, 20, 1);
    if (credited && Wants(*credited, CreditedCasualties))
        AccumulateAchievementTrigger(CreditedCasualties, AnyKey, 10'000'000, killed);
}

void AchievementStrike::CountKill(const Unit& victim) const {
    if (attacker != LocalPlayer || victim.Owner == attacker) return;
    if (const Unit* credited = credit ? FindUnitByUID(credit) : nullptr) CountKillOfUnit(*credited, victim);
    for (Achievement marked : {FirstMarkedKills, SecondMarkedKills, ThirdMarkedKills})
        CountIf(Has(victim, marked), marked);
    CountIf(IsShip(victim), ShipKills);
    CountIf(Is(victim, SatelliteClass), SatelliteKills);
    CountIf(!victim.LaunchedNuke && HasUsableWeapon(victim, true), ArmedKills);
    CountIf(Is(victim, GroundClass), KilledOnTheGround, std::ssize(victim.Hosted));
}
