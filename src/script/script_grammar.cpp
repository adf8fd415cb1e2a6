/*
 * Describes each condition and action as a name with a row of clauses, which tell what words to
 * expect, what operand follows and which slot it fills. An entry's position in its table is the
 * number of the event type or action, so going from number to phrase is indexing, and going from
 * name to number is a search. The tables are built on first use and then stay unchanged.
 * SplitClauseWords takes their compact word notation apart, and RegisterScriptKeywords makes the
 * names known to a parser as numbers.
 */
#include "script/script_grammar.h"

#include <algorithm>

#include "core/text/parser.h"
#include "core/text/text.h"
#include "rules/placement_categories.h"

namespace {

using Kind = ScriptValueKind;
constexpr int Subject = Clause::Subject;

Clause Words(const char* words) { return {words}; }
Clause Take(Operand operand, int slot) { return {"", operand, slot}; }
Clause Take(const char* words, Operand operand, int slot) { return {words, operand, slot}; }
// The kind in `absent` fills the slot when the clause is left out. With byWeapon below, a DAMAGED
// condition that has no BY holds Anything in slot 1, so any weapon fits.
Clause Maybe(const char* words, Operand operand, int slot, Kind absent = Kind::None,
             Clause::Presence presence = Clause::Optional) {
    return {words, operand, slot, presence, absent};
}
// No operand is read: the words themselves put `given` into the slot, and their absence puts
// `absent` there.
Clause Marker(const char* words, int slot, Kind given, Kind absent = Kind::None) {
    return {words, Operand::Mark, slot, Clause::Optional, absent, given};
}
// Fills no slot but adds a bit to the subject, so several flags can be set side by side in one
// statement.
Clause Flag(const char* words, uint64_t option) {
    return {words, Operand::Option, Subject, Clause::Optional, Kind::None, Kind::None, option};
}

// The order must follow ScriptEventType, since GetEventPhrase uses the type as an index. An entry
// put in the middle would shift the meaning of all behind it. Names may repeat: DESTROYED stands
// at 6, 7 and 8, with different clauses.
const std::vector<Phrase>& EventPhrases() {
    using enum Operand;
    // The slots here must agree with the order in which the event functions pass their values:
    // harm, for example, takes the unit from 0, the weapon from 1 and the attacker from 2, just as
    // PostDamageEvent gives them.
    static const Clause byWeapon = Maybe("BY", Weapon, 1, Kind::Anything),
                        attacker = Maybe("ATTACKER", Faction, 2, Kind::Anyone),
                        byFaction = Maybe("BY", Faction, 2, Kind::Anyone),
                        regionOwner = Maybe("OF", Faction, 1, Kind::Anyone, Clause::AfterAnything);
    // Research without BY means the script's own player, while most other factions left out mean
    // anyone. In a relation, AND can only follow a first faction that was given.
    static const std::vector<Clause> unit{Take(Unit, 0)}, harm{Take(Unit, 0), byWeapon, attacker},
        research{Take(Technology, 0), Maybe("BY", Faction, 1, Kind::Me)},
        hosting{Take(Unit, 0), Maybe("BY", Unit, 1, Kind::Anything), Maybe("OF", Faction, 2, Kind::Anyone)},
        siege{Take(Unit, 0), Maybe("OF", Target, 1, Kind::Anyone), byFaction},
        regionTaken{Take(Region, 0), regionOwner, byFaction}, regionLeft{Take(Region, 0), regionOwner},
        relation{Maybe("BETWEEN|FOR", Faction, 0, Kind::Anyone, Clause::Written),
                 Maybe("AND", Faction, 1, Kind::Anyone, Clause::AfterGiven)};
    // Clauses stand in the order of the text, and slots in the order of the values, which can
    // differ: VISIBLE reads OF into slot 2 before BY into slot 1.
    static const std::vector<Phrase> phrases{
        {"DUMMY"},
        {"MISSION", {Take(MissionName, 0), Take(MissionOutcome, 1)}},
        {"TIME", {Take("[+]", Integer, 0)}},
        {"TICK", {Take("(+)", Integer, 0)}},
        {"ATTACKED", harm},
        {"DAMAGED", harm},
        {"DESTROYED", harm},
        {"DESTROYED", {Take("INACTIVE", Unit, 0), byWeapon, attacker}},
        {"DESTROYED", {Take(Unit, 0), Take("OF", Faction, 1), Maybe("BY", Weapon, 2, Kind::Anything)}},
        {"CASUALTIES", {Take(Unit, 0), Take(Casualties, 1), attacker}},
        {"VISIBLE", {Take(Unit, 0), Maybe("OF", Faction, 2, Kind::Anyone), Maybe("BY", Unit, 1, Kind::Anything)}},
        {"RESEARCHED", research},
        {"TECH_AVAILABLE", research},
        {"GLOBALWAR"},
        {"NUCLEARATTACK",
         {Maybe("ON", Target, 0, Kind::Anyone, Clause::Written), Maybe("BY", Faction, 1, Kind::Anyone)}},
        {"CUSTOM", {Take(String, 0), Take(Binding, 1), Take(Binding, 2)}},
        {"CUSTOM_BOOL", {Take(Expression, 0), Take(Binding, 1), Take(Binding, 2)}},
        {"LAUNCHED", {Take(Weapon, 0), Maybe("AT", Unit, 1, Kind::Anything), Maybe("TARGET", Target, 2, Kind::Anyone)}},
        {"EXPLODED", {Take(Weapon, 0), Maybe("IN", Target, 1, Kind::Anyone), byFaction}},
        {"ORDERS", {Take("COMPLETED", Unit, 0)}},
        {"INACTIVE", unit},
        {"DEPLOYED", unit},
        {"BUILT", unit},
        {"BLOCKED"},
        {"BLOCKED", {Take(Unit, 0), Maybe("OF", Faction, 1, Kind::Anyone)}},
        {"POPULATION", {Maybe("OF", Faction, 1, Kind::Me, Clause::Written), Take("LESS", Integer, 0)}},
        {"LAUNCHED_HOSTED", hosting},
        {"BESIEGED", siege},
        {"DEOCCUPIED", siege},
        {"OCCUPIED", siege},
        {"REGION_OCCUPIED", regionTaken},
        {"REGION_INVADED", regionTaken},
        {"REGION_LIBERATED", regionLeft},
        {"REGION_DESTROYED", regionLeft},
        {"SURRENDERED", {Take(Faction, 0)}},
        {"BOARDED", hosting},
        {"WAR_STARTED", relation},
        {"CEASEFIRE", relation},
        {"ALLIANCE_FORMED", relation},
        {"GAME_FINISHED"},
        {"ASCENDING"},
        {"DESCENDING"},
    };
    return phrases;
}

// Indexed by ScriptAction, so the order is as binding as that of the events. The subject is what
// the statement is about, and the numbered slots are its parameters.
const std::vector<Phrase>& ActionPhrases() {
    using enum Operand;
    // Has no kind for its absence, so a statement without a duration keeps None in the slot, which
    // can be told from any written value.
    static const Clause duration = Maybe("DURATION|FOR", Expression, 0);
    static const std::vector<Clause> faction{Take(Faction, Subject)}, value{Take(Expression, Subject)},
        otherUnit{Take(Unit, 0)},
        missiles{Take("MISSILES", Weapon, Subject), Maybe("FOR", Faction, 0, Kind::Me, Clause::Written)},
        population{Take("POPULATION (FOR)", Faction, Subject)};
    // MOVE lists random twice so that it is understood before or after looped. The second stands
    // in square brackets and is therefore never written, which keeps the text to one form. Where a
    // name occurs twice, as with DISABLE and ENABLE, a search finds the entry that stands first,
    // here the one with MISSILES.
    static const std::vector<Phrase> phrases{
        {"DUMMY"},
        {"MISSION", {Take(Expression, Subject), Take(MissionChange, 0)}},
        {"EXECUTE"},
        {"EXECUTE"},
        {"ATTACKUNIT", {Take(Unit, Subject), Maybe("BY", Faction, 0)}},
        {"LIMITEDATTACK", faction},
        {"BLOCKATTACK", faction},
        {"ALLOWATTACK", faction},
        {"BLOCKINVASION", faction},
        {"ALLOWINVASION", faction},
        {"ATTACKFACTION", faction},
        {"STOPATTACK", faction},
        {"GLOBALATTACK"},
        {"INVASION", {Take(Target, Subject), Marker("CANCEL|STOP", 0, Kind::Cancel)}},
        {"DEFEND",
         {Marker("CITIES (OF)", 0, Kind::CityValue, Kind::Anything), Take(OneRegion, Subject),
          Maybe("FROM", Faction, 1, Kind::Anyone), Maybe("BORDER", Region, 2, Kind::Anything),
          Marker("CANCEL|STOP", 3, Kind::Cancel)}},
        {"MOVE",
         {Flag("random", ScriptValue::Random), Flag("looped|loop", ScriptValue::Looped),
          Flag("[random]", ScriptValue::Random), Take(Expression, 0)}},
        {"ATTACK", {Take(Unit, 0), Maybe("OF", Faction, 1, Kind::Anyone), Maybe("BY", Weapon, 2, Kind::Anything)}},
        {"DELETE", {Words("ORDERS")}},
        {"MAKE", {Words("VISIBLE"), Maybe("FOR", Faction, 0, Kind::Anyone, Clause::Written)}},
        {"BOARD", otherUnit},
        {"LAUNCH",
         {Take(Unit, 0), Maybe("AT", Unit, 1, Kind::Anything), Flag("ATTACK", ScriptValue::Attacking),
          Maybe("WITH", Weapon, 2, Kind::Anything)}},
        {"FOLLOW", otherUnit},
        {"WEAPON_USE", {Take(Weapon, 0), Take(WeaponUse, 1)}},
        {"WEAPON_SWITCH", {Take(Weapon, 0), Take(OnOrOff, 1), Marker("BY DEFAULT", 2, Kind::IntegerValue)}},
        {"THROW"},
        {"THROW"},
        {"MESSAGE"},
        {"SUSPEND"},
        {"RESUME"},
        {"AUTOATTACK"},
        {"IF"},
        {"SURRENDER"},
        {"DUMMY"},
        {"ASSIGN"},
        {"RETURN", value},
        {"FOREACH"},
        {"BREAK"},
        {"SELECT"},
        {"BUILD", {Take("[ANY]", Buildable, Subject), Maybe("X", Expression, 0)}},
        {"DECLARE", {Take("WAR", Faction, Subject)}},
        {"CREATE", {Take("ALLIANCE [WITH]", Faction, Subject)}},
        {"CEASEFIRE", {Take("WITH", Faction, Subject), duration}},
        {"PEACE", {Take("TREATY WITH", Faction, Subject), duration}},
        {"LEAVE", {Words("ALLIANCE")}},
        {"WHILE"},
        {"SETGAMESPEED", value},
        {"DISABLE", missiles},
        {"ENABLE", missiles},
        {"CLEAR", value},
        {"DISABLE"},
        {"ENABLE"},
        {"SHOW", population},
        {"HIDE", population},
    };
    return phrases;
}

// A name that is not found gives the size of the table, because the search then ends at end().
int FindPhrase(const std::vector<Phrase>& phrases, std::string_view name) {
    auto found = std::ranges::find_if(phrases, [&](const Phrase& phrase) { return EqualNoCase(phrase.name, name); });
    return int(found - phrases.begin());
}

// The text up to the separator, which is cut off with it.
std::string_view TakeUntil(std::string_view& text, char separator) {
    // Without a separator, find gives npos and the whole text is taken.
    std::string_view front = text.substr(0, text.find(separator));
    // The separator goes too, if there is one. "A B" loses two characters and leaves "B", but "BY"
    // has only two to lose, and removing a third would be undefined.
    text.remove_prefix(std::min(front.size() + 1, text.size()));
    return front;
}

}  // namespace

