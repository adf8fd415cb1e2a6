/*
 * Turns a map's text table of cities into City objects and back. ReadCities clears the old cities,
 * lets CityListReader read the rows from the map's own parser or from a separate file, then
 * applies moves and new names, settles owners and last works out what depends on position. The
 * reader tests its optional keywords in a fixed order and WriteCityList prints them in that same
 * order, so a new keyword has to take the same place in both.
 */
#include "world/city_list.h"

#include <algorithm>
#include <charconv>
#include <cstring>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/files/layers.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "seams/loading.h"
#include "state/map/map_struct.h"
#include "state/units/unit.h"
#include "state/units/unit_ids.h"
#include "world/nearest_ground.h"

// The table of cities in a map file: a row of fields parted by semicolons for each, and lines with its state in saves.

namespace {

// "48 51 24 N": the share of half a turn, below 0 in the north and in the west.
bool ParseDegrees(const std::string& text, char positive, char negative, float& share) {
    float degrees = 0, minutes = 0, seconds = 0;
    char hemisphere = 0;
    const char* at = text.c_str();
    // A part runs up to the next blank, so the letter needs a blank before it: in "24N" it would
    // belong to the seconds.
    for (float* part : {&degrees, &minutes, &seconds}) {
        while (*at == ' ' || *at == '\t') at++;
        const char* end = at + std::strcspn(at, " \t");
        double value;
        if (!ParseNumber(std::string_view(at, end - at), value)) return false;
        *part = static_cast<float>(value);
        at = end;
    }
    while (*at == ' ' || *at == '\t') at++;
    // At the end of the text this is the terminating null, so a missing letter fails the test
    // below like a wrong one.
    hemisphere = *at;
    if (hemisphere != positive && hemisphere != negative) return false;
    // For 48 51 24 N this is (48 + 0.85 + 0.0067) / 180 = 0.2714, negated because ReadRow passes S
    // as the positive letter.
    share = (degrees + minutes / 60 + seconds / 3600) / 180 * (hemisphere == positive ? 1 : -1);
    return true;
}

// Reads one table. It keeps references to the parser and the folders, so both have to outlive it.
class CityListReader {
  public:
    CityListReader(Parser& reader, bool withUnits, const std::vector<std::string>& modelFolders)
        : reader(reader), withUnits(withUnits), modelFolders(modelFolders) {}

    // Takes the header, then rows until END or the end of the text. A row with a bad number ends
    // the table early, and the cities before it are still returned.
    CityList Read() {
        absolute = reader.MatchEitherKeyword("Absolute", "Absolute;;;");
        withInitial = reader.MatchKeyword("WithInitial");
        CityList cities;
        while (!reader.AtEnd() && !reader.MatchEitherKeyword("END", "END;;;")) {
            std::unique_ptr<City> city = ReadRow();
            if (!city) break;
            // The state lines stand between the row and its Images line, so they have to be taken
            // first.
            ReadState(*city);
            LoadPictures(*city);
            KeepConnectionsAlive();
            cities.push_back(std::move(city));
        }
        return cities;
    }

  private:
    // Takes the semicolon as well, so that the next read starts with the next field.
    std::string ReadField() {
        std::string field = reader.ReadUntil(';');
        reader.TakeChar();
        return field;
    }

    // Clamps before the cast, since casting a double that doesn't fit an int is undefined: -5
    // becomes 0 and 3000000000 becomes 2147483647.
    int ParsePopulation(const std::string& field) {
        double people = 0;
        if (!ParseNumber(Trimmed(field), people)) Report(field);
        return static_cast<int>(std::clamp(people, 0.0, 2147483647.0));
    }

    // The view points into the caller's text, so it must not outlive that.
    static std::string_view Trimmed(std::string_view text) {
        while (!text.empty() && std::isspace(static_cast<unsigned char>(text.front()))) text.remove_prefix(1);
        while (!text.empty() && std::isspace(static_cast<unsigned char>(text.back()))) text.remove_suffix(1);
        return text;
    }

