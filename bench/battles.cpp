// Lets units fight each other for equal sums, as two people would lead them, and prints what each side has lost.

#include <cstdio>
#include <filesystem>
#include <span>

#include "build_folders.h"
#include "core/files/folders.h"
#include "free_match.h"
#include "players/relation_changes.h"
#include "rules/missiles/missile_list.h"
#include "rules/units/hosting.h"
#include "state/relations.h"
#include "units/movement/motion.h"
#include "units/orders/new_orders.h"
#include "units/unit_queries.h"

namespace {

// One party of a battle. The manner is named in the table only where it isn't Attacks.
struct Side {
    const char* type;
    float sum;  // what its units may cost
    enum Manner { Attacks, Waits, HasBuiltMissiles } manner = Attacks;
};
struct Battle {
    Side a, b;
};
constexpr Battle Battles[] = {
    {{"Tank", 3200}, {"Artillery", 3200}},
    {{"Tank", 3200}, {"RocketArtillery", 3200}},
    {{"Infantry", 3200}, {"Artillery", 3200}},
    {{"Infantry", 3200}, {"RocketArtillery", 3200}},
    {{"Infantry", 3200}, {"Tank", 3200}},
    {{"Tank", 3840, Side::Waits}, {"Artillery", 1200}},
    {{"Tank", 3840, Side::Waits}, {"Artillery", 300}},
    {{"Cruiser", 8400}, {"Destroyer", 8400}},
    {{"Cruiser", 8400}, {"Frigate", 8400}},
    {{"Cruiser", 8400, Side::HasBuiltMissiles}, {"Destroyer", 8400}},
    {{"Cruiser", 8400, Side::HasBuiltMissiles}, {"Frigate", 8400}},
    {{"Destroyer", 8400}, {"Frigate", 8400}},
    {{"Cruiser", 8400}, {"AttackSubmarine", 8400}},
    {{"Destroyer", 8400}, {"AttackSubmarine", 8400}},
    {{"Frigate", 8400}, {"AttackSubmarine", 8400}},
};

// Times are in ticks, 60 to a second: a battle lasts at most 36000 of them, and orders are renewed
// on ticks divisible by 10.
constexpr int64_t Second = 60, LongestBattle = 600 * Second, CommandPeriod = 10;
// Each distance is fought twice, with the players exchanged, which makes eight fights for a row of
// the table.
constexpr float FirstDistancesKm[] = {100, 140, 180, 220};
constexpr float FurtherAtSeaKm = 400;  // there weapons reach far, and groups meet where neither can fire yet
// The steppe between the Caspian and the Aral Sea, and the North Atlantic: no city sees that far.
constexpr Vec2 OnLand{0.5f + 57.0f / 360, 0.5f - 47.5f / 180}, AtSea{0.5f - 35.0f / 360, 0.5f - 45.0f / 180};

// One side in a fight: it places its units, leads them through Command and measures what is left
// of them. The constructor runs frames of the game itself, so the match and the war must be set up
// before an army is made.
class Army {
  public:
    Army(const Side& side, int owner, const GlobePoint& place) : m_side(side), m_owner(owner) {
        UnitType& type = *FindUnitTypeByName(side.type, true);
        const bool hasMissiles = side.manner == Side::HasBuiltMissiles;
        // At a cost of 300, a sum of 3200 gives 10.67 and so 11 units. A sum below half the cost
        // would round to none, hence the least of one, on which the leader below relies.
        const int count =
            std::max(1, int(std::lround(side.sum / GetTotalProductionCost(type, hasMissiles ? owner : -1))));
        // Both worlds get the same stock, enough for the load of each unit, and get it before the
        // units are requested.
        for (const MissileLoadEntry& built : hasMissiles ? ListPaidMissiles(type, owner) : MissileList())
            for (WorldState* world : {referenceWorld, headWorld})
                AddMissilesToList(world->players[owner].AvailableMissiles, built.type, count * built.Count);
        // Unit 0 stands at the place itself, the others around it. With five units the courses are
        // 90, 180, 270 and 360 degrees; the max keeps a lone unit from dividing by zero.
        const Vec3 north = PerpendicularAxis(place.vector, {0, 0, 1});
        for (int i = 0; i < count; i++) {  // a leader with a ring around it, as groups stand
            const Vec3 course = RotateVec3Copy(north, place.vector, 2 * Pi * float(i) / float(std::max(1, count - 1)));
            const GlobePoint beside(RotateVec3Copy(place.vector, course, type.FollowRadius * Pi / 3 / 1500));
            m_units.push_back(&RequestUnit(NewUnit(&type, owner, nullptr), i == 0 ? place : beside));
        }
        // Units are only requested above. Power can be measured and orders given once they have
        // all reached the reference world.
        while (!std::ranges::all_of(m_units, [](const Unit* unit) { return IsInReferenceWorld(*unit); }))
            RunHeadlessFrame();
        m_power = GetPower();
        // The leader is left out, since it is the one to be followed.
        for (Unit* unit : std::span(m_units).subspan(1))
            GiveOrder(*unit, InitUnitOrder(otFollow, m_units.front()->Position, m_units.front()), true);
    }

