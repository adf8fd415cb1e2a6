/*
 * Changes the orders that override a strategy's own judgement, and tells the other processes. The
 * setters do nothing for a player without a strategy. Mask settings go through Change, which waits
 * for the head world before it writes and reports whether a message is needed; region lists are
 * edited directly and followed by a replan. Blocking a player takes it off the limited and forced
 * attack masks, and newly ordering an attack on it lifts the block.
 */
#include "ai/strategy/settings.h"

#include <algorithm>

#include "ai/strategy/strategy_record.h"
#include "net/messages/ai_settings.h"
#include "net/messages/sieges.h"
#include "seams/leaders.h"
#include "seams/scripts.h"
#include "seams/turns.h"
#include "state/player.h"
#include "state/relations.h"

namespace {

// One message carries both the attack and the invasion mask, so a change to either sends the two
// together.
void SendBlocked(const AIStrategy& strategy) {
    Tell(AIBlockedAttack{strategy.player, NationOf(strategy).BlockedAttackBitscale, strategy.BlockedInvasionBitscale});
}

// The false marks a mask of players; SetForcedInvasionRegion sends the same message with true and
// a region instead.
void SendForceGlobal(const AIStrategy& strategy) {
    Tell(AIForcedAttack{strategy.player, false, static_cast<int32_t>(strategy.ForceGlobalAttackBitscale.bits)});
}

void SendLimited(const AIStrategy& strategy) { Tell(AILimitedAttack{strategy.player, strategy.LimitedAttackBitscale}); }

// True when the value changed. The head world asks for these too.
template <class Value>
bool Change(Value& value, Value now) {
    // An equal value returns before the wait, so repeating a setting costs nothing and sends
    // nothing.
    if (value == now) return false;
    AwaitHeadWorld();
    value = now;
    return true;
}

// The same for a setting of a strategy, which then thinks again at once.
template <class Value>
bool Change(AIStrategy& strategy, Value& value, Value now) {
    // This comparison must come before the other Change, which overwrites the old value.
    if (value != now) strategy.job.countdown = 0;
    return Change(value, now);
}

// Waits for nobody: the head world goes by the attackers that it knew when its batch began.
bool AddAttacker(int player, int attacker) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return false;
    // Without a war yet, the strategy is hurried even if the attacker is already on the list.
    if (!IsAtWarWith(player, attacker)) strategy->job.countdown = 0;
    PlayerSet& attackers = NationOf(*strategy).AttackersBitscale;
    // A known attacker gives false, which stops both a second message and the spreading to allies.
    if (attackers.Has(attacker)) return false;
    attackers.Add(attacker);
    strategy->job.countdown = 0;
    Tell(AIAttackers{player, attackers});
    return true;
}

}  // namespace

void ChangeBlockedAttack(int player, PlayerSet players, bool block) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return;
    PlayerSet blocked = block ? NationOf(*strategy).BlockedAttackBitscale | players
                              : NationOf(*strategy).BlockedAttackBitscale - players;
    // Only newly blocked players leave the other masks. With 1 and 2 blocked, blocking 2 and 3
    // makes 3 the fresh one; lifting a block leaves this empty. It must be worked out before the
    // mask is written.
    PlayerSet fresh = blocked - NationOf(*strategy).BlockedAttackBitscale;
    if (!Change(*strategy, NationOf(*strategy).BlockedAttackBitscale, blocked)) return;
    bool limited = Change(strategy->LimitedAttackBitscale, strategy->LimitedAttackBitscale - fresh);
    bool forced = Change(strategy->ForceGlobalAttackBitscale, strategy->ForceGlobalAttackBitscale - fresh);
    SendBlocked(*strategy);
    if (limited) SendLimited(*strategy);
    if (forced) SendForceGlobal(*strategy);
}

void ChangeBlockedInvasion(int player, PlayerSet players, bool block) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return;
    PlayerSet& blocked = strategy->BlockedInvasionBitscale;
    if (Change(*strategy, blocked, block ? blocked | players : blocked - players)) SendBlocked(*strategy);
}