// There is no range check, so the number that FindEventType returns for an unknown name must not
// be passed on to here.
const Phrase& GetEventPhrase(ScriptEventType type) { return EventPhrases()[type]; }
const Phrase& GetActionPhrase(ScriptAction action) { return ActionPhrases()[size_t(action)]; }

// A search cannot reach the second of two equal names, so a hit on ScriptEventUnused is turned
// into ScriptEventBlocked. ScriptEventAttacked becomes ScriptEventDamaged, whose phrase has the
// same clauses, so both words lead to one event.
ScriptEventType FindEventType(std::string_view name) {
    auto type = ScriptEventType(FindPhrase(EventPhrases(), name));
    return type == ScriptEventUnused ? ScriptEventBlocked : type == ScriptEventAttacked ? ScriptEventDamaged : type;
}

ScriptAction FindAction(std::string_view name) { return ScriptAction(FindPhrase(ActionPhrases(), name)); }

// "POPULATION (FOR)" gives two words: the first is required, the second optional but written. The
// spellings are views into the text passed in, which must outlive the result; the literals of the
// tables do.
std::vector<ClauseWord> SplitClauseWords(std::string_view words) {
    std::vector<ClauseWord> split;
    while (!words.empty()) {
        std::string_view text = TakeUntil(words, ' ');
        ClauseWord& word = split.emplace_back();
        // Looks at the first character, so words must be parted by single spaces: a leading or
        // doubled one would give an empty piece.
        word.written = text[0] != '[';
        word.optional = text[0] == '[' || text[0] == '(';
        // Cuts off the first and last character, so brackets have to enclose the whole word, with
        // all its spellings.
        if (word.optional) text = text.substr(1, text.size() - 2);
        while (!text.empty()) word.spellings.push_back(TakeUntil(text, '|'));
    }
    return split;
}

