/*
 * Gives random but repeatable commands for one side and checks each against what becomes of it in
 * the reference world. Act runs once a frame: it first judges the commands under watch and then
 * may try new ones. A command method sends its request and returns an Effect, whose counting
 * function Watch asks again in every frame until the time is up. Many of these functions search
 * the blocks of the replay recorder, so a recorder must exist before commands are given. Where a
 * command may rightly come to nothing, the reason for that counts as its effect.
 */
#pragma once

#include <functional>
#include <list>
#include <random>
#include <string>

#include <allegro5/keycodes.h>

#include "core/memory/bit_stream.h"
#include "hud/economy/research_queue.h"
#include "hud/game_hud.h"
#include "hud/hud_parts.h"
#include "net/messages/kinds.h"
#include "net/network_session.h"
#include "net/senders.h"
#include "players/economy/production.h"
#include "players/offers.h"
#include "players/player_status.h"
#include "players/votes.h"
#include "rules/construction_items.h"
#include "rules/technologies/research.h"
#include "rules/units/availability.h"
#include "rules/units/hosting.h"
#include "rules/units/unit_type.h"
#include "seams/units.h"
#include "session/game_speed.h"
#include "session/replay.h"
#include "state/map/city.h"
#include "state/map/map_struct.h"
#include "state/units/unit_lookup.h"
#include "state/world_state.h"
#include "ui/input.h"
#include "unit_commander.h"
#include "units/orders/new_orders.h"
#include "units/placement.h"
#include "units/unit_life.h"
#include "units/unit_placing.h"
#include "units/unit_queries.h"

// Leads the local player's side. At seeded moments he gives a command, and watches that it takes effect exactly once.
class ScriptedPerson {
  public:
    static constexpr char Gift[] = "Infantry";  // what he accepts from a computer player, two or more at a time

    // Who takes the place of an earlier one says from which frame on; names tell the frame.
    explicit ScriptedPerson(unsigned seed, int64_t firstFrame = 0)
        : m_side(LocalPlayer), m_random(seed * 16 + LocalPlayer), m_frame(firstFrame), m_units(m_random()) {}

    // Only commands that found something to do are counted. A pause raises both numbers.
    int commands = 0, pauses = 0;
    std::string complaint;  // the first one

    // While the head world is ahead, as in the game loop.
    void Act() {
        // Frames are counted and watches run out even when there is no local player any more; only
        // new commands stop then.
        m_frame++;
        Watch();
        if (LocalPlayer < 0) return;
        // Resuming and speeding up have their own draws, outside the table below, so that neither
        // a pause nor a slow game lasts for long.
        if (IsPlayerPausing(m_side) && OneIn(12)) Try(&ScriptedPerson::Resume);
        if (TheSpeedDial->speeds[m_side] != SpeedDial::Steps && OneIn(40)) Try(&ScriptedPerson::SpeedUp);
        using Person = ScriptedPerson;
        // Every draw shifts all later ones, so a new entry here, or one more OneIn anywhere, gives
        // each seed a different course.
        constexpr Command Commands[] = {&Person::Build,        &Person::EditBuilding, &Person::Research,
                                        &Person::EditResearch, &Person::ShareOutput,  &Person::Rename,
                                        &Person::Place,        &Person::Order,        &Person::MakeOffer,
                                        &Person::AcceptGift,   &Person::StartAVote,   &Person::CastAVote};
        // Pauses come right before and behind other commands.
        if (!OneIn(IsPlayerPausing(-1) ? 3 : 6)) return;
        // One frame in six gets this far while nobody pauses, so this pause is tried about once in
        // 480 frames.
        if (OneIn(80)) Try(&Person::Pause);
        Try(Commands[m_random() % std::size(Commands)]);
        // What the unit commander does isn't entered among the watched commands.
        if (OneIn(2)) m_units.Act();
        if (OneIn(80)) Try(&Person::Pause);
        if (OneIn(120)) Try(&Person::SlowDown);
    }

  private:
    // Counted in frames and not in ticks, so that a watch also ends while a pause holds the tick.
    static constexpr int WatchedFrames = 100;

    struct Effect {
        std::string what;
        std::function<int()> count;  // how often it has happened
        // An empty effect means that there was nothing to do; Try then neither watches nor counts
        // the command.
        explicit operator bool() const { return bool(count); }
    };
    using Command = Effect (ScriptedPerson::*)();
    struct Watched {
        Command command;
        Effect effect;
        // The tick only serves the complaint; the last frame decides when the watch ends.
        int64_t tick, lastFrame;
        // Has to be remembered, because a count can fall back to zero, as when an ordered item is
        // built and leaves the queue.
        bool seen = false;
    };