    // Marks the table as broken but goes on, so that the other numbers of the row are still tested
    // and reported.
    void Report(const std::string& field) {
        broken = true;
        ReportParseError(reader, "Number expected in a city's row, found %s\n", field.substr(0, 80).c_str());
    }

    std::unique_ptr<City> ReadRow() {
        // Taken before the fields, as reading the rest of the row moves the parser on.
        int line = reader.LineNumber();
        int original = withInitial ? ParsePopulation(ReadField()) : -1;
        std::string name = ReadField();
        int population = ParsePopulation(ReadField());
        // The last field has no semicolon after it, so it is the rest of the line.
        std::string first = ReadField(), second = reader.ReadLine();
        float x = 0, y = 0;
        // Absolute rows give x and then y; the others give latitude and then longitude, so there
        // the first field goes to y.
        if (absolute) {
            double mapX = 0, mapY = 0;
            if (!ParseNumber(Trimmed(first), mapX)) Report(first);
            if (!ParseNumber(Trimmed(second), mapY)) Report(second);
            x = static_cast<float>(mapX);
            y = static_cast<float>(mapY);
        } else {
            // Rows of the map grow to the south.
            if (!ParseDegrees(first, 'S', 'N', y) || !ParseDegrees(second, 'E', 'W', x))
                FatalError("(%s, %d) Wrong coordinates: %s %s\n", reader.FileName().c_str(), line, first.c_str(),
                           second.c_str());
            // Latitude spans half a turn, so its share runs from -0.5 to 0.5 and moves to 0..1: 48
            // 51 24 N gives 0.5 - 0.2714 = 0.2286.
            y += 0.5f;
            // Longitude spans a whole turn, so its share of half a turn is halved first: 90 E
            // gives 0.5 / 2 + 0.5 = 0.75.
            x = x / 2 + 0.5f;
        }
        if (broken) return nullptr;
        auto city = std::make_unique<City>(std::string(Trimmed(name)).c_str(), population, NoOwner, x, y, withUnits);
        if (withInitial) city->OriginalPopulation = original;
        return city;
    }

    // Each keyword is tried once and in this order. A line out of order matches nothing here and
    // would be read as the next city's row.
    void ReadState(City& city) {
        // Skips empty entries, so the values below are still taken from the text when a city has
        // no units.
        auto forUnits = [&](auto&& set) {
            for (Unit* unit : city.CityUnit)
                if (unit) set(*unit);
        };
        if (reader.MatchKeyword("stat")) {
            // The table has one value for the city, which goes into the whole array.
            city.StrikeCount.fill(static_cast<int32_t>(reader.ReadInt()));
            city.StrikeLoad.fill(reader.ReadFloat());
        }
        // Accepted any number of times and dropped; WriteCityList doesn't print it.
        while (reader.MatchKeyword("PotentialBlocker")) {
        }
        if (reader.MatchKeyword("OccupiedSince")) {
            int64_t tick = reader.ReadInt();
            forUnits([&](Unit& unit) {
                unit.BesiegedSince = tick;
                unit.BesiegedBy = {};
            });
        }
        city.ToldAsTaken.fill(reader.MatchKeyword("captured"));
        // WriteCityList leaves the line out when the original owner still holds the city, so -1
        // can mean that too.
        city.OriginalOwner = reader.MatchKeyword("OriginalOwner") ? static_cast<int32_t>(reader.ReadInt()) : -1;
        if (reader.MatchKeyword("LastOwner")) city.Owner = static_cast<int32_t>(reader.ReadInt());
        if (reader.MatchKeyword("InRangeOfCheckedMissile")) {
            int32_t mask = static_cast<int32_t>(reader.ReadInt());
            forUnits([&](Unit& unit) { unit.InRangeBitscale = mask; });
        }
        if (reader.MatchKeyword("InRangeOfCheckedMissileAllies")) {
            int32_t mask = static_cast<int32_t>(reader.ReadInt());
            forUnits([&](Unit& unit) { unit.InRangeBitscaleAllies = mask; });
        }
    }