// The bar binds closer than the space: "ANY|ANYTHING PRIMARY" is ANY or ANYTHING, followed by
// PRIMARY. Some entries begin like others, as ANYONE and ANYONE ELSE do, so a match of the first
// word does not yet settle the kind.
const char* GetKindWords(Kind kind) {
    static constexpr std::pair<Kind, const char*> table[] = {
        {Kind::Me, "ME|SELF"},
        {Kind::Anything, "ANYTHING"},
        {Kind::Anyone, "ANYONE"},
        {Kind::AnyoneElse, "ANYONE ELSE"},
        {Kind::AnyoneButAlly, "ANYONE BUT ALLY|ALLIES"},
        {Kind::AnyoneButPermanentAlly, "ANYONE BUT PERMANENT ALLY|ALLIES"},
        {Kind::Ally, "ALLY|ALLIES"},
        {Kind::PermanentAlly, "PERMANENT ALLY|ALLIES"},
        {Kind::AllyPlusMe, "ALLY|ALLIES PLUS ME"},
        {Kind::Enemy, "ENEMY"},
        {Kind::Neutral, "NEUTRAL"},
        {Kind::EnemyPlusNeutral, "ENEMY PLUS NEUTRAL"},
        {Kind::GenevaCategory, "GENEVA [CATEGORY]"},
        {Kind::AICategory, "AI_CATEGORY"},
        {Kind::AnyUnitType, "ANY"},
        {Kind::AllUnitType, "ALL"},
        {Kind::Aggressor, "AGGRESSOR"},
        {Kind::FileName, "FILE"},
        {Kind::Fail, "FAIL|FAILURE|FAILED"},
        {Kind::FailType1, "FAIL TYPE 1"},
        {Kind::FailType2, "FAIL TYPE 2"},
        {Kind::Success, "SUCCESS|SUCCEED|SUCCEEDED"},
        {Kind::FinalSuccess, "FINAL_SUCCESS"},
        {Kind::Unhide, "UNHIDE"},
        {Kind::Timer, "TIMER"},
        {Kind::Dim, "DIM"},
        {Kind::NoOK, "NoOK"},
        {Kind::WindowPosition, "Position"},
        {Kind::Justification, "Justify"},
        {Kind::Portrait, "Portrait"},
        {Kind::Globally, "GLOBALLY"},
        {Kind::Production, "PRODUCTION|CONSTRUCTION"},
        {Kind::Science, "SCIENCE|RESEARCH"},
        {Kind::Espionage, "ESPIONAGE"},
        {Kind::Diplomacy, "DIPLOMACY"},
        {Kind::Transport, "TRANSPORT"},
        {Kind::Cancel, "CANCEL"},
        {Kind::AnyPrimary, "ANY|ANYTHING PRIMARY"},
        {Kind::AnySecondary, "ANY|ANYTHING SECONDARY"},
        {Kind::SetValue, "SET"},
        {Kind::Killed, "KILLED"},
        {Kind::Points, "POINTS"},
    };
    for (const auto& [known, words] : table)
        if (known == kind) return words;
    return "";
}

