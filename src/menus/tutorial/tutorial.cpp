/*
 * Plays one lesson, whose state is TheLesson. TickTutorial counts the timers down, then evaluates
 * the front step and removes it through AdvanceTutorial for as long as steps complete within the
 * frame. Raise turns what the player did into one text, and MatchTutorialEvent ticks off what the
 * front step awaits; that only makes the next tick look at the step again. An event that nobody
 * wanted may be kept and offered to a later step. Lock covers steps, timers and variables, and
 * ticks and events are ignored unless a lesson runs.
 */
#include "menus/tutorial/tutorial.h"

#include <algorithm>
#include <bitset>
#include <cctype>
#include <cmath>
#include <map>
#include <mutex>
#include <set>
#include <utility>

#include "core/failure.h"
#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "graph/color.h"
#include "graph/fonts.h"
#include "graph/lazy_image.h"
#include "menus/tutorial/script.h"
#include "players/offers.h"
#include "state/lesson.h"
#include "ui/input.h"
#include "ui/message_popup.h"
#include "ui/timed_message.h"

namespace {

constexpr int NotInThisLessonText = 611, LessonRunsText = 2783;
constexpr size_t LongestEvent = 255;
constexpr int MostStepsInAFrame = 10000;  // a list may run itself

struct Lesson : TutorialScript {
    std::list<TutorialTimer> timers;  // newest first
    std::map<std::string, int32_t, std::less<>> variables;
    std::set<std::string> toRemember;
    std::map<std::string, int32_t> remembered;  // events that no step waited for, with their values
    int replaysAsked = 0;
    std::bitset<size_t(TutorialControl::Count)> disabledControls;
};

// Events come from the simulation's threads too, and from within actions.
std::recursive_mutex Lock;
Lesson TheLesson;

void ResetPopupSettings() {
    MessagePopupState.keysPass = false;
    MessagePopupState.anchor = MessagePopupState.sizeKind = 0;
}

void ShowNotice(int text) {
    constexpr int NoticeSize = 4, LineSize = 6;
    TimedMessage* notice = ShowTimedMessage(GetUIString(text), NoticeSize);
    notice->color = PaletteText;
    notice->background = true;  // buttons lie under it
    PositionTimedMessage(*notice, 0, -float(GetFontLineHeight(LineSize)));
}

// ---- Steps ----

bool HasHappened(const TutorialStep& step) {
    // With nothing awaited, any_of is false and all_of is true: such a wait completes at once, but
    // with anyWillDo no event can complete it.
    return step.anyWillDo ? std::ranges::any_of(step.awaited, &TutorialStep::Awaited::happened)
                          : std::ranges::all_of(step.awaited, &TutorialStep::Awaited::happened);
}

bool ShowMessage(TutorialStep& step, int elapsed) {
    step.ticksLeft -= elapsed;
    if (step.ticksLeft <= 0 || (!step.okButton && HasHappened(step))) {
        CloseMessagePopup();
        return true;
    }
    ShowMessagePopup(GetUIString(step.message), step.dim);
    MessagePopup& popup = MessagePopupState;
    popup.okButton = step.okButton;
    popup.compact = popup.gameOnly = true;
    popup.icon = GetLazyImage("IMAGES/TUTORIAL_PORTRAIT.png");
    return false;
}

// The remainder is written back as the parameter: "100" becomes "70" after 30 ticks, and a
// variable in it is read only the first time. Clearing started brings the next tick here again;
// without that the wait would stall.
bool CountDown(TutorialStep& step, int elapsed) {
    const int64_t left = TutorialParameters{step.parameters}.Number(0) - elapsed;
    step.parameters = {std::to_string(left)};
    step.started = false;
    return left <= 0;
}

// Its steps take the place of the current one, which is gone afterwards.
void RunSubList(std::string name) {
    UpperCaseAscii(name);
    // Searched from the back, so that a later list replaces an earlier one of the same name.
    auto list = std::ranges::find(TheLesson.subLists.rbegin(), TheLesson.subLists.rend(), name, &TutorialSubList::name);
    if (list == TheLesson.subLists.rend()) return;
    TheLesson.steps.pop_front();
    // A copy goes in, because steps are removed as they complete and the list may be called again.
    // The former front step is destroyed by now, so references to it must not be used.
    TheLesson.steps.splice(TheLesson.steps.begin(), TutorialSteps(list->steps));
}

void SetControl(int64_t control, bool enabled) {
    if (control >= 0 && control < int(TutorialControl::Count)) TheLesson.disabledControls[control] = !enabled;
}

bool RunAction(TutorialStep& step, int elapsed) {
    using enum TutorialAction;
    const TutorialParameters parameters{step.parameters};
    switch (step.action) {
        case Wait:
        case WaitOr:
            return HasHappened(step);
        case WaitTicks:
            return CountDown(step, elapsed);
        case DisableControl:
        case EnableControl:
            SetControl(parameters.Number(0), step.action == EnableControl);
            break;
        case DisableAllControls:
            TheLesson.disabledControls.set();
            break;
        case EnableAllControls:
            TheLesson.disabledControls.reset();
            break;
        case Remember:
            TheLesson.toRemember.insert(parameters.Text(0));
            break;
        case Forget:
            TheLesson.toRemember.erase(parameters.Text(0));
            TheLesson.remembered.erase(parameters.Text(0));
            break;
        case Exec:
            RunSubList(parameters.Text(0));
            break;
        case Set:
            // Number reaches up to UINT32_MAX, so the cast wraps large values: 4294967295 is
            // stored as -1.
            SetTutorialVariable(parameters.Text(0), int32_t(parameters.Number(1)));
            break;
        case AIAttack:
            CurrentLesson.computersAct = true;
            [[fallthrough]];
        default:
            RunTutorialGameAction(step.action, parameters);
    }
    return true;
}

// True when it is complete.
bool EvaluateTutorialStep(TutorialStep& step, int elapsed) {
    const bool isMessage = step.message != TutorialStep::NoMessage;
    // A question that took the message's place and was answered with no would leave the player without it.
    if (isMessage && !IsMessagePopupOpen()) step.started = false;
    // A started step sleeps until the flag is cleared by a matching event, by CountDown or by the
    // closed popup above. It is set before the step runs, because CountDown clears it from within.
    if (std::exchange(step.started, true)) return false;
    if (isMessage) return ShowMessage(step, elapsed);
    if (step.timer.empty()) return RunAction(step, elapsed);
    TheLesson.timers.push_front(std::move(step.timer[0]));
    return true;
}

// Due timers are moved out before their steps run, because those may start timers and so change
// the list. Each step is evaluated once, with 0 ticks, and its answer is dropped: a wait among
// them holds nothing up.
void RunTimers(int elapsed) {
    std::list<TutorialTimer> due;
    for (auto next = TheLesson.timers.begin(); next != TheLesson.timers.end();)
        if (auto timer = next++; (timer->ticksLeft -= elapsed) <= 0) due.splice(due.end(), TheLesson.timers, timer);
    for (TutorialTimer& timer : due)
        for (TutorialStep& step : timer.steps) EvaluateTutorialStep(step, 0);
}

// ---- Events ----

bool CancelTimers(const std::string& event) {
    return TheLesson.timers.remove_if([&](const TutorialTimer& timer) {
        return !timer.clearEvent.empty() && ExpandTutorialVariables(timer.clearEvent) == event;
    });
}

// True when the current step or a timer waited for it.
bool MatchTutorialEvent(const std::string& event, int32_t value) {
    // A front step must exist, which the callers make sure of. One event ticks off one entry, so
    // two equal entries need two events.
    const bool cancelled = CancelTimers(event);
    TutorialStep& step = TheLesson.steps.front();
    for (TutorialStep::Awaited& awaited : step.awaited) {
        if (awaited.happened || ExpandTutorialVariables(awaited.event) != event) continue;
        if (!awaited.variable.empty()) SetTutorialVariable(awaited.variable, value);
        awaited.happened = true;
        step.started = false;
        return true;
    }
    return cancelled;
}

// The search itself delivers the events, in the order of their texts, and stops at the first that
// is taken. That one is erased so that it counts once.
void ReplayOneEvent() {
    auto wanted = std::ranges::find_if(TheLesson.remembered,
                                       [](const auto& old) { return MatchTutorialEvent(old.first, old.second); });
    if (wanted != TheLesson.remembered.end()) TheLesson.remembered.erase(wanted);
}

// The details are joined to the word, so "DESTROYED" with 12 gives "DESTROYED [12]", and
// toRemember has to hold that whole text.
template <class... Details>
void Raise(std::string_view word, int value, const Details&... details) {
    if (!IsTutorialRunning()) return;
    const std::string whole = (std::string(word) + ... + FormatText(" [%s]", details));
    const std::string event(CutText(whole, LongestEvent));
    std::lock_guard hold(Lock);
    if (TheLesson.steps.empty() || MatchTutorialEvent(event, value)) return;
    // The new event is stored only after this, so its own call can't replay it. The same text
    // again overwrites the older value.
    ReplayOneEvent();
    if (word == "DESTROYED" || word == "DESTROYED TYPE" || TheLesson.toRemember.contains(event))
        TheLesson.remembered[event] = value;
}

}  // namespace

