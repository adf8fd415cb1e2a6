#include "screen_tour.h"

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <poll.h>

#include <allegro5/allegro.h>
#include <allegro5/allegro_primitives.h>

#include "ai/threads.h"
#include "core/files/crc32.h"
#include "core/random.h"
#include "core/start_up.h"
#include "graph/color.h"
#include "graph/drawing_events.h"
#include "graph/lazy_image.h"
#include "graph/music_player.h"
#include "graph/sprite.h"
#include "graph/text.h"
#include "hud/hud.h"
#include "menus/main/main_menu.h"
#include "net/messages/kinds.h"
#include "net/network_session.h"
#include "platform/lan_lobby.h"
#include "players/land/ownership_jobs.h"
#include "render/tile_streaming.h"
#include "session/game_speed.h"
#include "session/journal/log.h"
#include "session/loading.h"
#include "session/replay.h"
#include "session/simulation_thread.h"
#include "start_up_steps.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"
#include "state_in_words.h"
#include "test_display.h"
#include "ui/hud_skin.h"
#include "warplan/strategic_plan.h"
#include "warplan/strike_computation.h"
#include "world_digest.h"

// ---- The linker sends the program's calls here ----

extern "C" {
bool __real_al_get_next_event(ALLEGRO_EVENT_QUEUE* queue, ALLEGRO_EVENT* event);
bool __wrap_al_get_next_event(ALLEGRO_EVENT_QUEUE* queue, ALLEGRO_EVENT* event) {
    return ScreenTour::running ? ScreenTour::running->NextEvent(event) : __real_al_get_next_event(queue, event);
}
bool __real_al_wait_for_event_timed(ALLEGRO_EVENT_QUEUE* queue, ALLEGRO_EVENT* event, float seconds);
bool __wrap_al_wait_for_event_timed(ALLEGRO_EVENT_QUEUE* queue, ALLEGRO_EVENT* event, float seconds) {
    if (!ScreenTour::running) return __real_al_wait_for_event_timed(queue, event, seconds);
    if (ScreenTour::running->NextEvent(event)) return true;
    ScreenTour::nanoseconds += std::llround(double(seconds) * 1e9) + 1;
    return false;
}
void __wrap_al_flip_display() {
    ScreenTour::nanoseconds += 1'000'000'000 / 60;
    if (ScreenTour::running) ScreenTour::running->EndFrame();
}
void __real_al_get_mouse_state(ALLEGRO_MOUSE_STATE* state);
void __wrap_al_get_mouse_state(ALLEGRO_MOUSE_STATE* state) {
    __real_al_get_mouse_state(state);
    if (!ScreenTour::running) return;
    state->x = ScreenTour::running->mouse.x;
    state->y = ScreenTour::running->mouse.y;
    state->buttons = int(ScreenTour::running->heldButtons);
}

bool __real_al_key_down(const ALLEGRO_KEYBOARD_STATE* state, int key);
bool __wrap_al_key_down(const ALLEGRO_KEYBOARD_STATE* state, int key) {
    return ScreenTour::running ? ScreenTour::running->heldKeys.contains(key) : __real_al_key_down(state, key);
}

void __real_al_clear_to_color(ALLEGRO_COLOR color);
void __wrap_al_clear_to_color(ALLEGRO_COLOR color) {
    if (ScreenTour::IsPainted()) __real_al_clear_to_color(color);
}

// What the player hears.
void __real__Z15PlaySoundEffectibb(int sound, bool rarely, bool pan);
void __wrap__Z15PlaySoundEffectibb(int sound, bool rarely, bool pan) {
    ScreenTour::Hear("sound", sound);
    __real__Z15PlaySoundEffectibb(sound, rarely, pan);
}
void __real__Z15PlayWorldSignali(int sound);
void __wrap__Z15PlayWorldSignali(int sound) {
    ScreenTour::Hear("signal", sound);
    __real__Z15PlayWorldSignali(sound);
}
void __real__Z15PlayButtonSoundi(int sound);
void __wrap__Z15PlayButtonSoundi(int sound) {
    ScreenTour::Hear("button", sound);
    __real__Z15PlayButtonSoundi(sound);
}
void __real__Z19PlayPositionalSoundddifffif(double x, double y, int sound, float size, float volume, float speed,
                                            int priority, float muted);
void __wrap__Z19PlayPositionalSoundddifffif(double x, double y, int sound, float size, float volume, float speed,
                                            int priority, float muted) {
    ScreenTour::Hear("on the map", sound);
    __real__Z19PlayPositionalSoundddifffif(x, y, sound, size, volume, speed, priority, muted);
}
void __real__Z16SetMusicPlaylistiRKSt6vectorI10MusicTrackSaIS0_EE(int list, const std::vector<MusicTrack>& tracks);
void __wrap__Z16SetMusicPlaylistiRKSt6vectorI10MusicTrackSaIS0_EE(int list, const std::vector<MusicTrack>& tracks) {
    if (ScreenTour::running)
        ScreenTour::HearMusic(tracks);
    else
        __real__Z16SetMusicPlaylistiRKSt6vectorI10MusicTrackSaIS0_EE(list, tracks);
}
// Music is chosen as where there is a sound device.
bool __real__Z16IsSoundAvailablev();
bool __wrap__Z16IsSoundAvailablev() { return ScreenTour::running || __real__Z16IsSoundAvailablev(); }
void __wrap__Z22UpdatePositionalSoundsb(bool) {}  // that would need one

// How long a search takes depends on the machine.
using Lobbies = std::vector<LobbyListing>;
Lobbies __real__Z16SearchLanLobbiesRKSt6vectorI11LobbyFilterSaIS0_EE(const std::vector<LobbyFilter>& filters);
Lobbies __wrap__Z16SearchLanLobbiesRKSt6vectorI11LobbyFilterSaIS0_EE(const std::vector<LobbyFilter>& filters) {
    ScreenTour::lobbiesAnswer.wait(false);
    return __real__Z16SearchLanLobbiesRKSt6vectorI11LobbyFilterSaIS0_EE(filters);
}

int __wrap__Z21GetOwnLeaderboardRankv() { return 3; }  // known whenever the others' programs answer
tm* __wrap_localtime_r(const time_t*, tm* date) {      // saves and recordings show when they were made
    constexpr time_t ThatDay = 1'000'000'000;
    return gmtime_r(&ThatDay, date);
}
int __wrap_clock_nanosleep(clockid_t, int, const timespec*, timespec*) { return 0; }

int64_t __wrap__Z14SteadyClockNowv() { return ScreenTour::nanoseconds; }
int64_t __wrap__Z15GetMicrosecondsv() { return ScreenTour::nanoseconds / 1000; }
int64_t __wrap__Z11GetRealTickv() { return ScreenTour::nanoseconds / 1000 * 60 / 1'000'000; }

// What has threads of its own happens in turn.
void __wrap__Z21StartSimulationThreadv() {
    if (StepHandoff == MainTurn) return;
    RunHeadWorldBatch();
    StepOwnershipMapJobs();
    StepHandoff = MainTurn;
    RunAICyclesInTurn();
}
void __wrap__Z23StartOwnershipMapThreadv() {}
void __wrap__Z16StartPathWorkersv() {}
}

