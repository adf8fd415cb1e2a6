// A campaign that needs ships and bases: troops go aboard, are sunk or set down, and what was lost is ordered anew.

#include "core/text/language.h"
#include "match_course.h"
#include "net/messages/unit_settings.h"
#include "net/messages/unit_states.h"
#include "own_process.h"
#include "second_lives.h"
#include "state/units/route.h"
#include "state/units/unit_lookup.h"
#include "units/combat/beams.h"
#include "units/hosting/supply.h"
#include "units/hosting/unit_stock.h"
#include "units/orders/cursor.h"
#include "units/orders/new_orders.h"
#include "warplan/planning_game.h"

namespace {

// Places units around Madrid and Algiers, then plays five scenes, each of them a burst of orders
// followed by a stretch of frames that the course looks at. After the second scene the match is
// saved and loaded, after the third somebody joins, and the later scenes go on in the world that
// came out of it. Units are therefore kept by number and looked up again in each scene.
class Campaign : public PlanningGame {
  public:
    void TestBody() override {
        MatchCourse course("campaign");
        // Whoever owns Algiers on this map becomes the enemy, and the radar station and the
        // submarines below are his.
        const int overseas = CityNamed("Algiers").Owner;
        SetRelationInBothWorlds(overseas, RelationWar);
        const Id sunk = Place("LandingShip", 520, 100), landing = Place("LandingShip", 620, -60);
        const Id army = PlaceArmy("Tank", 6, 180, 80), troops = PlaceArmy("Infantry", 3, 260, -40);
        const Id airfield = Place("Airfield", 40, -80), paratroops = Place("Infantry", 60, -80);
        const Id carrier = Place("Carrier", -1200, 0), base = Place("AirBase", -40, 60);
        const Id guard = Place("Destroyer", -1100, 0), cruiser = Place("Cruiser", -1000, 0);
        EmptyStockpile();
        const Id silo = Place("MissileSilo", 60, 0);
        Add("RadarStation", overseas, Near("Algiers", 60, 60));
        for (float east : {520.0f, 560.0f}) Add("AttackSubmarine", overseas, Near("Madrid", east, 330));

        const std::function<void()> scenes[] = {
            [&] {
                Send(army, sunk);  // not all have room
                Send(troops, landing);
                Send(paratroops, airfield);
                LoseGuests(carrier, 9);
                LoseGuests(base, 5);
            },
            [&] {
                // The first scene destroyed up to nine guests of the carrier and five of the base,
                // so there are gaps to fill here. A host can be lost by now, hence the test for
                // null.
                for (Id host : {carrier, base})
                    if (Unit* unit = FindUnitByUID(host)) FillHostedUnits(*unit, {.order = true});
                for (Id host : {silo, cruiser, base})
                    if (Unit* unit = FindUnitByUID(host)) RequestResupply(*unit, true);
                Patrol(guard, {Near("Madrid", -1150, 80), Near("Madrid", -1050, 80)});
            },
            [&] {
                SendGuests(sunk, Near("Algiers", 30, 30));
                SendGuests(landing, Near("Algiers", 60, 60));
                SendGuests(airfield, Near("Algiers", -60, 60));
            },
            [&] {
                SendGuests(carrier, Near("Madrid", -1500, 0));
                // The next scene destroys the carrier, so the cruiser is sent to a host that goes
                // away.
                Send(cruiser, carrier);
            },
            [&] {
                if (Unit* unit = FindUnitByUID(carrier)) RequestDestroy(*unit);
            },
        };
        // Two thirds of a minute in ticks, so the five scenes take at least three and a third
        // minutes of the match.
        const int64_t period = MatchCourse::Minute * 2 / 3;
        for (const auto& scene : scenes) {
            scene();
            // Set for every scene, and so again after the load and after the join.
            TheSpeedDial->speeds.fill(4);
            // The end is fixed after scene() has returned, so frames that a scene runs by itself,
            // as Patrol does, come on top of the period.
            for (const int64_t end = referenceWorld->tick + period; referenceWorld->tick < end;) {
                Frame();
                course.Look();
            }
            // A scene is known by its address in the array. The rare things are added right before
            // the save, so that they have to survive it.
            if (&scene == &scenes[1]) {
                AddRareThings(base, guard);
                SaveAndLoad(course, [this](const char* text) { match.LoadSave(text); });
                TakeCommand();
            }
            if (&scene == &scenes[2]) LetSomebodyJoin(course);
        }
        course.Compare();
    }

