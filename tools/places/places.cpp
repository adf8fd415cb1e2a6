// Makes the computer players' places for the maps that come with the game, as the game does for a map that says
// "generate from".
//   places SOURCE_ROOT DATA_FOLDER

#include <cstdio>
#include <exception>
#include <stdexcept>
#include <string>

#include <allegro5/allegro.h>
#include <allegro5/allegro_font.h>
#include <allegro5/allegro_ttf.h>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/folders.h"
#include "core/random.h"
#include "core/text/parser.h"
#include "core/threads/world_slot.h"
#include "rules/technologies/registry.h"
#include "rules/units/unit_type.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"

static void MakePlaces(const std::string& map) {
    const std::string file = map + ".txt", directive = "AICache \"" + map + "/places\"";
    std::vector<uint8_t> bytes;
    ReadWholeFile(file.c_str(), bytes);
    std::string text(bytes.begin(), bytes.end());
    size_t found = text.find(directive);
    if (found == text.npos) throw std::runtime_error(file + " lacks " + directive);
    text.insert(found + directive.size(), " generate from \"" + map + "/place_rules.txt\"");

    SeedSimulationRandom(1);
    SimulationRandomScope sameEveryTime;
    WorldState world;
    WorldScope inWorld(&world);
    GameParameters setup;
    Parser reader = Parser::FromText(text, file);
    MapStruct(reader, &setup, false);  // not as a new game, which would take the neutral cities away
}

int main(int count, char** arguments) try {
    if (count < 3) throw std::runtime_error("places SOURCE_ROOT DATA_FOLDER");
    if (!al_init() || !al_init_font_addon() || !al_init_ttf_addon()) throw std::runtime_error("Allegro doesn't start");
    SetDataFolder(arguments[2]);
    SetUserFolder(arguments[2]);  // where files are written
    GuardedLoad guard;
    LoadTechnologies();
    LoadUnitTypes();
    for (const char* map : {"Maps/earth_8", "Maps/middle_sea"}) MakePlaces(map);
    DeleteUserFile("Fatal.txt");
    return 0;
} catch (const std::exception& error) {
    std::fprintf(stderr, "places: %s\n", error.what());
    return 1;
}