// ---- What is drawn ----

namespace {

std::string ShortColour(const Color& color) {
    char text[8];
    std::snprintf(text, sizeof text, "%x%x%x%x", int(color.r * 15), int(color.g * 15), int(color.b * 15),
                  int(color.a * 15));
    return text;
}

std::string ShortSum(const std::string& text) {
    char sum[8];
    std::snprintf(sum, sizeof sum, "%04x", ComputeCrc32(text.data(), text.size()) & 0xFFFF);
    return sum;
}

// Empty for a picture that isn't the skin's.
std::string FindSkinElement(const AtlasSprite& sprite) {
    static constexpr const char* Names[] = {
#define SKIN(name) #name,
#include "ui/skin_elements.inc"
#undef SKIN
    };
    const auto element = std::ranges::find(SkinSpriteTable, &sprite);
    return element == std::end(SkinSpriteTable) ? "" : Names[element - std::begin(SkinSpriteTable)];
}

// Without the threads that paint ahead: frames do their work then.
std::span<const StartUpStep> Steps() {
    static const std::vector<StartUpStep> steps = [] {
        constexpr std::string_view Painters[] = {"effects", "trails", "occupation areas"};
        const auto all = StartUpSteps().subspan(1, StartUpSteps().size() - 2);
        std::vector<StartUpStep> chosen(all.begin(), all.end());
        std::erase_if(chosen, [&](const StartUpStep& step) { return std::ranges::count(Painters, step.name); });
        return chosen;
    }();
    return steps;
}

}  // namespace

