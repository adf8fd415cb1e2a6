#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "script/script_statement.h"

// The words of the script language, as tables that its reader and its writer both follow.

// What may stand in a place of a condition or statement.
enum class Operand {
    None,  // words alone
    Unit,
    Weapon,
    Faction,
    Target,  // a faction or a region
    Region,
    OneRegion,
    String,
    Integer,
    Expression,
    Technology,
    MissionName,
    MissionOutcome,
    MissionChange,
    Casualties,
    Binding,  // takes a value of a custom event
    WeaponUse,
    OnOrOff,
    Buildable,
    Mark,    // the words stand for a value of the kind `given`
    Option,  // the words set the bit `option` of the subject
};

// Words, then an operand. "A B" are two words and "A|B" is either; "[A]" may stand there, and so may "(A)", which is
// always written.
struct Clause {
    static constexpr int Subject = -1;
    enum Presence {
        Required,
        Optional,
        Written,        // optional, but written whatever it holds
        AfterGiven,     // the same, and only behind the clause before it
        AfterAnything,  // optional, and only when the first operand is ANYTHING
    };

    const char* words = "";
    Operand operand = Operand::None;
    int slot = Subject;  // else a parameter
    Presence presence = Required;
    ScriptValueKind absent = ScriptValueKind::None;  // what it holds when it is left out
    ScriptValueKind given = ScriptValueKind::None;
    uint64_t option = 0;
};

struct Phrase {
    const char* name;
    std::vector<Clause> clauses = {};
};
const Phrase& GetEventPhrase(ScriptEventType type);
const Phrase& GetActionPhrase(ScriptAction action);  // those without clauses may have a grammar of their own
// The first of that name, whatever the letter case; else the count.
ScriptEventType FindEventType(std::string_view name);
ScriptAction FindAction(std::string_view name);

// One word of a clause.
struct ClauseWord {
    std::vector<std::string_view> spellings;  // the first is written
    bool optional = false;
    bool written = true;
};
std::vector<ClauseWord> SplitClauseWords(std::string_view words);

// The words that stand for a kind of value by themselves, or in front of its expression. Empty for other kinds.
const char* GetKindWords(ScriptValueKind kind);

struct WeaponClassName {
    const char* words;
    uint64_t bits;
};
std::span<const WeaponClassName> GetWeaponClassNames();  // single classes first

inline constexpr const char* ConditionOperatorNames[] = {"", "AND", "OR", "THEN", "NOT"};
inline constexpr const char* WeaponUseNames[] = {
    "Never", "Always", "WhenAttacked", "WhenAttackedAIOnly", "WhenAttackedByNuke", "WhenAttackedByNukeAIOnly"};
inline constexpr const char* WindowPositionNames[] = {"Center",      "TopLeft",    "BottomLeft", "TopRight",
                                                      "BottomRight", "CenterLeft", "CenterRight"};
inline constexpr const char* JustificationNames[] = {"Left", "Center", "Right"};
inline constexpr const char* AgreementNames[] = {"Production", "Intelligence", "Research", "RadarData",
                                                 "NuclearAssets"};
inline constexpr char MissingPortrait[] = "Images/Missing_Portrait.png";

// Prepares a reader for a file in which scripts stand.
void RegisterScriptKeywords(Parser& reader);
