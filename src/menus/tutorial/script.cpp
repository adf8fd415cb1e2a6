#include "menus/tutorial/script.h"

#include <algorithm>
#include <span>

#include "core/failure.h"
#include "core/text/parser.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "players/offers.h"
#include "script/script_grammar.h"

namespace {

constexpr size_t MostOfAKind = 31;  // parameters, or awaited events
constexpr int DeepestNesting = 100;

// clang-format off
constexpr const char* ActionNames[] = {
    "Error", "DisableAllKeys", "EnableAllKeys", "DisableKey", "EnableKey", "AllowKeyboard", "WindowPosition",
    "DisableControl", "EnableControl", "DisableAllControls", "EnableAllControls", "HighlightUnit", "ClearHighlights",
    "CenterUnit", "Wait", "JournalCode", "WaitOr", "Load", "Focus", "WaitTicks", "ForceAttack", "SetGameSpeed",
    "Finish", "WindowSize", "Remember", "Forget", "SkipTime", "AIAttack", "Exec", "AddUnit", "Set",
    "HighlightPosition", "ClearHighlight", "KillUnit", "SetAIDecisionMode", "CreateOffer", "MakeCounterOffer",
    "AddRequest", "AddOffer"};
constexpr const char* ControlNames[] = {
    "Journal", "Clocks", "Diplomacy", "TerritoryOverlay", "RadarCoverage", "ViewSwitch", "SCE", "SelectUnit",
    "DeployUnit", "ConstructUnit", "DeleteCQ", "Espionage", "Science", "APSplitter", "Shifter", "StrikePlanner",
    "NuclearMode", "StrikePlannerOK", "StrikePlannerCancel", "StrikePlannerExec", "StrikePlannerAdvanced"};
// clang-format on
constexpr const char* SizeNames[] = {"SizeStandard", "SizeWide", "SizeSmall"};
constexpr const char* DecisionNames[] = {"Auto", "AlwaysAccept", "AlwaysReject", "NoDecision"};
constexpr const char* ItemKeywords[] = {"Message", "Action", "Timer", "Sub", "END", "CLEAR"};
static_assert(std::size(ActionNames) == size_t(TutorialAction::Nothing));

// Intelligence is in two of the lists; the later one counts.
void RegisterConstants(Parser& reader) {
    using Names = std::span<const char* const>;
    for (Names names : {Names(ActionNames), Names(ControlNames), Names(WindowPositionNames), Names(SizeNames),
                        Names(DecisionNames), Names(OfferItemNames), Names(AgreementNames)})
        for (size_t i = 0; i < names.size(); i++) reader.AddConstant(names[i], int64_t(i));
}

std::string InCapitals(std::string text) {
    UpperCaseAscii(text);
    return text;
}

class TutorialReader {
  public:
    explicit TutorialReader(Parser& reader) : m_reader(reader) {}

    TutorialScript Read() {
        m_script.steps = ReadSteps(false);
        return std::move(m_script);
    }

  private:
    [[noreturn]] void Fail(const char* fault) { FatalError("Tutorial.txt, Line %d, %s", m_reader.LineNumber(), fault); }

    TutorialSteps ReadSteps(bool clearEnds) {
        if (++m_depth > DeepestNesting) Fail("nested too deeply");
        TutorialSteps steps;
        while (!m_reader.AtEnd() && !m_reader.MatchKeyword("END") &&
               !(clearEnds && m_reader.MatchKeyword("CLEAR", false)))
            steps.push_back(ReadStep());
        m_depth--;
        return steps;
    }

    TutorialStep ReadStep() {
        TutorialStep step;
        if (m_reader.MatchKeyword("Message")) {
            ReadMessage(step);
        } else if (m_reader.MatchKeyword("Action")) {
            ReadAction(step);
        } else if (m_reader.MatchKeyword("Timer")) {
            TutorialTimer& timer = step.timer.emplace_back();
            timer.ticksLeft = m_reader.ReadInt();
            timer.steps = ReadSteps(true);
            if (m_reader.MatchKeyword("CLEAR")) timer.clearEvent = m_reader.ReadString();
        } else if (m_reader.MatchKeyword("Sub")) {
            TutorialSubList list{InCapitals(m_reader.ReadString()), ReadSteps(false)};
            list.steps.emplace_front();  // ends in place of the step that runs the list
            m_script.subLists.push_back(std::move(list));
        } else {
            m_reader.SkipWord();
            Fail("Expected Message or Action\n");
        }
        return step;
    }

    std::string ReadVariable() { return m_reader.MatchChar('#', false) ? InCapitals(m_reader.ReadName()) : ""; }

    void AddAwaited(TutorialStep& step, std::string event, const char* fault) {
        step.awaited.push_back({std::move(event), ReadVariable()});
        if (step.awaited.size() > MostOfAKind) Fail(fault);
    }

    void ReadMessage(TutorialStep& step) {
        step.message = int32_t(m_reader.ReadInt());
        for (;;) {
            if (m_reader.MatchKeyword("Dim")) {
                step.dim = true;
            } else if (m_reader.MatchKeyword("NoOK")) {
                step.okButton = false;
            } else if (m_reader.MatchKeyword("WaitTicks")) {
                step.ticksLeft = int32_t(m_reader.ReadInt());
            } else if (const bool any = m_reader.MatchKeyword("WaitOr"); any || m_reader.MatchKeyword("Wait")) {
                step.anyWillDo |= any;
                AddAwaited(step, m_reader.ReadString(), "too many events in Message");
            } else {
                return;
            }
        }
    }

    // The ids of units need more digits than a float has.
    std::string ReadNumber() {
        double number = 0;
        if (ParseNumber(m_reader.NextWord(), number))
            m_reader.SkipWord();
        else
            number = double(m_reader.ReadInt());
        return FormatText("%f", number);
    }

    void ReadAction(TutorialStep& step) {
        step.action = TutorialAction(m_reader.ReadInt());
        if (step.action == TutorialAction::Error) Fail("wrong Action");
        step.anyWillDo = step.action == TutorialAction::WaitOr;
        const bool waits = step.anyWillDo || step.action == TutorialAction::Wait;
        while (!m_reader.AtEnd() && !m_reader.MatchOneOf(ItemKeywords, false)) {
            std::string text;
            const bool quoted = m_reader.TryReadString(text);
            if (quoted && waits) {
                AddAwaited(step, std::move(text), "too many events in Action");
                continue;
            }
            if (!quoted) text = ReadVariable();
            step.parameters.push_back(quoted || !text.empty() ? text : ReadNumber());
            if (step.parameters.size() > MostOfAKind) Fail("too many parameters in Action");
        }
    }

    Parser& m_reader;
    TutorialScript m_script;
    int m_depth = 0;
};

}  // namespace

TutorialScript ReadTutorialScript(Parser& reader) {
    RegisterConstants(reader);
    return TutorialReader(reader).Read();
}