// The script is read before anything is changed, so an error thrown by the reader leaves the
// current lesson as it was.
void LoadTutorialScript(Parser& reader) {
    TutorialScript script = ReadTutorialScript(reader);
    std::lock_guard hold(Lock);
    EndTutorial();
    static_cast<TutorialScript&>(TheLesson) = std::move(script);
    CurrentLesson.running = !TheLesson.steps.empty();
    ResetPopupSettings();
}

void EndTutorial() {
    std::lock_guard hold(Lock);
    TheLesson = {};
    CurrentLesson.computersAct = false;
    // The lesson's data is cleared in any case, but keys, diplomacy and popup are put back only if
    // a lesson was running.
    if (!IsTutorialRunning()) return;
    CurrentLesson.running = false;
    CurrentDiplomacyOverride = DiplomacyNormal;
    UnblockAllKeys();
    ResetPopupSettings();
    if (MessagePopupState.gameOnly) CloseMessagePopup();
}

void TickTutorial(int ticks) {
    if (!IsTutorialRunning()) return;
    std::lock_guard hold(Lock);
    RunTimers(ticks);
    // A list that keeps calling itself might never reach a waiting step; the limit lets the frame
    // end, and the next one goes on from there. Running is asked each time because removing the
    // last step ends the lesson.
    for (int done = 0;
         done < MostStepsInAFrame && IsTutorialRunning() && EvaluateTutorialStep(TheLesson.steps.front(), ticks);
         done++)
        AdvanceTutorial();
}