    bool OneIn(unsigned n) { return m_random() % n == 0; }
    // An empty list gives a default value, which is null for pointers, and uses up no random
    // number.
    template <class T>
    T Pick(const std::vector<T>& choices) {
        return choices.empty() ? T() : choices[m_random() % choices.size()];
    }
    PlayerWorldState& Own() const { return referenceWorld->players[m_side]; }

    // One of a kind at a time.
    void Try(Command command) {
        // The same method is refused until its earlier watch has ended. Otherwise two pauses, for
        // example, would each count the other's message and both look as if they had happened
        // twice.
        if (std::ranges::count(m_watched, command, &Watched::command)) return;
        if (Effect effect = (this->*command)()) {
            m_watched.push_back({command, effect, referenceWorld->tick, m_frame + WatchedFrames});
            commands++;
        }
    }

    void Watch() {
        m_watched.remove_if([&](Watched& watched) {
            const int count = watched.effect.count();
            const bool over = m_frame >= watched.lastFrame;
            watched.seen |= count > 0;
            // Too many is wrong at once, too few only at the end: a command from frame 50 has
            // until frame 150. Later complaints are dropped, as they may merely follow from the
            // first.
            if (complaint.empty() && LocalPlayer >= 0 && (count > 1 || (over && !watched.seen)))
                complaint = watched.effect.what + " at tick " + std::to_string(watched.tick) + " took effect " +
                            std::to_string(count) + " times";
            // The watch goes on for its full time even after the effect was seen, so that a late
            // repetition is still caught.
            return over;
        });
    }

    // Counts the messages of a kind that the reference world applies from now on, if their payload is such.
    static std::function<int()> Applied(GameMessageId id, std::function<bool(BitStream&)> test) {
        // The returned function keeps this reference, so the recorder must stay the same for as
        // long as a watch is open.
        const auto& blocks = Session.replayRecorder->blocks;
        // Counting starts behind the blocks that exist now. Callers must therefore ask for this
        // function before they send their request, or its message could be missed.
        return [&blocks, id, test, next = blocks.size(), found = std::vector<size_t>()]() mutable {
            for (; next < blocks.size(); next++) {
                if (blocks[next].data[0] != id) continue;
                BitStream payload(blocks[next].data.data(), blocks[next].data.size());
                payload.SetReadPosition(72);
                if (test(payload)) found.push_back(next);
            }
            // The finds are kept and their ticks looked at anew in each call, since a block can be
            // recorded first and applied later.
            return int(
                std::ranges::count_if(found, [&](size_t i) { return blocks[i].tick != ReplayBlock::NotApplied; }));
        };
    }
    // Each read moves the stream on, so a test must read the fields in the order in which they
    // were written. The && between two reads guarantees that order.
    static uint32_t Word(BitStream& stream) {
        uint32_t word = 0;
        return stream.ReadUInt32(word), word;
    }
    static int Byte(BitStream& stream) {
        uint8_t byte = 0;
        return stream.ReadByte(byte), byte;
    }
    // Only for messages whose payload begins with the player.
    std::function<int()> AppliedForMe(GameMessageId id) const {
        return Applied(id, [side = m_side](BitStream& payload) { return Byte(payload) == side; });
    }

    // Side and frame together make the name unique, which Place relies on to find its unit again.
    std::string NewName() { return "Name " + std::to_string(m_side) + "/" + std::to_string(m_frame) + "\\"; }
    City* PickCity(bool own) {
        std::vector<City*> cities;
        for (const auto& city : CurrentMap->Cities)
            if (!own || city->Owner == m_side) cities.push_back(city.get());
        return Pick(cities);
    }
    // There is no second draw if the first hits a player who is inactive or human; the caller has
    // to deal with -1.
    int PickComputerPlayer() {
        const int player = int(m_random() % PlayerCount);
        return PlayerTable[player].Active && PlayerTable[player].AI ? player : -1;
    }

    // ---- The commands ----

    // A click acts on what the last drawing has noted under the mouse. Shift or Alt may be held.
    void Click(auto&& noteWhatIsUnderTheMouse, int heldKey = 0) {
        // A fresh HUD for each click, so nothing noted for an earlier one can be hit.
        GameHud hud;
        noteWhatIsUnderTheMouse(hud);
        Input.keyDownTick[heldKey] = heldKey != 0;
        HandleEconomyClick(hud);
        // The key is let go again, or later clicks would find it held. Without a key, entry 0 is
        // merely set to 0 twice.
        Input.keyDownTick[heldKey] = 0;
    }
    int ShiftOrNothing() { return OneIn(2) ? ALLEGRO_KEY_LSHIFT : 0; }