void ScreenTour::Listen() {
    static bool listening = false;
    if (std::exchange(listening, true)) return;
    Drawn.text.Tell([](std::string_view text, float x, float y, const Color& color) {
        const bool isShadow = color.r + color.g + color.b == 0;
        if (!IsSeen() || isShadow) return;
        running->m_now.push_back({std::string(text), int(x), int(y), ShortColour(color)});
    });
    Drawn.picture.Tell([](const AtlasSprite& sprite, float x, float y, float width, float height, const Color&) {
        if (!IsSeen() || !sprite.image) return;
        std::string from;
        const std::string element = FindSkinElement(sprite);
        if (element.empty() && sprite.sourceWidth >= 0)
            from = "#" + std::to_string(int(sprite.sourceX)) + "/" + std::to_string(int(sprite.sourceY));
        running->m_picturesNow[element.empty() ? sprite.image->name : element].push_back(
            {std::to_string(int(x)) + "/" + std::to_string(int(y)) + from, {int(x + width / 2), int(y + height / 2)}});
    });
}

std::string ScreenTour::Describe(const Words& words) {
    return words.text + ": x " + std::to_string(words.x) + ", y " + std::to_string(words.y) + ", colour " +
           words.colour;
}

std::vector<std::string> ScreenTour::ListLines() const {
    std::vector<std::string> lines;
    for (const Words& words : m_shown) lines.push_back(Describe(words));
    constexpr size_t FewPlaces = 2;
    for (const auto& [name, places] : m_pictures) {
        std::string all;
        for (const Picture& picture : places) all += "+" + picture.place;
        lines.push_back(name + ": drawn " + std::to_string(places.size()) +
                        (places.size() <= FewPlaces ? ", at " + all.substr(1) : ", sum " + ShortSum(all)));
    }
    return lines;
}

// ---- The tour ----

ScreenTour::ScreenTour(const std::string& name, const std::string& size)
    : m_known("screens/" + name), m_state(std::make_unique<StateInWords>()) {
    Listen();
    SetDataFolder(BuiltDataFolder);
    m_folders.Put(m_folders.User() + "VARN.CFG",
                  "ScreenSize " + size + "\nAvailableVideoMem 1024\nCustomFrameRate 60\nPlayerName \"Player\"\n");
    EXPECT_TRUE(al_init());
}
ScreenTour::~ScreenTour() { running = nullptr; }

bool ScreenTour::IsPainted() {
    static const bool isKept = getenv("PICTURES");
    return isKept || !running;
}

void ScreenTour::Run() {
    Then([] { throw Over(); });
    nanoseconds = 1'000'000'000;
    StartSteps(Steps());
    std::srand(1);
    GetRandomEngine().seed(1);
    running = this;
    try {
        RunMainMenu();
    } catch (const Over&) {
    }
    running = nullptr;
    CloseGame();
    ClearEventMonitor();
    StopSteps(Steps());
    InitNetworkSession();
    m_known.Compare();
}

bool ScreenTour::NextEvent(void* event) {
    if (m_events.empty()) return false;
    std::memcpy(event, m_events.front().data(), sizeof(ALLEGRO_EVENT));
    m_events.pop_front();
    return true;
}

// Whether others are still at what the next frame shows.
static bool IsWorkUnderWay() {
    for (const StrategicPlan* plan : ThePlans.List())
        for (const auto& part : plan->SubPlans)
            if (part->ComputeState == PlayerAISubPlan::Queued && part->Computation && !part->Computation->done)
                return true;
    return CountWaitingTiles(false) > 0;
}

