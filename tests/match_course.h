/*
 * Turns a running match into chapters of text and counts, and compares them with a course that is
 * already known. Two streams meet in m_known: world events, whose handlers reach the present
 * MatchCourse through a static pointer, and what Look gathers after each frame from the match
 * record, the journal and the music. When a minute of game time is over, Look also tells how
 * nations, scripts, units and achievements stand, and opens the next chapter. The world and its
 * map must be there before a MatchCourse is made. Compare comes last, since it tells the final
 * state and stops listening.
 */
#pragma once

#include <array>
#include <map>
#include <string>

#include "ai/diplomacy/strength.h"
#include "core/files/crc32.h"
#include "core/files/file.h"
#include "core/files/folders.h"
#include "known_course.h"
#include "match_record.h"
#include "net/messages/kinds.h"
#include "net/network_session.h"
#include "online/achievement_conditions.h"
#include "players/economy/statistics.h"
#include "players/land/region_statistics.h"
#include "players/offers.h"
#include "players/votes.h"
#include "rules/achievement_names.h"
#include "rules/construction_items.h"
#include "rules/technologies/research.h"
#include "script/script_context.h"
#include "session/achievements.h"
#include "session/journal/log.h"
#include "session/music_queries.h"
#include "session/replay.h"
#include "session/view/refusals.h"
#include "state/map/city.h"
#include "state/world_events.h"
#include "state_in_words.h"
#include "units/combat/firing.h"
#include "units/combat/weapon_choice.h"
#include "units/contacts/contacts.h"
#include "units/orders/forms.h"
#include "world_digest.h"

// Writes down what happens in a match, minute by minute, for one who knows its course. One at a time.
class MatchCourse {
  public:
    // In ticks of the world, so the length of a chapter depends neither on frames nor on the
    // clock.
    static constexpr int64_t Minute = 3600;

    // The members are built first, and m_record notes the owners of the regions then, so the map
    // must be loaded. Continue opens the first chapter, which takes the first events.
    explicit MatchCourse(const std::string& name) : m_known("course/" + name) {
        ListenOnce();
        m_listening = this;
        Continue();
    }
    // The handlers stay registered when the object is gone; without this they would write into a
    // dead one.
    ~MatchCourse() { m_listening = nullptr; }

    // After every frame.
    void Look() {
        m_record.Look();
        // Takes the events out of the record, so that the next frame doesn't tell them again.
        for (const MatchRecord::Event& event : std::exchange(m_record.events, {})) m_known.Say(event.text);
        ReadJournal();
        ListenToMusic();
        // A frame may step over the end of a minute. If it goes from tick 3590 to 3605, the state
        // is told at 3605, still in the chapter of minute 1, and Continue then sets the end to
        // 7200.
        if (referenceWorld->tick < m_end) return;
        TellHowThingsStand();
        Continue();
    }
    // What follows is told in chapters of that name.
    void GoOnAs(const std::string& name) { EndRecording(name); }
    // What a save tells, by the first words of its lines.
    void ReadSave(const std::string& name) {
        // Closes the recording first, so that the lines of the save get a chapter of their own.
        EndRecording("loaded again");
        m_known.Begin("the save");
        std::map<std::string, std::pair<int, uint32_t>> lines;
        std::ifstream file(UserPath(name.c_str()));
        for (std::string line; std::getline(file, line);) {
            // Skips indentation and opening braces, so a tab, a brace and "Unit 5" go under
            // "Unit". A line with nothing else is left out.
            const size_t start = line.find_first_not_of(" \t{");
            if (start == line.npos) continue;
            // A new word starts with count and sum at zero. If no blank follows the word, the
            // length is huge and substr stops at the end of the line.
            auto& [count, sum] = lines[line.substr(start, line.find_first_of(" \t", start) - start)];
            count++;
            // The sum runs on over the lines of one word, so their order among themselves matters,
            // but not how they are mixed with other words.
            UpdateCrc32(line.data(), line.size(), sum);
        }
        std::string text = "keeps:";
        for (const auto& [word, what] : lines) {
            // Leaves out what begins with a number, a closing brace or another sign.
            if (!std::isalpha(word[0])) continue;
            char sum[32];
            // Only the lower 16 bits are told: three lines with the sum 0x1234abcd read "3/abcd,".
            std::snprintf(sum, sizeof sum, "/%04x,", what.second & 0xFFFF);
            text += " " + word + " " + std::to_string(what.first) + sum;
        }
        m_known.Say(text);
    }
    // The state is told here unless that was already done in this tick, or it would stand there
    // twice. TellSums goes back to a minute's chapter at its end, so the messages need a Begin of
    // their own. Listening stops before the comparison, so that no event is added to a finished
    // course.
    void Compare() {
        if (m_told != referenceWorld->tick) TellHowThingsStand();
        TellSums("in the end");
        m_known.Begin("messages in the end");
        TellMessages();
        m_listening = nullptr;
        m_known.Compare();
    }