    Effect Build() {
        const auto isPossible = [side = m_side](const UnitType& type) {
            return IsAvailableToPlayer(type, side) && GetRemainingBuildCount(type, side) > 0;
        };
        std::vector<UnitType*> types;
        // Types that are in the queue already are left out, so that a matching item found later
        // comes from this order.
        for (UnitType* type : UnitTypes())
            if (!type->CompanionMissile && isPossible(*type) && !IsInConstructionQueue(*referenceWorld, m_side, type))
                types.push_back(type);
        UnitType* type = Pick(types);
        if (!type) return {};
        auto isOrdered = [type](const ConstructionItem& item) { return item.unitType == type && !item.hold; };
        // What is cheap may be there and built between two looks.
        auto applied = Applied(ID_CONSTRUCTION_QUEUE, [this, isOrdered](BitStream& payload) {
            uint16_t items = 0;
            // A flag and the number of items stand before the player and have to be read to get
            // there.
            payload.ReadBit(), payload.ReadUInt16(items);
            bool found = false;
            for (bool isMine = Byte(payload) == m_side; isMine && items > 0; items--) {
                ConstructionItem item;
                found |= ReadConstructionItemStream(item, payload) && isOrdered(item);
            }
            return found;
        });
        // His carriers order by themselves what they lack.
        const bool isForCarriers =
            std::ranges::any_of(UnitTypes(), [type](UnitType* host) { return HostsTypeNested(*host, *type); });
        Click([&](GameHud& hud) { hud.production.hoveredType = type; }, ShiftOrNothing());
        return {"the order for a " + type->Name, [this, type, isPossible, isOrdered, applied, isForCarriers]() mutable {
                    // The largest of three signs counts: items in the queue now, a message that
                    // carried the order, and a type that can't be built any more. Two such items
                    // in the queue make a complaint, unless a carrier could have ordered one.
                    // Messages count as one at most, because the same item may be sent again with
                    // each change of the queue.
                    int ordered = int(std::ranges::count_if(Own().Construction, isOrdered));
                    if (isForCarriers) ordered = std::min(ordered, 1);
                    // It may be banned before the host hears of it.
                    return std::max({ordered, std::min(applied(), 1), int(!isPossible(*type))});
                }};
    }

    Effect EditBuilding() {
        std::vector<int> ids;
        for (const ConstructionItem& item : Own().Construction) ids.push_back(item.id);
        if (ids.empty()) return {};
        // Any queue message of this side will do, whichever item it is about. Build sends the same
        // kind, hence the limit to one.
        auto applied = Applied(ID_CONSTRUCTION_QUEUE, [this](BitStream& payload) {
            uint16_t items = 0;
            payload.ReadBit(), payload.ReadUInt16(items);
            return Byte(payload) == m_side;
        });
        Click([&](GameHud& hud) { hud.production.hoveredItem = Pick(ids); }, ShiftOrNothing());
        return {"the change of what is built", [applied]() mutable { return std::min(applied(), 1); }};
    }

    Effect Research() {
        std::vector<Technology*> open;
        // Only technologies that are still open to this side and not yet chosen are offered for
        // the click.
        for (Technology* technology : Technologies.all)
            if (technology->points > 0 && !IsTechnologyResearched(*technology, m_side) &&
                !BannedInCurrentWorld(*technology) && !std::ranges::count(Own().CurrentResearch, technology))
                open.push_back(technology);
        Technology* technology = Pick(open);
        if (!technology) return {};
        return ClickResearch([&](GameHud& hud) { hud.research.hovered = technology; });
    }
    Effect EditResearch() {
        const TechnologyList queue = ExpandResearchQueue(Own().CurrentResearch, m_side);
        if (queue.empty()) return {};
        return ClickResearch([&](GameHud& hud) { hud.research.hoveredInQueue = Pick(queue); });
    }
    Effect ClickResearch(auto&& noteWhatIsUnderTheMouse) {
        // Both research commands end here and can be under watch at the same time. Each also sees
        // the other's message, so more than one is no fault.
        auto applied = AppliedForMe(ID_RESEARCH_UPDATE);
        Click(noteWhatIsUnderTheMouse, OneIn(4) ? int(ALLEGRO_KEY_ALT) : ShiftOrNothing());
        return {"the choice of research", [applied]() mutable { return std::min(applied(), 1); }};
    }