    // Units that are no longer operational count as nothing. If four units began with 1 each, and
    // one is lost and another at half, the loss is 1 - 2.5 / 4 = 0.375.
    float GetLosses() const { return 1 - GetPower() / m_power; }
    bool IsGone() const {
        return std::ranges::none_of(m_units, [](const Unit* unit) { return IsOperational(*unit); });
    }

    // Who leads the others goes for the nearest enemy, and shoots as soon as it is seen.
    void Command(const Army& enemy) const {
        // A waiting side keeps just the follow orders from its constructor.
        if (m_side.manner == Side::Waits) return;
        for (Unit* unit : m_units) {
            // Followers are left to their leader, and attackers to their target. A unit that has
            // neither order is led on its own from here.
            if (!IsOperational(*unit) || HasOrderOfKind(*unit, otFollow) || HasOrderOfKind(*unit, otAttack)) continue;
            Unit* target = nullptr;
            for (Unit* other : enemy.m_units)
                if (IsOperational(*other) &&
                    (!target || DistanceKmToUnit(*unit, other) < DistanceKmToUnit(*unit, target)))
                    target = other;
            // The search doesn't depend on the unit except for distance, so if one finds no
            // target, the others won't either.
            if (!target) return;
            const GlobePoint& place = target->Position;
            // An unseen enemy is approached by a move to where it stands now. The next move waits
            // until that spot is within 1 km, so the order isn't replaced at each command.
            if (target->Visibility[m_owner].vis)
                GiveOrder(*unit, InitUnitOrder(otAttack, place, target), true);
            else if (DistanceKmToLocation(*unit, DestinationOf(*unit)) < 1)
                GiveOrder(*unit, InitMoveOrder(place), true);
        }
    }

  private:
    static GlobePoint DestinationOf(const Unit& unit) {
        GlobePoint point;
        GetDestination(unit, point);
        return point;
    }
    float GetPower() const {
        float power = 0;
        for (const Unit* unit : m_units)
            if (IsOperational(*unit)) power += unit->power;
        return power;
    }