    // What is different now in all that can be counted. The course goes on behind it.
    void TellSums(const std::string& when) {
        m_known.Begin("all " + when);
        m_state.Tell(m_known);
        Continue();
    }

  private:
    // The new name is set last: the Continue within TellSums still uses the old one, and the next
    // Continue is the first to use the new.
    void EndRecording(const std::string& next) {
        if (m_told != referenceWorld->tick) TellHowThingsStand();
        TellSums("before it is " + next);
        m_known.Begin("before it is " + next);
        TellMessages();
        m_chapter = next + ", minute ";
    }
    // Goes to the next full minute, and a whole one further if the tick is on the border: tick
    // 7199 gives the end 7200 and minute 2, tick 7200 gives 10800 and minute 3.
    void Continue() {
        m_end = (referenceWorld->tick / Minute + 1) * Minute;
        m_known.Begin(m_chapter + std::to_string(m_end / Minute));
    }

    // ---- What happens ----

    static std::string NameOf(int player) {
        // Events and LocalPlayer can bring numbers outside the table, such as -1, so the range is
        // checked before the lookup.
        return player >= 0 && player < PlayerCount ? PlayerTable[player].Id : "nobody";
    }
    // Missiles are units too, and go by their missile type. The reference is to the name in the
    // type, so it doesn't hang on the unit.
    static const std::string& NameOf(const Unit& unit) {
        return unit.MissileType ? unit.MissileType->Name : unit.Type->Name;
    }

    // Counts it, in whichever world it happens.
    static void Note(int player, const char* what, const std::string& about, int64_t times = 1) {
        // The handlers capture nothing and serve one course after another, hence the static
        // pointer. Without a listener the event is dropped.
        if (m_listening) m_listening->m_known.Count(NameOf(player) + " " + what, about, times);
    }
    static void NoteUnit(const char* what, const Unit& unit) { Note(unit.Owner, what, NameOf(unit)); }

    static void ListenOnce() {
        // A static local is set once in a program, so a second MatchCourse doesn't register the
        // handlers again and get each event twice. The comma expression is there to run both
        // calls.
        static const bool listening = (ListenToForces(), ListenToNations(), true);
        (void)listening;
    }