    // The share goes from -1 to 1 in steps of a tenth: a draw of 0 gives -1, 10 gives 0 and 20
    // gives 1. The leading colons are needed to reach the global function, as the plain name would
    // find this method.
    Effect ShareOutput() {
        auto applied = AppliedForMe(ID_SET_AP_SPLIT);
        ::ShareOutput(float(m_random() % 21) / 10 - 1);
        return {"the new share of the output", applied};
    }

    Effect Rename() {
        const City* city = PickCity(true);
        if (!city) return {};
        Unit& unit = *city->CityUnit.reference;
        const std::string name = NewName();
        // The new name is only lent to the unit for the request and taken back below, so that the
        // local unit doesn't change ahead of the message.
        const PooledString old = std::exchange(unit.OwnName, name.c_str());
        RequestSetName(unit);
        unit.OwnName = old;
        // One that has only just become his is still another's for a host who is some ticks behind.
        return {"the renaming of " + city->Name, [] { return 1; }};
    }

    Effect Place() {
        constexpr int MostUnits = 25;
        const City* city = PickCity(true);
        const auto own = std::ranges::count(referenceWorld->units, m_side, [](auto& node) { return node.unit->Owner; });
        const UnitTypeCountList& reserve = referenceWorld->players[m_side].AvailableUnits;
        // Only a type of the ground class will do; without one in reserve nothing is placed.
        const auto stock =
            std::ranges::find(reserve, int32_t(GroundClass), [](auto& node) { return node.type->UnitClass; });
        if (!city || own >= MostUnits || stock == reserve.end()) return {};
        Unit* unit = NewUnit(stock->type, m_side, nullptr);
        const std::string name = NewName();
        unit->OwnName = name.c_str();
        PrepareUnitForPlacement(*unit, nullptr, city->Position.mapX, city->Position.mapY);
        RequestCreateGroup(*unit, {});
        // This unit only served to describe the request. The one that is counted below arises when
        // the message is applied, and is known by its name.
        FreeUnit(unit);
        // The land may change hands, or see enemies, before the host hears of it.
        return {"the new unit " + name, [name, city, type = stock->type, side = m_side] {
                    int count = 0;
                    // The new unit may have been killed between two looks, so the dead are
                    // searched as well.
                    for (const UnitList* list : {&referenceWorld->units, &referenceWorld->killedUnits})
                        for (const UnitNode& node : *list) count += node.unit->OwnName == name.c_str();
                    // These conditions are checked at each look, and a refusal counts as one
                    // effect. Two units of this name would still give 2 and a complaint.
                    const GlobePoint& place = city->Position;
                    const int landlord = GetTerritoryOwnerAt(place.mapX, place.mapY);
                    const bool isRefused = !MayHaveBeenPlacedAt(*type, place, side) ||
                                           GetDominantEnemyAt(place.mapX, place.mapY, side, landlord);
                    return std::max<int>(count, isRefused);
                }};
    }

    Effect Order() {
        std::vector<Unit*> units;
        // Units that can't move, or that are aboard another, are no use for a move order.
        for (const UnitNode& node : referenceWorld->units)
            if (node.unit->Owner == m_side && node.unit->Type->Speed > 0 && !node.unit->Host)
                units.push_back(node.unit);
        Unit* unit = Pick(units);
        if (!unit) return {};
        // The UID is kept instead of the pointer, because the unit may be gone while the order is
        // still watched.
        const uint32_t uid = unit->UID;
        auto applied = Applied(ID_UNIT_SET_ORDER, [uid](BitStream& payload) { return Word(payload) == uid; });
        // Needs a map with at least one city. The counter above has to exist before this line
        // sends the order.
        GiveOrder(*unit, InitMoveOrder(PickCity(false)->Position), true);
        // Others of its group may be given orders with it, and it with them.
        return {"the order to unit " + std::to_string(uid), [applied, uid] {
                    // A unit that is lost or out of action excuses a missing message. The answer
                    // is only ever 0 or 1, so several orders to it are accepted.
                    const Unit* now = FindUnitByUID(uid);
                    return int(applied() > 0 || !now || !IsOperational(*now));
                }};
    }

    Effect MakeOffer() {
        const int other = PickComputerPlayer(), firstId = GetNextOfferId();
        if (other < 0 || FindOpenOfferBetween(m_side, other)) return {};
        SubmitOffer(::MakeOffer(m_side, other, {{OfferIntelligence, 0}}, {}), SubmitNewOffer);
        // The next id was noted before the offer was made, and the effect is seen once it has
        // moved on. Any other offer made meanwhile moves it too.
        return {"the offer to player " + std::to_string(other), [firstId] { return int(GetNextOfferId() > firstId); }};
    }

