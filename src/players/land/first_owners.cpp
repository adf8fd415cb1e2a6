/*
 * Settles who holds each city and sets up what follows from it: the owner and id of its units, the
 * unit buckets, reference populations and occupation scores. AssignCityOwners reads the owners
 * from the ownership raster and may drop cities or level their populations, whereas
 * RestoreCityOwners keeps the list and finds the likeliest owner for each city. Both finish with
 * RegisterCities, which has to come after the last removal because ids follow the list. Scores are
 * counted from the current and original owners, so these must be settled first.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "players/economy/economy.h"
#include "players/land/owner_changes.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "state/scores.h"
#include "state/units/dummy_units.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "state/world_events.h"
#include "units/sieges/siege.h"
#include "units/stand_ins.h"
#include "units/unit_queries.h"

namespace {

// A city that no player took from another began with the region's first owner.
void FillOriginalOwner(City& city) {
    // An original owner that is known already is kept. Without a region the current owner is
    // taken, so Owner has to be set before this call.
    if (city.OriginalOwner != -1) return;
    const Region* region = GetRegionByIndex(city.RegionIndex);
    city.OriginalOwner = region ? region->OriginalOwner : city.Owner;
}

int OwnerAt(const MapStruct& map, const City& city) {
    int32_t cell = 0;
    map.SampleOwnershipRaster(city.Position.mapX, city.Position.mapY, cell);
    return DecodeCellOwner(cell);
}

// Always a player: a city stays with its last owner when its region is destroyed.
int FindSavedOwner(const MapStruct& map, const City& city) {
    const Region* region = GetRegionByIndex(city.RegionIndex);
    // Land that regions of two owners share is nobody's in the raster, but its cities belong to their region.
    const int onTheMap = region && !region->IsOwned() ? NoOwner : OwnerAt(map, city);
    // The first candidate that is a real player wins. With four players, a raster that names
    // nobody, a region owner of -1 and a city owner of 2, the city goes to 2. Player 0 is the last
    // resort.
    for (int owner :
         {onTheMap, region ? region->Owner : -1, city.Owner, city.OriginalOwner, region ? region->OriginalOwner : -1})
        if (owner >= 0 && owner < PlayerCount) return owner;
    return 0;
}

// Of a player's cities the second of the two nearest to one another goes, until few enough are left.
void ThinOutCities(CityList& cities, int player, int most) {
    // These pointers stay good from round to round, since the list holds its cities by smart
    // pointer and erasing one doesn't move the others.
    std::vector<City*> own;
    for (auto& city : cities)
        if (city->Owner == player) own.push_back(city.get());
    // One city is left even if `most` is zero or less. Each round removes one and measures all
    // pairs afresh, so five cities with a limit of three take two rounds.
    while (static_cast<int>(own.size()) > std::max(1, most)) {
        float nearest = std::numeric_limits<float>::max();
        size_t gone = 0;
        for (size_t a = 0; a < own.size(); a++)
            for (size_t b = a + 1; b < own.size(); b++) {
                float distance = own[a]->GetAngleTo(own[b]->Position);
                if (distance >= nearest) continue;
                nearest = distance;
                gone = b;
            }
        // Erasing from the list destroys the city, so its pointer must leave `own` before the next
        // round measures distances.
        std::erase_if(cities, [&](const auto& city) { return city.get() == own[gone]; });
        own.erase(own.begin() + static_cast<std::ptrdiff_t>(gone));
    }
}

// Every player who has people begins with as many, in cities of the same proportions.
void EqualisePopulations(CityList& cities) {
    // Owners serve as indexes here, so cities without a player must have been removed before.
    ByPlayer<int64_t> people{};
    for (const auto& city : cities) people[city->Owner] += city->OriginalPopulation;
    double total = 0;
    for (int64_t sum : people) total += static_cast<double>(sum);
    // Players without people are left out of the average. If nobody has any, this is zero, but
    // then no city reaches the division below.
    const auto nations = static_cast<double>(people.size() - std::ranges::count(people, 0));
    for (auto& city : cities)
        if (people[city->Owner] > 0) {
            // With 300 people against 100 the average is 200, so the factors are 2/3 and 2: a city
            // of 90 becomes 60, and one of 30 becomes 60 as well. Each city is rounded by itself,
            // so the sums may differ slightly.
            double share = total / nations / static_cast<double>(people[city->Owner]);
            city->OriginalPopulation = static_cast<int32_t>(std::lround(city->OriginalPopulation * share));
            city->Population.fill(city->OriginalPopulation);
        }
}

// Ids follow the order of the list, so that a save which holds the same cities gives them the same ids again.
void RegisterCities(MapStruct& map) {
    ResetCityIdCounter();
    // All buckets are emptied and only the cities' reference units are put back, so whatever else
    // they held is gone afterwards.
    for (auto& bucket : map.UnitBuckets) bucket.clear();
    for (auto& city : map.Cities) {
        city->UID = MakeCityUID();
        for (Unit* unit : city->CityUnit)
            if (unit) unit->UID = city->UID;
        if (city->CityUnit.reference)
            map.AddToUnitBucket(city->CityUnit.reference, city->Position.mapX, city->Position.mapY);
    }
    // The loop below adds to the players' sums without clearing them, so a second run would count
    // the same people again unless they are reset in between.
    if (map.SetTotalInitialPopulation) return;
    for (const auto& city : map.Cities)
        if (city->OriginalOwner >= 0 && city->OriginalOwner < MaxPlayers)
            PlayerTable[city->OriginalOwner].ReferencePopulation += city->OriginalPopulation;
}

}  // namespace

void MapStruct::AssignCityOwners(bool giveUnowned, PlayerSet allowedPlayers, bool equalise, int maxPerPlayer) {
    for (auto& city : Cities) {
        city->Owner = OwnerAt(*this, *city);
        FillOriginalOwner(*city);
        // Player 0 becomes the original owner too, so such a city doesn't count as taken from
        // someone.
        if (city->Owner >= PlayerCount && giveUnowned) city->Owner = city->OriginalOwner = 0;
        if (city->Owner >= PlayerCount) continue;
        SetCityOwner(*city, city->Owner);
        // A single city whose population has moved away from its original number turns the
        // levelling off for all.
        equalise &= city->Population.reference == city->OriginalPopulation;
    }
    std::erase_if(Cities,
                  [&](const auto& city) { return city->Owner >= PlayerCount || !allowedPlayers.Has(city->Owner); });
    // Thinning comes before levelling, so that the shares are worked out from the cities that
    // really remain.
    for (int player = 0; player < PlayerCount; player++) ThinOutCities(Cities, player, maxPerPlayer);
    if (equalise && PlayerCount > 0) EqualisePopulations(Cities);
    FreeDummyUnits();
    RegisterCities(*this);
}

void MapStruct::KeepCitiesOfGame(const std::vector<CityInGame>& game) {
    std::erase_if(Cities, [&](const auto& city) {
        // Cities are matched by exactly equal coordinates. The test also writes: a match takes its
        // people from the game, as both original and current number, and a city without a match is
        // dropped.
        auto known = std::ranges::find_if(game, [&](const CityInGame& other) {
            return other.mapX == city->Position.mapX && other.mapY == city->Position.mapY;
        });
        if (known == game.end()) return true;
        city->OriginalPopulation = known->people;
        city->Population.fill(known->people);
        return false;
    });
    FreeDummyUnits();
    RestoreCityOwners();
}

void MapStruct::RestoreCityOwners() {
    for (auto& city : Cities) {
        // The search looks at the city's old owners, so it runs before either is overwritten; the
        // new owner is then there for FillOriginalOwner to fall back on.
        SetCityOwner(*city, FindSavedOwner(*this, *city));
        FillOriginalOwner(*city);
    }
    RegisterCities(*this);
}

void CountOccupationScores(const MapStruct& map) {
    ByPlayer<int64_t> people{};
    // Counting starts from zero each time, so repeated calls don't pile up points.
    for (int player = 0; player < PlayerCount; player++) PlayerTable[player].ScoreExtra = 0;
    auto isPlayer = [](int player) { return player >= 0 && player < PlayerCount; };
    // The full sums are needed before the first share can be worked out, hence two passes over the
    // cities.
    for (const auto& city : map.Cities)
        if (isPlayer(city->OriginalOwner)) people[city->OriginalOwner] += city->OriginalPopulation;

    for (const auto& city : map.Cities) {
        if (city->IsInUnownedRegion()) continue;
        int origin = city->OriginalOwner, holder = city->Owner;
        // A city still with its first owner counts only if someone is taking it; that player is
        // then treated as the holder.
        if (holder == origin)
            holder = city->CityUnit.reference ? FirstPlayerOfMask(GetTakerMask(*city->CityUnit.reference, false)) : -1;
        if (!isPlayer(holder) || !isPlayer(origin) || people[origin] <= 0) continue;
        // Current people are measured against all that the first owner began with: a city of 50
        // out of 200 gives 0.25, and less once it has lost people.
        float share = static_cast<float>(city->Population.reference) / static_cast<float>(people[origin]);
        if (PlayerTable[holder].Active) AddScoreExtra(holder, GetOccupationScore(share));
        if (PlayerTable[origin].Active) AddScoreExtra(origin, -GetTerritoryLossScore(share));
    }
}

void MapStruct::UpdateOccupationScores() {
    const bool isPlaying = LocalPlayer >= 0 && LocalPlayer < PlayerCount;
    // Kept because the count wipes the old score, while listeners are told the difference: from 12
    // to 15 they get 3.
    const float before = isPlaying ? PlayerTable[LocalPlayer].ScoreExtra : 0;
    CountOccupationScores(*this);
    if (isPlaying) Happened.scoreChanged(LocalPlayer, PlayerTable[LocalPlayer].ScoreExtra - before);
}

void MapStruct::MarkCityCellsInLayers() {
    for (PublishedRaster& layer : MovementRasters)
        layer.Edit([&](EncodedMapRaster& raster) {
            for (const auto& city : Cities) {
                int32_t cell = raster.SampleAt(city->Position.mapX, city->Position.mapY);
                // Judged for each layer separately, so a city may be changed in one and left alone
                // in another where its cell isn't water.
                if (DecodeCellTerrainClass(cell) != TerrainWater) continue;
                cell = EncodeCellConnectionArea(EncodeCellTerrainClass(cell, TerrainNone), 0xFFFF);
                raster.SetCell(city->Position.mapX, city->Position.mapY, cell);
            }
        });
}