    static void ListenToForces() {
        WorldEvents& events = Happened;
        events.unitCreated.Tell([](const Unit& unit) { NoteUnit("gets", unit); });
        // Reads as old to new only while the unit still has its old type, so the event has to come
        // before the change.
        events.unitChangesType.Tell([](const Unit& unit, const UnitType& type) {
            Note(unit.Owner, "changes", unit.Type->Name + " to " + type.Name);
        });
        events.guestLaunched.Tell([](const Unit&, const Unit& guest) { NoteUnit("launches", guest); });
        events.unitSeen.Tell([](const Unit& unit, bool trace) {
            Note(LocalPlayer, trace ? "has a trace of" : "sees", NameOf(unit.Owner) + "'s " + NameOf(unit));
        });
        events.ordersCompleted.Tell([](const Unit& unit) { NoteUnit("has carried out orders", unit); });
        events.missileFired.Tell([](const Unit& missile, const Unit* target) {
            Note(missile.Owner, "fires", NameOf(missile) + " at " + (target ? NameOf(*target) : "a place"));
        });
        events.unitLost.Tell([](const Unit& unit) { NoteUnit("loses", unit); });
        events.unitResponded.Tell([](const Unit& unit, int) { NoteUnit("gets an answer from", unit); });
        events.blast.Tell(
            [](const StrikeFacts& strike, bool, int land) { Note(strike.attacker, "strikes land of", NameOf(land)); });
        events.unitKilled.Tell([](const StrikeFacts& strike, const Unit& unit) {
            Note(strike.attacker, "destroys", NameOf(unit.Owner) + "'s " + NameOf(unit));
        });
        // The number of people is passed as the count, so a strike that kills 300 weighs 300 and
        // not one.
        events.peopleKilled.Tell([](const StrikeFacts& strike, const Unit& city, int people) {
            Note(strike.attacker, "kills people of", NameOf(city.Owner), people);
        });
        events.peopleDiedLater.Tell([](int attacker, const ExplosionType*, int people) {
            Note(attacker, "kills people later,", "in all", people);
        });
        events.massacreReported.Tell([](const Unit&, int player) { Note(player, "hears of", "a massacre"); });
        events.regionChangesHands.Tell([](const Region& region, int from, bool ceded) {
            Note(from, ceded ? "cedes" : "loses land,", region.Name);
        });
        events.warheadsSpent.Tell([](const Unit& launcher, const Unit& missile, int warheads) {
            // Without the condition, a launch that spends nothing would be passed on with a count
            // of zero.
            if (warheads > 0) Note(launcher.Owner, "spends warheads of", NameOf(missile), warheads);
        });
        events.allyStruck.Tell([](int attacker, int victim) { Note(attacker, "strikes his ally", NameOf(victim)); });
        events.regionInvaded.Tell([](int owner) { Note(owner, "is", "invaded"); });
        // This event names no player, so it is put down to the local one, as are radiation and
        // pollution below.
        events.warheadsAreComing.Tell([] { Note(LocalPlayer, "is warned of", "warheads"); });
        events.radiationRose.Tell([] { Note(LocalPlayer, "hears of", "radiation"); });
        events.worldPolluted.Tell([] { Note(LocalPlayer, "hears of", "a polluted world"); });
        events.ownUnitDeployed.Tell([](Unit& unit) { NoteUnit("deploys", unit); });
        events.cityBesieged.Tell([](const Unit& city) { Note(city.Owner, "has a city besieged,", CityName(city)); });
        events.cityTaken.Tell([](const Unit& city) { Note(city.Owner, "has a city occupied,", CityName(city)); });
    }
    static std::string CityName(const Unit& unit) { return GetDisplayName(unit); }

