#pragma once

#include <cstdint>
#include <limits>
#include <list>
#include <string>
#include <string_view>
#include <vector>

class Parser;

// What a lesson's file holds, and what the lesson that runs keeps.

// Files may give them by number.
enum class TutorialAction : int32_t {
    Error,
    DisableAllKeys,
    EnableAllKeys,
    DisableKey,
    EnableKey,
    AllowKeyboard,
    WindowPosition,
    DisableControl,
    EnableControl,
    DisableAllControls,
    EnableAllControls,
    HighlightUnit,
    ClearHighlights,
    CenterUnit,
    Wait,
    JournalCode,
    WaitOr,
    Load,
    Focus,
    WaitTicks,
    ForceAttack,
    SetGameSpeed,
    Finish,
    WindowSize,
    Remember,
    Forget,
    SkipTime,
    AIAttack,
    Exec,
    AddUnit,
    Set,
    HighlightPosition,
    ClearHighlight,
    KillUnit,
    SetAIDecisionMode,
    CreateOffer,
    MakeCounterOffer,
    AddRequest,
    AddOffer,
    Nothing
};

struct TutorialTimer;

// A message, an action, or the start of a timer.
struct TutorialStep {
    static constexpr int32_t NoMessage = -1;
    struct Awaited {
        std::string event;
        std::string variable;  // takes the event's value; with its #
        bool happened = false;
    };

    int32_t message = NoMessage;  // the number of a text
    int32_t ticksLeft = std::numeric_limits<int32_t>::max();
    bool dim = false;
    bool okButton = true;

    TutorialAction action = TutorialAction::Nothing;
    std::vector<std::string> parameters;

    std::vector<Awaited> awaited;
    bool anyWillDo = false;
    bool started = false;  // it waits, and nothing has happened since

    std::vector<TutorialTimer> timer;  // one at most
};
using TutorialSteps = std::list<TutorialStep>;

struct TutorialTimer {
    int64_t ticksLeft = 0;
    TutorialSteps steps;
    std::string clearEvent;  // cancels it
};

struct TutorialSubList {
    std::string name;  // in capitals
    TutorialSteps steps;
};

struct TutorialScript {
    TutorialSteps steps;                    // the current one first
    std::vector<TutorialSubList> subLists;  // the last of a name counts
};
TutorialScript ReadTutorialScript(Parser& reader);

// ---- For the actions, which run under the tutorial's lock ----

// Each # and name becomes the variable's value; one that was never set is fatal.
std::string ExpandTutorialVariables(std::string_view text);
void SetTutorialVariable(std::string_view reference, int32_t value);

// The parameters of an action. One that is missing is empty, or 0.
struct TutorialParameters {
    const std::vector<std::string>& texts;

    size_t Count() const { return texts.size(); }
    std::string Text(size_t i) const { return i < texts.size() ? texts[i] : ""; }
    double Real(size_t i) const;
    int64_t Number(size_t i) const;
};
// Those that change the interface, the map or the game, and not the lesson itself.
void RunTutorialGameAction(TutorialAction action, const TutorialParameters& parameters);