  private:
    using Id = uint32_t;  // of a unit, which may be lost

    static Id Place(const char* type, float east, float south) {
        return Add(type, LocalPlayer, Near("Madrid", east, south)).UID;
    }
    // Behind a leader, which is given.
    static Id PlaceArmy(const char* type, int count, float east, float south) {
        Unit& leader = Add(type, LocalPlayer, Near("Madrid", east, south));
        // The leader counts as one: for a count of 6 this runs with 5 down to 1 and puts the
        // followers 50, 40, 30, 20 and 10 west of him. Each follows the leader, not the one before
        // it.
        while (--count > 0) {
            Unit& unit = Add(type, LocalPlayer, Near("Madrid", east - 10 * float(count), south));
            GiveOrder(unit, InitUnitOrder(otFollow, unit.Position, &leader), true);
        }
        return leader.UID;
    }

    // What games seldom have at the moment when they are saved.
    static void AddRareThings(Id shooter, Id target) {
        // Opened first, so that the beam, the region and the filter go into referenceWorld, which
        // is the world that SaveAndLoad compares. The shooter must still exist, as its lookup is
        // dereferenced.
        const WorldScope scope(referenceWorld);
        AddBeam(*FindMissileTypeByName("OrbitalLaser", true), *FindUnitByUID(shooter), FindUnitByUID(target), {});
        Region& region = *CurrentMap->Regions.front();
        region.Highlighted = true;
        region.HighlightColor = {1, 0.5f, 0, 1};
        CurrentMap->UnitFilter = std::make_unique<UnitFilter>();
        UnitFilter& filter = *CurrentMap->UnitFilter;
        // One player is missing from the factions and one type from the allowed ones, so neither
        // set is simply full. UpdateActive comes after both are complete.
        filter.FactionBitscale = PlayerSet::Everybody - PlayerSet(LocalPlayer);
        filter.Allowed.set();
        filter.Allowed.reset(size_t(Type("Helicopter")->PoolIndex));
        filter.UpdateActive();
    }

    // As a click on the map does it.
    static void Click(Unit& unit, int command, const GlobePoint& place, Unit* under = nullptr) {
        Route route;
        // The command, the place and the unit under it decide the orders together. Where they give
        // none, the click does nothing.
        const OrderList orders = BuildOrderAtCursor(unit, place, command, under, route, {});
        if (!orders.empty()) GiveOrderToUnitOrHost(unit, orders, true);
    }
    static void Send(Id id, Id to) {
        Unit *unit = FindUnitByUID(id), *other = FindUnitByUID(to);
        // What survives until a later scene isn't known here, so an order from or to a lost or
        // broken unit is left out without a word.
        if (unit && other && IsOperational(*unit) && IsOperational(*other))
            Click(*unit, CommandMove, other->Position, other);
    }
    // Of each type that it carries.
    static void SendGuests(Id id, const GlobePoint& place) {
        Unit* host = FindUnitByUID(id);
        if (!host || !IsOperational(*host)) return;
        // Counted once, before the launches begin. The index in this list picks the command: three
        // types give CommandLaunchFirst, + 1 and + 2.
        const size_t types = ListCommandedHostedTypes(*host).size();
        for (size_t type = 0; type < types; type++) Click(*host, CommandLaunchFirst + int(type), place);
    }
    static void LoseGuests(Id host, size_t count) {
        // A copy, so that the loop doesn't depend on what the destruction does to the host's own
        // list. If there are fewer guests than count, all of them go.
        const HostedList guests = FindUnitByUID(host)->Hosted;
        for (size_t i = 0; i < std::min(count, guests.size()); i++) RequestDestroy(*guests[i].unit);
    }
    static void Patrol(Id id, std::initializer_list<GlobePoint> places) {
        OrderList orders;
        for (const GlobePoint& place : places) orders.push_back(InitMoveOrder(place));
        Unit& unit = *FindUnitByUID(id);
        GiveOrder(unit, orders, true);
        // The move orders get 30 frames to take effect before the patrol is asked for.
        Frames(30);
        RequestPatrolPoints(unit, std::begin(places));
    }
};

}  // namespace

TEST(KnownCampaign, TakesItsCourse) {
    RunApart([] {
        LoadLanguageTables();
        // Called directly and not by GoogleTest, so that the tables are loaded first and all of it
        // happens inside RunApart.
        Campaign().TestBody();
    });
}