    static void ListenToNations() {
        WorldEvents& events = Happened;
        events.relationChanges.Tell([](int relation, int player, int other) {
            constexpr const char* Relations[] = {"war", "peace", "partnership", "alliance", "no alliance"};
            // Relations beyond AllianceIsLeft share its word, which keeps the index from going
            // past that entry. The brackets make a string first, since two plain literals can't be
            // added.
            Note(player, "has now", Relations[std::min(relation, AllianceIsLeft)] + (" with " + NameOf(other)));
        });
        events.agreementMade.Tell([](int kind, int player, int other) {
            Note(player, "agrees on kind", std::to_string(kind) + " with " + NameOf(other));
        });
        events.agreementEnds.Tell([](int kind, int player, int other) {
            Note(player, "ends kind", std::to_string(kind) + " with " + NameOf(other));
        });
        // The amount is left out; what counts is how often a payer changes it for a receiver.
        events.contributionChanges.Tell([](int payer, int receiver, float) { Note(payer, "pays", NameOf(receiver)); });
        events.knowledgeTraded.Tell([](int giver, int taker) { Note(giver, "teaches", NameOf(taker)); });
        events.offerMade.Tell([](const DiplomaticOffer& offer) { NoteOffer("offers", offer); });
        events.offerAnswered.Tell([](const DiplomaticOffer& offer) {
            // Indexed by offer.State without a check, so each state needs its word at its own
            // place: state 2 reads "is refused". A new state needs a new entry.
            constexpr const char* Answers[] = {"keeps open", "gets", "is refused", "takes back", "", "is answered"};
            NoteOffer(Answers[offer.State], offer);
        });
        events.voteBegan.Tell([](const DiplomaticVote& vote) { Note(vote.proposer, "begins a vote,", KindOf(vote)); });
        events.voteConcluded.Tell([](const DiplomaticVote& vote) {
            Note(vote.proposer, vote.passed ? "wins a vote," : "loses a vote,", KindOf(vote));
        });
        events.voteCast.Tell([](int player, bool agrees) { Note(player, "votes", agrees ? "yes" : "no"); });
        events.alertChanged.Tell([](int player, int level) { Note(player, "is at alert", std::to_string(level)); });
        events.contributionEnds.Tell([](int payer, int receiver) { Note(payer, "pays no longer", NameOf(receiver)); });
        events.partnershipBegan.Tell([](int player, int other) { Note(player, "is a partner of", NameOf(other)); });
        events.partnershipBroken.Tell([](int player, int other) { Note(player, "leaves his partner", NameOf(other)); });
        events.timeProlonged.Tell([] { Note(LocalPlayer, "hears of", "a longer time"); });
        events.missilesOrdered.Tell([] { Note(LocalPlayer, "is told of", "ordered missiles"); });
        events.journalSounds.Tell(
            [](EventCode& code) { Note(LocalPlayer, "hears sound", std::to_string(code.sound)); });
        events.sideGivenUp.Tell([](int player) { Note(player, "is", "given up"); });
        events.sideSurrendered.Tell([](int player) { Note(player, "has", "surrendered"); });
        events.technologyBecameAvailable.Tell(
            [](const Technology& technology) { Note(LocalPlayer, "may research", technology.name); });
        events.scriptSpeaks.Tell([](const ScriptMessage& message) { Note(LocalPlayer, "is told", message.text); });
        // The medal is also passed as the count, so medal 2 weighs 2.
        events.scenarioWon.Tell(
            [](const std::string& next, int medal) { Note(LocalPlayer, "goes on to", next + ", medal", medal); });
        events.journalPauses.Tell([](const Unit*) { Note(LocalPlayer, "is", "stopped by the journal"); });
    }
    // A counter offer of A and B for C reads "in return A B for C with" and the other side's name.
    // Items keep their order, so the same ones in another order make another text.
    static void NoteOffer(const char* what, const DiplomaticOffer& offer) {
        std::string text = offer.IsCounterOffer ? "in return " : "";
        for (const OfferItem& item : offer.Offers) text += std::string(OfferItemNames[item.type]) + " ";
        if (!offer.Requests.empty()) text += "for ";
        for (const OfferItem& item : offer.Requests) text += std::string(OfferItemNames[item.type]) + " ";
        Note(offer.OfferingSide, what, text + "with " + NameOf(offer.ReceivingSide));
    }
    static std::string KindOf(const DiplomaticVote& vote) { return "kind " + std::to_string(vote.type); }

    // Its newest entries stand in front, and like ones are joined.
    void ReadJournal() {
        // An empty log has no front to read. If the newest text is the one from last time, there
        // is nothing new to walk through.
        if (EventLog.empty() || EventLog.front().text == m_lastEntry) return;
        for (const EventLogEntry& entry : EventLog) {
            // The walk goes back in time to the entry that was newest before. Should that one be
            // gone, the tick ends it: at tick 500, entries older than 499 aren't counted, or the
            // whole log would be told again.
            if (entry.text == m_lastEntry || entry.tick < referenceWorld->tick - 1) break;
            m_known.Count("the journal says", entry.text);
        }
        m_lastEntry = EventLog.front().text;
    }

    void ListenToMusic() {
        if (LocalPlayer < 0) return;
        // Counted at each Look, so the number is one of frames, and both kinds may hold in the
        // same frame.
        if (IsWarNearLocalPlayer()) m_known.Count("music of", "war");
        if (IsStrikeUnderWay()) m_known.Count("music of", "a strike");
    }

    // ---- How things stand ----