void ScreenTour::EndFrame() {
    while (IsWorkUnderWay()) poll(nullptr, 0, 1);  // else it depends on who is quicker
    constexpr int FramesForAnAnswer = 1;
    m_shown = std::exchange(m_now, {});
    m_pictures = std::exchange(m_picturesNow, {});
    m_strokes = std::exchange(Strokes::now, {});
    if (m_wait-- <= 0) {
        m_wait = FramesForAnAnswer;
        const auto step = std::move(m_steps.front());
        m_steps.pop_front();
        step();
    }
    m_seen = m_wait <= 0;
}

void ScreenTour::First(std::vector<std::function<void()>> steps) {
    m_steps.insert(m_steps.begin(), steps.begin(), steps.end());
}

void ScreenTour::MoveMouse(ScreenPoint place) { mouse = place; }

void ScreenTour::SendButton(unsigned type, unsigned button) {
    ALLEGRO_EVENT event{};
    event.type = type;
    event.mouse.x = mouse.x;
    event.mouse.y = mouse.y;
    event.mouse.button = button;
    m_events.emplace_back(reinterpret_cast<const char*>(&event), sizeof event);
}

void ScreenTour::PressAndRelease(unsigned button) {
    for (const unsigned type : {ALLEGRO_EVENT_MOUSE_BUTTON_DOWN, ALLEGRO_EVENT_MOUSE_BUTTON_UP})
        SendButton(type, button);
}

void ScreenTour::Drag(ScreenPoint from, ScreenPoint to, unsigned button) {
    Then([=, this] { MoveMouse(from); });
    Then([=, this] {
        heldButtons = 1u << (button - 1);
        SendButton(ALLEGRO_EVENT_MOUSE_BUTTON_DOWN, button);
    });
    Then([=, this] { MoveMouse({(from.x + to.x) / 2, (from.y + to.y) / 2}); });
    Then([=, this] { MoveMouse(to); });
    Then([=, this] {
        heldButtons = 0;
        SendButton(ALLEGRO_EVENT_MOUSE_BUTTON_UP, button);
    });
}

void ScreenTour::TurnWheel(ScreenPoint place, int steps) {
    MoveMouse(place);
    ALLEGRO_EVENT event{};
    event.type = ALLEGRO_EVENT_MOUSE_AXES;
    event.mouse.x = place.x;
    event.mouse.y = place.y;
    event.mouse.dz = steps;
    m_events.emplace_back(reinterpret_cast<const char*>(&event), sizeof event);
}

void ScreenTour::Click(const std::string& words, int which) {
    Then([=, this] {
        int left = which;
        for (const Words& shown : m_shown)
            if (shown.text == words && left-- == 0) {
                MoveMouse({shown.x + 4, shown.y + 6});
                return First({[this] { PressAndRelease(); }});
            }
        if (const auto pictures = m_pictures.find(words);
            pictures != m_pictures.end() && left < std::ssize(pictures->second)) {
            MoveMouse(pictures->second[size_t(left)].middle);
            return First({[this] { PressAndRelease(); }});
        }
        std::string all;
        for (const Words& shown : m_shown) all += shown.text + "|";
        ADD_FAILURE() << "The screen doesn't say \"" << words << "\" but " << all;
        throw Over();
    });
}
void ScreenTour::Click(ScreenPoint place, unsigned button) {
    Then([=, this] { MoveMouse(place); });
    Then([=, this] { PressAndRelease(button); });
}

void ScreenTour::SendKey(unsigned type, int key, int letter) {
    if (type == ALLEGRO_EVENT_KEY_DOWN) heldKeys.insert(key);
    if (type == ALLEGRO_EVENT_KEY_UP) heldKeys.erase(key);
    ALLEGRO_EVENT event{};
    event.type = type;
    event.keyboard.keycode = key;
    event.keyboard.unichar = letter;
    m_events.emplace_back(reinterpret_cast<const char*>(&event), sizeof event);
}