    // A reference: the side must outlive the army, as the entries of the constant table do.
    const Side& m_side;
    int m_owner;
    // Not owned. They are still asked after losses, so the units must stay readable as long as the
    // army is used.
    std::vector<Unit*> m_units;
    float m_power = 0;
};

// Losses are shares from 0 to 1; the seconds run to the last change in them, not to the end of the
// fight.
struct Outcome {
    float lostByA, lostByB;
    int seconds;
};

Outcome Fight(const Battle& battle, float apartKm, bool exchanged) {
    FreeMatch match({.map = "Maps/earth_8.txt",
                     .seed = unsigned(apartKm) + exchanged,  // else both sides' fights are alike
                     .speedLevel = 1,
                     .setUp = [](GameParameters& setup) { setup.TechLevel = 4; }});
    CurrentMap->AIDisabled = true;
    // The flag serves as a player number: unexchanged, A is player 0 and B is 1; exchanged, A is 1
    // and B is 0. A stands in the west either way.
    const int first = exchanged, second = !exchanged;
    for (int player : {first, second}) PlayerTable[player].AI = false;
    // SetRelation names no world, so the war is declared once within the scope of each.
    for (WorldState* world : {referenceWorld, headWorld}) {
        const WorldScope scope(world);
        world->peaceTimer = 0;
        SetRelation(first, second, RelationWar, 0, false);
    }
    // The type of A alone decides the field, so both sides of a battle must belong to the same
    // element.
    const bool atSea = FindUnitTypeByName(battle.a.type, true)->UnitClass != GroundClass;
    const Vec2& field = atSea ? AtSea : OnLand;
    // From km to a share of the map's width, which is 40960 km at the equator and shrinks with the
    // cosine of the latitude. On land 100 km become 100 / 40960 / 0.676 = 0.0036; at sea 500 km
    // become 0.0173.
    const float apart = (atSea ? apartKm + FurtherAtSeaKm : apartKm) / 40960 / std::cos((field.y - 0.5f) * Pi);
    const Army a(battle.a, first, {field.x - apart / 2, field.y}), b(battle.b, second, {field.x + apart / 2, field.y});
    // Taken after both armies are in place, so the frames spent on placing them don't count.
    const int64_t begin = FreeMatch::Tick();
    int64_t lastLoss = begin;
    float losses = 0;
    // Until one side is gone, or nothing has happened for a long time.
    while (!a.IsGone() && !b.IsGone() && FreeMatch::Tick() - begin < LongestBattle) {
        if (FreeMatch::Tick() % CommandPeriod == 0) a.Command(b), b.Command(a);
        RunHeadlessFrame();
        const float now = a.GetLosses() + b.GetLosses();
        // The exchange gives back the former sum while storing the new one; any difference starts
        // the quiet time anew.
        if (std::exchange(losses, now) != now) lastLoss = FreeMatch::Tick();
        if (FreeMatch::Tick() - lastLoss > 120 * Second) break;
    }
    return {a.GetLosses(), b.GetLosses(), int((lastLoss - begin) / Second)};
}

void PrintTable() {
    // Indexed by Side::Manner, so the order must match the enum. Equal widths keep the columns
    // straight.
    constexpr const char* Manners[] = {"         ", " waits   ", " missiles"};
    std::puts("A : B, and what they have lost of their worth on average, in percent; how often each was wiped out");
    for (const Battle& battle : Battles) {
        float lostByA = 0, lostByB = 0, seconds = 0;
        int count = 0, endsOfA = 0, endsOfB = 0;
        for (float apartKm : FirstDistancesKm)
            for (bool exchanged : {false, true}) {
                const Outcome outcome = Fight(battle, apartKm, exchanged);
                lostByA += outcome.lostByA, lostByB += outcome.lostByB, seconds += float(outcome.seconds);
                // The comparison is exact on purpose: with no operational unit the power is 0, and
                // 1 - 0 / m_power is exactly 1.
                endsOfA += outcome.lostByA == 1, endsOfB += outcome.lostByB == 1;
                count++;
            }
        // With eight fights this is 12.5, so losses that add up to 2.0 are printed as 25.
        const float percent = 100 / float(count);
        std::printf("%-8s %4.0f%s : %-15s %4.0f   %3.0f : %3.0f   %d : %d of %d   %3.0f s\n", battle.a.type,
                    battle.a.sum, Manners[battle.a.manner], battle.b.type, battle.b.sum, percent * lostByA,
                    percent * lostByB, endsOfA, endsOfB, count, seconds / float(count));
    }
}

}  // namespace

int main(int count, char** arguments) {
    // Buffered by line, so that finished rows appear at once even when the output goes to a file.
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    std::string userFolder = std::filesystem::temp_directory_path() / "battlesXXXXXX";
    // mkdtemp writes the folder's final name over the six X, so the string must be settled before
    // it is handed on.
    if (!mkdtemp(userFolder.data())) return 1;
    SetUserFolder(userFolder);
    SetDataFolder(count > 1 ? arguments[1] : BuiltDataFolder);  // other rules than the build's
    int result = 0;
    try {
        PrintTable();
    } catch (const DataError& error) {
        std::fputs(error.what(), stderr);
        result = 1;
    }
    std::filesystem::remove_all(userFolder);
    return result;
}