    void TellHowThingsStand() {
        // By this tick, Compare and EndRecording see that the state is already told.
        m_told = referenceWorld->tick;
        for (int player = 0; player < PlayerCount; player++)
            if (PlayerTable[player].Active) TellOfNation(player);
        for (int player = 0; player < PlayerCount; player++) TellScript(player);
        TellOwnUnits();
        TellAchievements();
        std::string sums = "state:" + SumStatistics();
        for (auto extent : {WorldDigest::OfGame, WorldDigest::InDetail})
            for (const auto& [topic, sum] : WorldDigest(*referenceWorld, extent).Summarise()) {
                // Of the game's digest each topic is told, of the detailed one only these three.
                if (extent == WorldDigest::InDetail && topic != "movement" && topic != "wishes" && topic != "knowledge")
                    continue;
                char text[64];
                std::snprintf(text, sizeof text, " %s %04x,", topic.c_str(), sum & 0xFFFF);
                sums += text;
            }
        // SumStatistics ends in a comma, as does each topic, so there is one to take off even if
        // no topic follows.
        sums.pop_back();
        m_known.SayLast(sums);
    }

    void TellOfNation(int player) {
        const Player& nation = PlayerTable[player];
        const PlayerWorldState& state = referenceWorld->players[player];
        const std::string subject = NameOf(player) + " has";
        // Values are rounded to whole numbers, so a difference that rounding swallows doesn't
        // show.
        const auto tell = [&](const char* what, double value) { m_known.Count(subject, what, std::llround(value)); };
        tell("score", nation.Score);
        tell("thousand people", double(state.population) / 1000);
        tell("regions", double(std::ranges::count(CurrentMap->Regions, player, [](auto& r) { return r->Owner; })));
        tell("units", double(std::ranges::count(referenceWorld->units, player, [](auto& n) { return n.unit->Owner; })));
        // A rate is for one tick, and an hour has 60 * 3600 = 216000 of them: 0.001 gives 216
        // points.
        tell("points an hour for production", state.productionRate * 60 * Minute);
        tell("for science", state.scienceRate * 60 * Minute);
        tell("for espionage", state.espionageRate * 60 * Minute);
        tell("kills", double(nation.Stats.kills));
        tell("warheads", nation.Stats.warheads);
        // The insert makes sure that a technology is told once for each player. It stands before
        // the test of m_end on purpose: at the end of the first minute, what is known by then goes
        // into the set without being told, and only later research is news. This needs the m_end
        // of the chapter that is closing, so Continue must come afterwards.
        for (const Technology* technology : Technologies.all)
            if (technology->points > 0 && IsTechnologyResearched(*technology, player) &&
                m_researched[player].insert(technology).second && m_end > Minute)
                m_known.Count(NameOf(player) + " researches", technology->name);
        int reserve = 0;
        for (const UnitTypeCountNode& stock : state.AvailableUnits) reserve += stock.count;
        tell("in reserve", reserve);
        for (int other = 0; other < PlayerCount; other++) {
            if (other == player || !PlayerTable[other].Active) continue;
            constexpr const char* Kinds[] = {" is as strong", " can strike"};
            // The logarithm tells ratios and not amounts: strength 0 gives 0, 1 gives 100 and 3
            // gives 200. Small shifts between large strengths hardly move the number.
            for (int kind : {0, 1})
                m_known.Count(NameOf(player) + Kinds[kind], "against " + NameOf(other),
                              std::llround(100 * std::log2(1 + GetCachedStrength(player, other, kind))));
        }
    }

    // What it remembers.
    void TellScript(int player) {
        const ScriptContext* script = FindScriptContext(player);
        for (size_t i = 0; script && i < script->Defines.size(); i++) {
            // The variables' numbers begin with 1, the index with 0. A player without a script
            // doesn't get here, as the loop tests the pointer first.
            const ScriptVariable* variable = script->Variables.Find(int64_t(i) + 1);
            const ExprValue& value = variable->Value;
            const std::string subject = "the script of " + NameOf(player) + " says";
            // A text becomes part of the entry, a set gives its size and an integer its value. For
            // the other types a 1 is told, which shows only that the name is there.
            if (variable->Type() == ScriptVariableType::String)
                m_known.Count(subject, variable->Name + " " + value.text.c_str());
            else if (variable->Type() == ScriptVariableType::Set)
                m_known.Count(subject, "things in " + variable->Name, std::ssize(value.elements));
            else
                m_known.Count(subject, variable->Name, variable->Type() == ScriptVariableType::Int ? value.integer : 1);
        }
    }

