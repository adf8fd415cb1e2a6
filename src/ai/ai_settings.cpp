/*
 * Carries settings for computer players from messages into their strategy records. The table ties
 * each message type to its identifier, and each Apply looks up the player's strategy and does
 * nothing where there is none.
 */
#include "net/messages/ai_settings.h"

#include "ai/strategy/settings.h"
#include "ai/strategy/strategy_record.h"
#include "state/player.h"

namespace {

constexpr MessageKind AiSettingKinds[] = {
    MessageRow<AIDisabledWeapons>("ID_AI_SET_DISABLED_WEAPONS", AuthorityMessage),
    MessageRow<AIAttackers>("ID_AI_SET_ATTACKERS", AuthorityMessage),
    MessageRow<AIForcedAttack>("ID_AI_SET_FORCE_SETTING", AuthorityMessage),
    MessageRow<AILimitedAttack>("ID_AI_SET_LIMITED_ATTACK", AuthorityMessage),
    MessageRow<AIBlockedAttack>("ID_AI_SET_BLOCKED_ATTACK", AuthorityMessage),
};

}  // namespace

constexpr MessageFamily AISettingMessages = AiSettingKinds;

void AIDisabledWeapons::Apply() {
    if (index < 0 || index >= MaxPlayers) return;
    if (AIStrategy* strategy = GetStrategy(player)) strategy->DisabledWeaponCategoriesBitscale = categories;
}

void AIAttackers::Apply() {
    if (AIStrategy* strategy = GetStrategy(player)) NationOf(*strategy).AttackersBitscale = attackers;
}

void AIForcedAttack::Apply() {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return;
    // For a region, value and remove edit the list of regions; otherwise value holds the bits of a
    // whole set, which replaces the old one, and remove is not looked at.
    if (isRegion)
        EditRegionList(strategy->ForcedInvasionRegion, value, remove);
    else
        strategy->ForceGlobalAttackBitscale.bits = static_cast<uint32_t>(value);
}

void AILimitedAttack::Apply() {
    if (AIStrategy* strategy = GetStrategy(player)) strategy->LimitedAttackBitscale = players;
}

void AIBlockedAttack::Apply() {
    AIStrategy* strategy = GetStrategy(player);
    if (!strategy) return;
    // The two sets live in different records, the nation's and the strategy's.
    NationOf(*strategy).BlockedAttackBitscale = attacks;
    strategy->BlockedInvasionBitscale = invasions;
}