void AdvanceTutorial() {
    std::lock_guard hold(Lock);
    if (!IsTutorialRunning()) return;
    TheLesson.steps.pop_front();
    if (TheLesson.steps.empty()) EndTutorial();
}

void ReplayRememberedTutorialEvents(bool apply) {
    std::lock_guard hold(Lock);
    if (!IsTutorialRunning()) return;
    // Two calls without apply and then one with it make three calls of ReplayOneEvent.
    for (TheLesson.replaysAsked++; apply && TheLesson.replaysAsked > 0; TheLesson.replaysAsked--) ReplayOneEvent();
}

std::string ExpandTutorialVariables(std::string_view text) {
    std::string expanded;
    for (size_t mark; (mark = text.find('#')) != text.npos;) {
        expanded += text.substr(0, mark);
        text.remove_prefix(mark + 1);
        // A name runs to the first character that is no letter or digit: with N1 at 5, "#n1."
        // becomes "5.". The value put in is not expanded again.
        std::string name(text.begin(),
                         std::ranges::find_if_not(text, [](unsigned char letter) { return std::isalnum(letter); }));
        text.remove_prefix(name.size());
        UpperCaseAscii(name);
        auto variable = TheLesson.variables.find(name);
        if (variable == TheLesson.variables.end()) FatalError("Tutorial Variable not found: %s\n", name.c_str());
        expanded += std::to_string(variable->second);
    }
    return expanded += text;
}

void SetTutorialVariable(std::string_view reference, int32_t value) {
    // One leading # is dropped, so "#N1" and "N1" set the same variable.
    TheLesson.variables[std::string(reference.substr(reference.starts_with('#')))] = value;
}

double TutorialParameters::Real(size_t i) const {
    double number = 0;
    return ParseNumber(ExpandTutorialVariables(Text(i)), number) && std::isfinite(number) ? number : 0;
}

int64_t TutorialParameters::Number(size_t i) const {
    // The range holds both signed and unsigned 32-bit numbers and keeps llround within its own:
    // 5e9 becomes 4294967295. Halves go away from zero, 2.5 to 3.
    return std::llround(std::clamp<double>(Real(i), INT32_MIN, UINT32_MAX));
}

void RaiseTutorialEvent(const char* event, int value) { Raise(event, value); }
void RaiseTutorialEventInt(const char* event, int64_t a, int value) { Raise(event, value, a); }
void RaiseTutorialEventIntInt(const char* event, int64_t a, int64_t b, int value) { Raise(event, value, a, b); }
void RaiseTutorialEventIntText(const char* event, int64_t a, std::string_view text, int value) {
    Raise(event, value, a, text);
}
void RaiseTutorialEventIntTextText(const char* event, int64_t a, std::string_view first, std::string_view second,
                                   int value) {
    Raise(event, value, a, first, second);
}
void RaiseTutorialEventText(const char* event, std::string_view text, int value) { Raise(event, value, text); }
void RaiseTutorialEventTextText(const char* event, std::string_view first, std::string_view second, int value) {
    Raise(event, value, first, second);
}

bool CheckTutorialControlAllowed(TutorialControl control, bool showNotice) {
    // Without a lesson everything is allowed. The bitset doesn't check its index, so control has
    // to be below Count.
    if (!IsTutorialRunning() || !TheLesson.disabledControls[size_t(control)]) return true;
    if (showNotice) ShowNotice(NotInThisLessonText);
    return false;
}

void ShowTutorialBlockedMessage() {
    if (IsTutorialRunning()) ShowNotice(NotInThisLessonText);
}

void ShowMenuNotice() { ShowNotice(LessonRunsText); }