    Effect AcceptGift() {
        const UnitType* gift = FindUnitTypeByName(Gift, true);
        for (const OfferRef& offer : GetOffers()) {
            const OfferItem* item = offer->FindOfferedItem(OfferHardware);
            // A gift is an open offer to this side that contains hardware and asks for nothing in
            // return.
            if (offer->State != OfferOpen || offer->ReceivingSide != m_side || !item || !offer->Requests.empty())
                continue;
            // Read before the answer is sent, so that the test doesn't depend on what becomes of
            // the offer.
            const uint32_t count = UnpackCount(item->value);
            auto applied = Applied(ID_RESERVE_CHANGE, [this, gift, count](BitStream& payload) {
                return Byte(payload) == m_side && Word(payload) == uint32_t(gift->Id) && Word(payload) == count;
            });
            SubmitOffer(*offer, AcceptOffer);
            return {"the gift of player " + std::to_string(offer->OfferingSide),
                    [applied, giver = offer->OfferingSide] {
                        // A giver who has left the game excuses a gift that never arrives.
                        return std::max<int>(applied(), !PlayerTable[giver].Active);
                    }};
        }
        return {};
    }

    // A guest has another matter than the host, who may have settled it before the guest is heard.
    Effect StartAVote() {
        const int type = headWorld ? VoteLengthenNoNukes : VoteBanMissiles;
        const std::vector<int32_t> subjects = ListVoteSubjects(type, m_side);
        if (subjects.empty()) return {};
        const int32_t subject = headWorld ? subjects.front() : subjects.back();
        if (HasOpenVote(type, -1, subject) || !OneIn(4)) return {};
        // The type is the second word; the comma reads the first one and drops it.
        auto applied = Applied(ID_VOTE_START,
                               [type](BitStream& payload) { return Word(payload), Word(payload) == uint32_t(type); });
        StartLocalVote(type, -1, subject, {});
        return {"the new vote", [applied, type, subject, side = m_side]() mutable {
                    // If the matter can't be put to the vote any more, somebody else may have
                    // settled it, and that counts as the effect.
                    return std::max<int>(applied(), !CanBePutToVote(type, subject, side));
                }};
    }

    Effect CastAVote() {
        for (const VoteRef& vote : GetVotes()) {
            if (vote->closed || !vote->Awaits(m_side)) continue;
            // The id is copied, as the vote itself may no longer exist when the messages are
            // counted.
            auto applied = Applied(ID_VOTE_CAST, [this, id = uint32_t(vote->id)](BitStream& payload) {
                return Word(payload) == id && Byte(payload) == m_side;
            });
            CastVote(vote->id, true);
            return {"the answer to vote " + std::to_string(vote->id), applied};
        }
        return {};
    }

    // No limit on the count here: a second pause message within the watch is a real complaint,
    // since nothing else in this class sends one.
    Effect Pause() {
        if (IsPlayerPausing(m_side)) return {};
        auto applied = AppliedForMe(ID_PLAYER_PAUSED);
        RequestPause(false);
        pauses++;
        return {"the pause", applied};
    }

    Effect Resume() {
        auto applied = AppliedForMe(ID_PLAYER_RESUMED);
        RequestResume(false);
        // An order to the unit whose event has stopped the game ends the pause as well.
        return {"the end of the pause", [applied]() mutable { return std::min(applied(), 1); }};
    }

    Effect ChooseSpeed(int speed) {
        // Slowing down and speeding up are two commands for Try and may be watched together.
        // Comparing the speed keeps their counts apart.
        auto applied = Applied(ID_PLAYER_GAME_SPEED, [this, speed](BitStream& payload) {
            return Byte(payload) == m_side && Byte(payload) == speed;
        });
        RequestGameSpeed(speed);
        return {"the speed " + std::to_string(speed), applied};
    }
    // Draws from 1 to one below the top, so it never asks for the speed that SpeedUp asks for.
    Effect SlowDown() { return ChooseSpeed(1 + int(m_random() % (SpeedDial::Steps - 1))); }
    Effect SpeedUp() { return ChooseSpeed(SpeedDial::Steps); }

    // Kept from the start, because LocalPlayer can become negative while watches of this side are
    // still open.
    const int m_side;
    // Must stay above the unit commander: members are initialised in this order, and that one
    // takes its seed from here.
    std::mt19937 m_random;
    int64_t m_frame;
    UnitCommander m_units;
    std::list<Watched> m_watched;
};