void ScreenTour::Press(int key, unsigned modifierKey) {
    Then([=, this] {
        const int letter = key < ALLEGRO_KEY_0 ? 'a' + key - ALLEGRO_KEY_A : 0;
        if (modifierKey) SendKey(ALLEGRO_EVENT_KEY_DOWN, int(modifierKey));
        SendKey(ALLEGRO_EVENT_KEY_DOWN, key, letter);
        if (!modifierKey && letter) SendKey(ALLEGRO_EVENT_KEY_CHAR, key, letter);
        SendKey(ALLEGRO_EVENT_KEY_UP, key, letter);
        if (modifierKey) SendKey(ALLEGRO_EVENT_KEY_UP, int(modifierKey));
    });
}

void ScreenTour::Hold(int key, bool down) {
    Then([=, this] { SendKey(down ? ALLEGRO_EVENT_KEY_DOWN : ALLEGRO_EVENT_KEY_UP, key); });
}

void ScreenTour::Type(std::string_view letters) {
    for (const char letter : letters) Press(ALLEGRO_KEY_A + letter - 'a');
}

void ScreenTour::Wait(int frames) {
    Then([=, this] { m_wait = frames; });
}

void ScreenTour::Tell(const std::string& chapter, int mostLines) {
    Then([=, this] { TellNow(chapter, mostLines); });
}

void ScreenTour::TellNow(const std::string& chapter, int mostLines) {
    m_known.Begin(chapter);
    const std::vector<std::string> lines = ListLines();
    SayNewLines(lines, m_told, mostLines);
    m_told = lines;
    SayStrokes();
    SayView();
    for (const auto& [sound, times] : std::exchange(m_heard, {})) m_known.Count("heard", sound, times);
    if (IsPainted()) TestDisplay::Screen(chapter.c_str());
}

void ScreenTour::SayNewLines(const std::vector<std::string>& now, const std::vector<std::string>& before, int most) {
    std::map<std::string, int> known;
    for (const std::string& line : before) known[line]++;
    std::string others;
    int count = 0;
    for (const std::string& line : now)
        if (known[line]-- <= 0) count++ < most ? m_known.Say(line) : void(others += line);
    if (!others.empty())
        m_known.Say("further lines: " + std::to_string(count - most) + " with sum " + ShortSum(others));
}

void ScreenTour::SayStrokes() {
    std::string news;
    for (const auto& [shader, stroke] : m_strokes.Describe())
        if (std::exchange(m_strokesTold[shader], stroke) != stroke) news += ", " + shader + " " + stroke;
    if (!news.empty()) m_known.Say("painted: " + news.substr(2));
}

void ScreenTour::SayView() {
    if (!CurrentMap || !displayWorld) return;
    const MapStruct& map = *CurrentMap;
    std::map<std::string, int64_t> now{
        {"speed", TheSpeedDial ? TheSpeedDial->GetVotedSpeed() : 0},
        {"scale in %", std::llround(100 * map.TargetMapScale)},
        {"globe", map.GlobeView},
        {"east", std::llround(1000 * map.ViewCentre.mapX)},
        {"south", std::llround(1000 * map.ViewCentre.mapY)},
        {"follows", map.CameraFollowMeUnitUID},
        {"overlay", map.DrawOverlayType},
        {"overlay of nations", map.DrawOwnershipOverlay},
        {"ranges", map.DrawRadarCoverage ? map.CoverageBitScale : 0},
        {"ranges of allies", map.DrawRadarCoverageForAllies},
        {"filter", map.FilterDialog},
    };
    for (const UnitNode& node : displayWorld->units)
        if (node.unit->Selected) now["selected " + node.unit->Type->Name]++;
    for (const auto& [what, value] : m_view) now.try_emplace(what, 0);
    for (const auto& [what, value] : now)
        if (std::exchange(m_view[what], value) != value) m_known.Count("the view", what, value);
}

void ScreenTour::Hear(const char* what, int sound) {
    if (running) running->m_heard[what + (" " + std::to_string(sound))]++;
}
void ScreenTour::HearMusic(const std::vector<MusicTrack>& tracks) {
    std::string files = "music";
    for (const MusicTrack& track : tracks) files += " " + track.file;
    if (std::exchange(running->m_music, files) != files) running->m_heard[files]++;
}