    static std::string SumStatistics() {
        uint32_t sum = 0;
        for (int id = 0; id < RegionStatCount; id++)
            for (int index = 0; index < MaxPlayers; index++) {
                // Widened to 64 bits, so each value adds eight bytes to the sum. Places without a
                // player are included, and two players' values that change places alter the sum.
                const int64_t value = GetRegionStatValue(CurrentStatistics(), id, index);
                UpdateCrc32(&value, sizeof value, sum);
            }
        char text[32];
        std::snprintf(text, sizeof text, " statistics %04x,", sum & 0xFFFF);
        return text;
    }

    // What their panels say.
    void TellOwnUnits() {
        if (LocalPlayer < 0) return;
        UpdateCoverageRequirements();
        for (const UnitNode& node : referenceWorld->units) {
            const Unit& unit = *node.unit;
            if (unit.Owner != LocalPlayer || !IsOperational(unit)) continue;
            const std::string subject = "the panel of " + unit.Type->Name + " says";
            // A hint that leaves this alone is told with -1, as in "hint 3/-1".
            int32_t warning = -1;
            const int hint = GetStatusHint(unit, warning);
            if (hint >= 0) m_known.Count(subject, "hint " + std::to_string(hint) + "/" + std::to_string(warning));
            if (std::string wait = ExplainWait(unit); !wait.empty()) m_known.Count(subject, wait);
            // One time is needed for each order, as the two lists are walked side by side.
            const std::vector<int64_t> times = EstimateOrderTimes(unit, unit.CurrentOrder);
            auto ticks = times.begin();
            UnitType* form = unit.Type;
            Color color;
            for (const UnitOrder& order : unit.CurrentOrder) {
                // The step to the next time is taken even if the text is empty, or later orders
                // would get the times of others. The form is kept from one order to the next.
                const std::string text = DescribeOrder(order, color, form, unit, *ticks++);
                if (!text.empty()) m_known.Count(subject, text);
            }
        }
    }

    // What the local player has earned, or is about to.
    void TellAchievements() {
        {
            // The inner block ends the life of this file before it is opened again for reading
            // below. If it can't be written, nothing is told of achievements, neither earned nor
            // about to be.
            FileStruct file;
            if (!file.Open(UserPath("earned.txt").c_str(), "wt")) return;
            WriteAchievementSection(file);
        }
        for (int i = 0; i < AchievementCount; i++)
            if (IsAchievementConditionMet(i, LocalPlayer))
                m_known.Count("would earn", "achievement " + std::to_string(i));
        std::ifstream file(UserPath("earned.txt"));
        // Cuts off the remark behind the entry: "Ach 5 // text" is told as "Ach 5". A line without
        // a remark is kept whole.
        for (std::string line; std::getline(file, line);)
            if (line.starts_with("Ach")) m_known.Count("earns", line.substr(0, line.find(" //")));
    }

    // Whatever was decided was sent, and other programs read these bytes.
    void TellMessages() {
        if (!Session.replayRecorder) return;
        std::map<std::string, uint32_t> sums;
        for (const ReplayBlock& block : Session.replayRecorder->blocks) {
            // The first byte of a block says which kind it is. Blocks of no known kind are neither
            // counted nor summed.
            const MessageKind* kind = FindMessageKind(block.data[0]);
            if (!kind) continue;
            m_known.Count("messages", kind->name);
            UpdateCrc32(block.data.data(), block.data.size(), sums[kind->name]);
        }
        // The sum takes the place of a count. It runs over the blocks of one name in the order of
        // recording, so a changed byte or order can show even if the number of messages is the
        // same.
        for (const auto& [name, sum] : sums) m_known.Count("sums of their bytes", name, sum & 0xFFFF);
    }

    static inline MatchCourse* m_listening = nullptr;
    KnownCourse m_known;
    MatchRecord m_record;
    StateInWords m_state;
    // No tick is -1, so the first question whether the state is already told gets a no.
    int64_t m_end = 0, m_told = -1;
    std::string m_lastEntry, m_chapter = "minute ";
    // Kept from chapter to chapter, for each player, so that research is told in the minute in
    // which it is first seen.
    std::array<std::set<const Technology*>, MaxPlayers> m_researched;
};