// SPECIAL combines three bits, so a value with EMP alone shares a bit with it without being all of
// it. The table is static, which keeps the returned span valid.
std::span<const WeaponClassName> GetWeaponClassNames() {
    static constexpr WeaponClassName names[] = {
        {"NUKE|NUCLEAR", ScriptValue::Nuclear},
        {"CHEMICAL|CHEM", ScriptValue::Chemical},
        {"BIOLOGICAL|BIO", ScriptValue::Biological},
        {"EMP", ScriptValue::EMP},
        {"MASS (DESTRUCTION)", ScriptValue::MassDestruction},
        {"SPECIAL", ScriptValue::Chemical | ScriptValue::Biological | ScriptValue::EMP},
    };
    return names;
}

void RegisterScriptKeywords(Parser& reader) {
    // Repeated names make the order matter. Events go upwards, so the last DESTROYED is added
    // after the others; actions go downwards, so the first DISABLE is added after the second.
    // MISSION and CEASEFIRE are in both tables and are added as actions after they were added as
    // events.
    for (int type = 0; type < ScriptEventTypeCount; type++) reader.AddConstant(EventPhrases()[type].name, type);
    for (int action = int(ScriptAction::Count) - 1; action >= 0; action--)
        reader.AddConstant(ActionPhrases()[action].name, action);
    RegisterAIPlacementNames(reader);
    reader.SetCharacterClass('(', Parser::Single);
    reader.SetCharacterClass(')', Parser::Single);
    // With percent signs as blanks, a population limit may be written as 50% where the grammar
    // expects just an integer.
    reader.SetCharacterClass('%', Parser::Blank);
}
