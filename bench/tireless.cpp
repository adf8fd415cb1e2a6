// A player who never tires. In a war with the game's own data he chooses by dice whom he selects, which button he
// presses, where he points and how he clicks; notes what the pointer says before the click and what the game answers;
// lets time go on; and complains when the game does something else than it said.

#include <chrono>
#include <cstdio>
#include <filesystem>

#include "build_folders.h"
#include "core/files/folders.h"
#include "graph/display.h"
#include "hud/game_hud.h"
#include "hud/units/group_selection.h"
#include "hud/units/selection.h"
#include "session/head_world.h"
#include "session/view/game_mouse.h"
#include "session/view/order_input.h"
#include "session/view/world_listeners.h"
#include "tireless/forces.h"
#include "tireless/outcomes.h"
#include "unit_commander.h"

namespace {

constexpr char Usage[] =
    "bench_tireless [SEED [MATCHES [CLICKS]]] [--tell] [--others]\n"
    "  SEED      of the first match (1); the same seed always gives the same clicks\n"
    "  MATCHES   how many, each with the next seed (1)\n"
    "  CLICKS    in each match (600)\n"
    "  --tell    prints every click with the orders that it gave\n"
    "  --others  the computer players think too, which takes eight times as long\n"
    "A complaint of \"seed 202, click 582\" is met again with: 202 1 600 --tell\n";

struct Options {
    unsigned seed = 1;
    int matches = 1, clicks = 600;
    bool tell = false, others = false;
};

const char* const ButtonNames[] = {"Move",          "Attack",        "Follow",   "Launch 1", "Launch 2",
                                   "Launch 3",      "Launch 4",      "Launch 5", "Up",       "Down",
                                   "Load missiles", "Load aircraft", "Cancel",   "Recall"};

struct Tally {
    int clicks = 0, accepted = 0, refused = 0;
} TheTally;

class TirelessPlayer {
  public:
    explicit TirelessPlayer(const Options& options) : options(options), dice(options.seed), forces(dice) {}

    void Play() {
        DisplaySize = {1280, 720};
        if (!HudExists()) ResetHud();
        forces.AddUnits();
        Frames(10);
        forces.AddGuests();
        Frames(10);
        forces.EmptySome();
        int& click = TheComplaints.click;
        for (click = 1; click <= options.clicks && !FreeMatch::IsOver(); click++) {
            if (click % 100 == 1) ChangeMood();
            ChooseAndClick();
            Frames(1 + dice.Below(12));
        }
        constexpr int64_t untilAllIsDone = 12 * 3600;
        for (int64_t end = FreeMatch::Tick() + untilAllIsDone; FreeMatch::Tick() < end && !FreeMatch::IsOver();)
            Frames(10);
    }

  private:
    void Frames(int count) {
        for (; count > 0; count--) {
            FreeMatch::Frame();
            outcomes.Watch();
        }
    }
    void ChangeMood() {
        outcomes.NoteMood();  // the change takes some time, and shots that fly already hit meanwhile
        const std::string mood = forces.ChangeMood(TheComplaints.click == 1);
        outcomes.NoteMood();
        outcomes.ForgetWhatIsReplaced();  // nobody goes on against who is a friend now
        if (options.tell) std::puts(mood.c_str());
    }

    // ---- Whom, and with which button ----

    std::string ChooseUnits() {
        ClearUnitSelection();
        const bool busyToo = dice.OneIn(8);
        const std::vector<Unit*> own = ListUnits(
            [&](const Unit& unit) { return IsOwn(unit) && unit.OnMap && (busyToo || !outcomes.IsBusy(unit)); });
        Unit* first = dice.Pick(own);
        if (!first) return "";
        Select(*first, true);
        if (dice.OneIn(4)) {  // a box around it
            const auto km = float(100 + dice.Below(400));
            for (Unit* unit : own)
                if (KmBetween(unit->Position, first->Position) < km) Select(*unit, false);
        } else if (dice.OneIn(8)) {
            for (Unit* unit : own)
                if (unit->Type == first->Type) Select(*unit, false);
        } else if (first->Group && dice.OneIn(2)) {
            SelectMembers(*first->Group);
        }
        return RenewPanel();
    }
    static std::string RenewPanel() {
        UpdateHudSelection();
        const Unit* selected = GetSelectedUnit();
        const std::vector<Unit*> several = GetSelectedUnitList();
        std::string who = selected ? GetDisplayName(*selected) : "nobody";
        if (!several.empty()) who += " and " + std::to_string(several.size() - 1) + " more";
        if (selected) FillCommandPanel(*GetSelectedUnit(), TheHud().toggles);
        return who;
    }