void SetLimitedAttack(int player, PlayerSet players) {
    AIStrategy* strategy = GetStrategy(player);
    // The given mask replaces the old one, unlike AddForceGlobalAttack, which adds to it.
    if (!strategy || !Change(*strategy, strategy->LimitedAttackBitscale, players)) return;
    bool unblocked =
        Change(NationOf(*strategy).BlockedAttackBitscale, NationOf(*strategy).BlockedAttackBitscale - players);
    SendLimited(*strategy);
    if (unblocked) SendBlocked(*strategy);
}

void AddForceGlobalAttack(int player, PlayerSet players) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return;
    // Players who are already forced are left out, so repeating the order neither lifts a later
    // block on them nor sends anything.
    PlayerSet fresh = players - strategy->ForceGlobalAttackBitscale;
    if (!fresh) return;
    Change(*strategy, strategy->ForceGlobalAttackBitscale, strategy->ForceGlobalAttackBitscale | players);
    bool unblocked =
        Change(NationOf(*strategy).BlockedAttackBitscale, NationOf(*strategy).BlockedAttackBitscale - fresh);
    SendForceGlobal(*strategy);
    if (unblocked) SendBlocked(*strategy);
}

void ClearForceGlobalAttack(int player, PlayerSet players) {
    AIStrategy* strategy = GetStrategy(player);
    if (strategy &&
        Change(*strategy, strategy->ForceGlobalAttackBitscale, strategy->ForceGlobalAttackBitscale - players))
        SendForceGlobal(*strategy);
}

void SetDisabledWeapons(int player, int index, uint32_t categories) {
    AIStrategy* strategy = GetStrategy(player);
    // The index is only checked against the range 0 to PlayerCount - 1 and passed on in the
    // message; the mask applies to the whole strategy.
    if (strategy && index >= 0 && index < PlayerCount &&
        Change(*strategy, strategy->DisabledWeaponCategoriesBitscale, categories))
        Tell(AIDisabledWeapons{player, categories, index});
}

// Keeps each region at most once. From 4 and 7, adding 7 changes nothing and removing 4 leaves 7;
// region -1 clears the list whatever the remove flag says.
void EditRegionList(std::vector<int32_t>& regions, int region, bool remove) {
    if (region == -1)
        regions.clear();
    else if (remove)
        std::erase(regions, region);
    else if (std::ranges::find(regions, region) == regions.end())
        regions.push_back(region);
}

// Edits the list alone, with neither the replan nor the message of SetForcedDefenceRegion.
void EditForcedDefenceRegions(int player, int region, bool remove) {
    if (AIStrategy* strategy = GetStrategy(player)) EditRegionList(strategy->ForcedDefenceRegion, region, remove);
}

void SetForcedInvasionRegion(int player, int region, bool remove) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return;
    EditRegionList(strategy->ForcedInvasionRegion, region, remove);
    RequestReplan(*strategy);
    Tell(AIForcedAttack{player, true, region, remove});
}

void SetForcedDefenceRegion(int player, int region, bool remove) {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return;
    EditRegionList(strategy->ForcedDefenceRegion, region, remove);
    RequestReplan(*strategy);
    Tell(FurtherChange{
        .kind = FurtherChange::ForcedDefenceRegion, .player = player, .region = region, .remove = remove});
}

// Computer players who are allied with the victim take it as an attack on them too.
void NoteAttackingPlayer(int player, int attacker, bool postEvent, int region) {
    if (postEvent) PostNuclearAttackEvent(player, attacker, region);
    // Allies get AddAttacker rather than this function, so the news goes one step: allies of
    // allies are not drawn in, and no second event is posted.
    if (!AddAttacker(player, attacker)) return;
    for (int ally = 0; ally < PlayerCount; ally++)
        if (ally != player && ally != attacker && PlayerTable[ally].AI && IsAlliedWith(player, ally))
            AddAttacker(ally, attacker);
}