std::vector<std::string> ScreenTour::Read(const std::function<void()>& draw) {
    std::swap(m_now, m_shown);
    std::swap(m_picturesNow, m_pictures);
    const auto now = std::exchange(m_now, {});
    const auto pictures = std::exchange(m_picturesNow, {});
    const Strokes strokes = std::exchange(Strokes::now, {});
    draw();
    FlushAllTextLayers();
    std::swap(m_now, m_shown);
    std::swap(m_picturesNow, m_pictures);
    const std::vector<std::string> lines = ListLines();
    m_shown = now;
    m_pictures = pictures;
    Strokes::now = strokes;
    return lines;
}

std::vector<ScreenPoint> ScreenTour::SweepHud(ScreenPoint from, ScreenPoint to, int step) {
    constexpr int FewLines = 4;
    const ScreenPoint usual = Input.mouse;
    const auto look = [&](ScreenPoint place) {
        Input.mouse = place;
        return Read([] { DrawHud(false); });
    };
    const std::vector<std::string> bare = look({DisplaySize.width / 2, DisplaySize.height / 2});
    std::vector<ScreenPoint> places, answering;
    const auto add = [&](ScreenPoint place) {
        const auto isNear = [&](ScreenPoint other) {
            return std::abs(place.x - other.x) < 8 && std::abs(place.y - other.y) < 8;
        };
        if (place.x >= from.x && place.x < to.x && place.y >= from.y && place.y < to.y &&
            std::ranges::none_of(places, isNear))
            places.push_back(place);
    };
    for (const Words& words : m_shown) add({words.x + 4, words.y + 6});
    for (const auto& [name, pictures] : m_pictures)
        for (const Picture& picture : pictures) add(picture.middle);
    const auto firstOfGrid = std::ssize(places);
    for (int y = from.y; y < to.y; y += step)
        for (int x = from.x; x < to.x; x += step) places.push_back({x, y});
    std::set<std::string> told, sums;
    for (const ScreenPoint& place : places) {
        std::string answer, sum;
        int lines = 0;
        for (const std::string& line : look(place)) {
            if (std::ranges::count(bare, line)) continue;
            const std::string words = line.substr(0, line.find(": x "));  // which may follow the mouse
            if (lines++ < FewLines) answer += words + " | ";
            sum += line;
        }
        if (lines == 0) continue;
        const bool isNew = told.insert(answer).second, isThing = &place - places.data() < firstOfGrid;
        if ((sums.insert(sum).second && isThing) || isNew) answering.push_back(place);
        if (!isNew) continue;
        m_known.Say("at " + std::to_string(place.x) + "/" + std::to_string(place.y) + ": " + answer +
                    std::to_string(lines) + " lines " + ShortSum(sum));
    }
    Input.mouse = usual;
    return answering;
}

void ScreenTour::TellSettings() {
    for (const char* name : {"VARN.CFG", "hotkeys.txt", "autopause.txt"}) {
        std::vector<std::string> lines;
        std::ifstream file(UserPath(name));
        for (std::string line; std::getline(file, line);) lines.push_back(line);
        SayNewLines(lines, std::exchange(m_settings[name], lines), 20);
    }
}

void ScreenTour::TellWorld() {
    std::map<std::string, std::string> topics;
    for (const auto& [topic, sum] : WorldDigest(*referenceWorld, WorldDigest::OfGame).Summarise())
        topics[topic] = ShortSum(std::to_string(sum));
    bool isChanged = false;
    for (const auto& [topic, sum] : topics) {
        if (std::exchange(m_topics[topic], sum) == sum) continue;
        m_known.Count("changed in the world", topic + " " + sum);
        isChanged = true;
    }
    if (isChanged) m_state->Tell(m_known);
    if (!Session.replayRecorder) return;
    const auto& messages = Session.replayRecorder->blocks;
    for (size_t i = std::min(std::exchange(m_messages, messages.size()), messages.size()); i < messages.size(); i++)
        if (const MessageKind* kind = FindMessageKind(messages[i].data[0])) m_known.Count("messages", kind->name);
}