    std::string PressButton() {
        HudPanelToggles& toggles = TheHud().toggles;
        CloseAllHudPanels();
        std::vector<int> buttons;
        for (int button = 0; button < PanelButtonCount; button++)
            if (!toggles.IsLocked(button)) buttons.push_back(button);
        if (buttons.empty() || dice.OneIn(2)) return "";
        toggles.hovered = dice.Pick(buttons);
        const std::string name = ButtonNames[toggles.hovered];
        if (toggles.hovered == ResupplyButton) outcomes.NoteLoading(*GetSelectedUnit());
        HandleUnitPanelToggleClick(toggles, true);
        toggles.hovered = -1;
        return ", \"" + name + "\"";
    }

    // ---- Where ----

    static void PointAt(const GlobePoint& place) {
        MapStruct& map = *CurrentMap;
        map.GlobeView = map.TerrainView = false;
        map.FlatMapWidth = 40960;
        map.FlatMapHeight = 20480;
        map.GlobeRadius = 1000;
        Input.mouse = {DisplaySize.width / 2, DisplaySize.height / 2};
        map.MapShiftX = float(Input.mouse.x) - place.mapX * map.FlatMapWidth;
        map.MapShiftY = float(Input.mouse.y) - place.mapY * map.FlatMapHeight - map.FlatMapOffsetY;
    }
    std::string ChoosePlace(const Unit& selected) {
        const float reach = dice.OneIn(6) ? 20000 : 2500;
        std::vector<Unit*> cities;
        for (const auto& city : CurrentMap->Cities)
            if (KmBetween(city->Position, selected.Position) < reach) cities.push_back(city->CityUnit.reference);
        Unit* unit = dice.Pick(ListUnits([&](const Unit& other) {
            return other.OnMap && (IsOwn(other) || (IsKnown(other) && dice.OneIn(2))) &&
                   KmBetween(other.Position, selected.Position) < reach;
        }));
        if (!unit || dice.OneIn(3)) unit = dice.Pick(cities);
        if (!unit) unit = CurrentMap->Cities.front()->CityUnit.reference;
        const float farthest = dice.OneIn(4) ? 0.03f : 0.006f;
        const bool exactly = dice.OneIn(2);
        place = GlobePoint(unit->Position.mapX + (exactly ? 0 : dice.Aside(farthest)),
                           unit->Position.mapY + (exactly ? 0 : dice.Aside(farthest)));
        hovered = exactly ? unit->UID : 0;
        if (exactly) return NameOf(*unit);
        return (IsWaterAt(place.mapX, place.mapY) ? "the sea " : "the land ") + Km(KmBetween(place, unit->Position)) +
               " from " + NameOf(*unit);
    }
    Unit* FindHovered() const {
        if (!hovered) return nullptr;
        if (Unit* unit = FindUnitByUID(hovered)) return unit;
        for (const auto& city : CurrentMap->Cities)
            if (city->CityUnit.reference && city->CityUnit.reference->UID == hovered) return city->CityUnit.reference;
        return nullptr;
    }

    // ---- The click ----

    void ChooseAndClick() {
        std::string who = ChooseUnits();
        if (!GetSelectedUnit()) return;
        ClickJudge::JudgeButtons(who);
        const std::string button = PressButton();
        outcomes.ForgetWhatIsReplaced();
        const bool right = dice.OneIn(2);
        std::string where = ChoosePlace(*GetSelectedUnit());
        for (int more = dice.OneIn(4) ? 1 + dice.Below(5) : 0, times = 1;; more--, times++) {
            ClickThere(who + button, where, right, times);
            if (more <= 0) break;
            Frames(1 + dice.Below(3));
            who = RenewPanel();
            const Unit* selected = GetSelectedUnit();
            if (!selected || !IsOwn(*selected)) break;
            if (dice.OneIn(3)) where = ChoosePlace(*selected), times = 0;
        }
        CloseAllHudPanels();
        ClearUnitSelection();
    }

    void ClickThere(const std::string& who, const std::string& where, bool right, int times) {
        Click click{.right = right, .hovered = FindHovered(), .place = place};
        PointAt(place);
        TheHud().hoveredUnit = click.hovered;
        Input.keyDownTick[ALLEGRO_KEY_LSHIFT] = dice.OneIn(8);
        Input.keyDownTick[ALLEGRO_KEY_LCTRL] = dice.OneIn(10);
        Answer::Forget();
        click.selected = GetSelectedUnitList();
        if (click.selected.empty()) click.selected = {GetSelectedUnit()};
        click.button = GetArmedCommand(TheHud().toggles);
        BuildOrderPreview();
        click.pointer = PointerWords::Read();
        if (!right && !IsShiftDown() && GetOrderPreviews().size() == 1) click.timed = GetOrderPreviews().front().unit;

        const OrdersByUnit before = ListOrders();
        bool onHud = false;
        HandleGameMouseEvent(
            {.flags = right ? RightUp : LeftUp, .x = int16_t(Input.mouse.x), .y = int16_t(Input.mouse.y)}, onHud);
        click.answer = Answer::Read();
        click.how = who + Describe(click) + (times > 1 ? " " + std::to_string(times) : "") + " on " + where +
                    "; pointer " + std::to_string(click.pointer.shape) + " \"" + click.pointer.text + "\"; answer " +
                    (click.answer.accepted  ? "yes"
                     : click.answer.refused ? "no"
                                            : "none") +
                    " \"" + click.answer.text + "\"";
        FindNewOrders(click, before);
        Tell(click);
        ClickJudge(click).Judge();
        outcomes.ForgetWhatIsReplaced();
        outcomes.Note(click);
        Input.keyDownTick[ALLEGRO_KEY_LSHIFT] = Input.keyDownTick[ALLEGRO_KEY_LCTRL] = 0;
        CloseMessagePopup();
    }
    static std::string Describe(const Click& click) {
        return std::string(IsShiftDown() ? ", Shift" : "") + (IsCtrlDown() ? ", Ctrl" : "") +
               (click.right ? ", right click" : ", left click");
    }
    void Tell(const Click& click) const {
        TheTally.clicks++;
        TheTally.accepted += click.answer.accepted;
        TheTally.refused += click.answer.refused;
        if (!options.tell) return;
        std::printf("%d %s\n", TheComplaints.click, click.how.c_str());
        for (const GivenOrder& given : click.given) std::printf("    %s\n", ::Describe(*given.unit).c_str());
    }