    // Without an Images line the folder follows from the city's name. Models are loaded only with
    // units, and the first folder that yields one wins.
    void LoadPictures(City& city) {
        if (reader.MatchKeyword("Images"))
            city.LoadImages(reader.ReadString(), true);
        else
            city.LoadImages("Units/Images/City/" + city.Name, false);
        if (!withUnits) return;
        for (const std::string& folder : modelFolders) {
            city.LoadModel(folder + "/" + city.Name + ".bin");
            if (city.HasModel()) break;
        }
    }

    Parser& reader;
    bool withUnits;
    const std::vector<std::string>& modelFolders;
    bool absolute = false;
    bool withInitial = false;
    // Stays set once a number was bad; ReadRow then returns null and Read stops.
    bool broken = false;
};

// Moves the cities named in the file; names that match no city are skipped. The test for an empty
// list also keeps the remainder below from dividing by 0.
void ReadRelocations(CityList& cities, const char* name) {
    Parser reader;
    if (cities.empty() || !reader.OpenFile(name)) return;
    size_t next = 0;
    while (reader.MatchKeyword("reloc")) {
        std::string key = reader.ReadString();
        float x = reader.ReadFloat(), y = reader.ReadFloat();
        for (size_t i = 0; i < cities.size(); i++) {
            // The search starts at the city found last and wraps round, so entries in the order of
            // the list are found quickly. With 3 cities and next at 2 it tries 2, 0, 1.
            size_t position = (next + i) % cities.size();
            if (cities[position]->Name != key) continue;
            cities[position]->MoveTo(x, y);
            next = position;
            break;
        }
    }
}

void WriteRelocations(const CityList& cities, const char* name) {
    FileStruct file;
    // The name comes from the map's text, so it is checked before the file is opened for writing.
    CheckNameFromMap(name);
    file.Open(name, "wt", true);
    for (const auto& city : cities)
        if (city->Relocated)
            file.Printf("reloc \"%s\" %f %f\n", EscapeQuotedText(city->Name).c_str(), city->Position.mapX,
                        city->Position.mapY);
    file.Close();
}

}  // namespace

CityList ReadCityList(Parser& reader, bool withUnits, const std::vector<std::string>& modelFolders) {
    return CityListReader(reader, withUnits, modelFolders).Read();
}