    // ---- What has come of it ----

    using OrdersByUnit = std::map<uint32_t, std::vector<std::string>>;

    static std::string Name(const UnitOrder& order) {
        char text[200];
        std::snprintf(text, sizeof text, "%d %.5f %.5f %u %u %d", order.kind, order.point.mapX, order.point.mapY,
                      GetUnitUIDOrZero(order.target), GetUnitUIDOrZero(order.subject), PackOptions(order));
        return text;
    }
    static OrdersByUnit ListOrders() {
        OrdersByUnit orders;
        for (const Unit* unit : ListUnits(IsOwn))
            for (const UnitOrder& order : GetLatestOrders(*unit)) orders[unit->UID].push_back(Name(order));
        return orders;
    }
    static void FindNewOrders(Click& click, OrdersByUnit before) {
        for (Unit* unit : ListUnits(IsOwn)) {
            std::vector<std::string>& old = before[unit->UID];
            for (const UnitOrder& order : GetLatestOrders(*unit))
                if (const auto known = std::ranges::find(old, Name(order)); known != old.end())
                    old.erase(known);
                else
                    click.given.push_back({unit, order});
            if (!old.empty() && !click.HasSelected(unit) && GetLatestOrders(*unit).empty() &&
                !click.IsLedBySelected(*unit))
                click.calledOff.push_back(GetDisplayName(*unit));
        }
    }

    const Options& options;
    Dice dice;
    Forces forces;
    Outcomes outcomes;
    GlobePoint place;      // under the pointer
    uint32_t hovered = 0;  // there
};

void PlayMatch(const Options& options) {
    FreeMatch match({.mode = "Conquest", .map = "Maps/earth_8.txt", .seed = options.seed, .idlePerson = 0});
    CurrentMap->AIDisabled = !options.others;
    AutoPauseOff.fill(true);  // nobody would go on
    for (int player = 0; player < PlayerCount; player++) UnitCommander::GiveForces(player);
    RebuildHeadWorld();
    TheComplaints.seed = options.seed;
    TirelessPlayer(options).Play();
}

std::optional<Options> ReadOptions(const std::vector<std::string>& words) {
    Options options;
    std::vector<int> numbers;
    for (const std::string& word : words) {
        if (word == "--tell")
            options.tell = true;
        else if (word == "--others")
            options.others = true;
        else
            numbers.push_back(std::atoi(word.c_str()));
    }
    if (numbers.size() > 3 || std::ranges::any_of(numbers, [](int number) { return number <= 0; })) return std::nullopt;
    numbers.resize(3);
    if (numbers[0]) options.seed = unsigned(numbers[0]);
    if (numbers[1]) options.matches = numbers[1];
    if (numbers[2]) options.clicks = numbers[2];
    return options;
}

}  // namespace

int main(int count, char** arguments) {
    std::optional<Options> options = ReadOptions({arguments + 1, arguments + count});
    if (!options) {
        std::fputs(Usage, stderr);
        return 2;
    }
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    std::string userFolder = std::filesystem::temp_directory_path() / "tirelessXXXXXX";
    if (!mkdtemp(userFolder.data())) return 1;
    SetUserFolder(userFolder + "/");
    SetDataFolder(BuiltDataFolder);
    LoadLanguageTables();
    ListenToWorld();
    Outcomes::Listen();
    TheComplaints.tellsAll = options->tell;
    const auto begin = std::chrono::steady_clock::now();
    for (int match = 0; match < options->matches; match++, options->seed++) PlayMatch(*options);
    const double minutes = std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count() / 60;
    const size_t kinds = TheComplaints.Print();
    std::printf("%d clicks, %.0f a minute; %d accepted, %d refused; %zu kinds of complaints\n", TheTally.clicks,
                TheTally.clicks / minutes, TheTally.accepted, TheTally.refused, kinds);
    std::filesystem::remove_all(userFolder);
}