void MapStruct::ReadCities(Parser& reader, PlayerSet allowedPlayers, bool equalise, bool setupRead, bool newGame) {
    // Without the keyword INT_MAX stands for no limit.
    MaxPerPlayer = reader.MatchKeyword("MaxPerPlayer") ? static_cast<int>(reader.ReadInt()) : INT_MAX;
    Cities.clear();
    // What an earlier read left has to go before new cities are made below.
    for (auto& bucket : UnitBuckets) bucket.clear();
    ResetCityIdCounter();

    std::string convertedFile;
    if (reader.MatchKeyword("FromFile")) {
        std::string name = reader.ReadString();
        // Here the first name is the file to be written at the end, and the second is the one to
        // read the cities from.
        if (reader.MatchKeyword("Generate") && reader.MatchKeyword("From")) {
            convertedFile = name;
            name = reader.ReadString();
            // A missing source ends the program, while a missing file without Generate just leaves
            // the map without cities.
            if (!FileExists(name.c_str())) FatalError("File does not exists: %s\n", name.c_str());
        }
        Parser list;
        if (list.OpenFile(name.c_str())) Cities = ReadCityList(list, !setupRead, ModelsPath);
    } else {
        Cities = ReadCityList(reader, !setupRead, ModelsPath);
    }

    if (reader.MatchKeyword("relocate")) {
        std::string name = reader.ReadString();
        // With "generate" the moves are worked out and saved to the file instead of read from it;
        // a setup read does neither.
        if (!reader.MatchKeyword("generate")) {
            ReadRelocations(Cities, name.c_str());
        } else if (!setupRead) {
            MoveCitiesOntoLand(*this);
            WriteRelocations(Cities, name.c_str());
        }
    }
    // Changes just the shown name. Name stays the key for pictures, models, relocations and saves.
    // A name that fits no city is skipped.
    while (reader.MatchKeyword("rename")) {
        std::string key = reader.ReadString(), shown = reader.ReadString();
        auto city = std::ranges::find(Cities, key, [](const auto& c) { return c->Name; });
        if (city == Cities.end()) continue;
        (*city)->DisplayName = CutText(shown, 127);
        (*city)->UpdateLabel();
    }

    // A map with regions gives its cities their owners once it is complete.
    if (Regions.empty() && !setupRead) {
        if (newGame)
            AssignCityOwners(!convertedFile.empty(), allowedPlayers, equalise, MaxPerPlayer);
        else
            RestoreCityOwners();
    }
    // Has to follow the relocations, as both depend on where the city stands.
    for (auto& city : Cities) {
        city->UpdateRegionIndex(*this);
        city->UpdateLandArea(*this);
    }

    // Written last, so that the table holds the positions after the moves, in the absolute form
    // and without renames.
    if (!convertedFile.empty()) {
        FileStruct file;
        CheckNameFromMap(convertedFile);
        file.Open(convertedFile.c_str(), "wt", true);
        WriteCityList(*this, file, false);
        file.Close();
    }
}

// Of a city's arrays the reference entry is written, and ReadState copies it to the others. Lines
// whose value is the default are left out.
void WriteCityList(const MapStruct& map, FileStruct& file, bool forSave) {
    file.Printf("Absolute\n");
    if (forSave) file.Printf("WithInitial\n");
    for (const auto& city : map.Cities) {
        if (forSave) file.Printf("%d;", city->OriginalPopulation);
        file.Printf("%s;%d;%f;%f\n", city->Name.c_str(), city->Population.reference, city->Position.mapX,
                    city->Position.mapY);
        if (city->StrikeCount.reference > 0 || city->StrikeLoad.reference > 0)
            file.Printf("stat %d %f\n", city->StrikeCount.reference, city->StrikeLoad.reference);
        const Unit* unit = city->CityUnit.reference;
        // A tick below 0 means that nobody besieges the city; tick 0 is a real time and is
        // written.
        if (unit && unit->BesiegedSince >= 0)
            file.Printf("  OccupiedSince %lld\n", static_cast<long long>(unit->BesiegedSince));
        if (city->ToldAsTaken.reference) file.Printf("captured\n");
        if (city->OriginalOwner != -1 && city->OriginalOwner != city->Owner) {
            file.Printf("OriginalOwner %d\n", city->OriginalOwner);
            // Only here the regions don't tell whose the city is.
            if (forSave && city->IsInUnownedRegion()) file.Printf("LastOwner %d\n", city->Owner);
        }
        file.Printf("\n");
        if (unit && unit->InRangeBitscale) file.Printf("  InRangeOfCheckedMissile %d\n", unit->InRangeBitscale);
        if (unit && unit->InRangeBitscaleAllies)
            file.Printf("  InRangeOfCheckedMissileAllies %d\n", unit->InRangeBitscaleAllies);
        if (!city->ImageName.empty()) file.Printf("  Images \"%s\"\n", EscapeQuotedText(city->ImageName).c_str());
    }
    file.Printf("END\n\n");
    // The renames follow END because ReadCities looks for them after the table.
    if (!forSave) return;
    for (const auto& city : map.Cities)
        if (city->DisplayName != city->Name)
            file.Printf("rename \"%s\" \"%s\"\n", EscapeQuotedText(city->Name).c_str(),
                        EscapeQuotedText(city->DisplayName).c_str());
}
