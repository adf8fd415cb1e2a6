/*
 * Decides which support or nuclear groups a force needs and how many, and puts a number on what
 * types, units and compositions are worth in such a role. EvaluateEnemyChecks turns the tallies of
 * both sides into a need, by count or by strength. Sizer then picks one variant for each group of
 * the row, buys whole sets of them, adds complements and sets existing plans against the requests.
 * Requests that stay in the required and optional lists found no plan; the plans that were used
 * are in kept.
 */
#include "ai/groups/support_sizing.h"

#include <cmath>
#include <optional>

#include "ai/diplomacy/offer_values.h"
#include "ai/diplomacy/strength.h"
#include "ai/plans/plan.h"
#include "ai/strategy/nuclear_balance.h"
#include "ai/strategy/tools.h"
#include "ai/unit_roles.h"
#include "rules/units/availability.h"
#include "rules/units/reach.h"
#include "rules/units/states.h"
#include "units/unit_queries.h"

namespace {

// ---- Values ----

float GetLongestRadar(const UnitType& type, int player, bool preciseOnly) {
    float longest = 0;
    if (const RadarReferenceList* radars = SelectRadarEntryForPlayer(type, player))
        for (const RadarReference& reference : *radars)
            if (!preciseOnly || reference.radar->PreciseTargeting)
                longest = std::max(longest, GetProjectedValue(*reference.radar, RangeProperty, &type, player));
    return longest;
}

// Counts direct guests only, leaving out the carry slot and types that the player can't have. The
// masks pointer lets support and nuclear roles share the count.
float CountGuestsOfRole(const UnitType& type, int player, AIRoleMasks UnitType::*masks, int role) {
    int32_t count = 0;
    for (int slot = 0; slot < type.HostingSlotCount; slot++)
        for (const UnitTypeCountNode& guest : type.HostingLists[slot])
            if (slot != type.CarrySlot && HasBit((guest.type->*masks).any, role) &&
                IsAvailableToPlayer(*guest.type, player))
                count += guest.count;
    return static_cast<float>(count);
}

// Of the points that need no comparison.
float MeasureByPoints(const AIRole& role, const UnitType& type, int player, AIRoleMasks UnitType::*masks, int index) {
    if (role.points != RolePoints::Count)
        return GetLongestRadar(type, player, role.points == RolePoints::PreciseRadarRange);
    // Guests count in place of the host: four of the role give 4, and none still gives 1.
    return role.NumberByHosted ? std::max(1.0f, CountGuestsOfRole(type, player, masks, index)) : 1;
}

const UnitType& BaseFormOf(const UnitType& type) { return *GetBaseStateType(const_cast<UnitType&>(type)); }

// Optional members and those without an available type add nothing, so a composition of optional
// members only is worth 0.
float SumRequiredMembers(const AIGroupComposition& composition, int player, int role,
                         float (*value)(int, const UnitType&, int)) {
    float sum = 0;
    for (const AIGroupMember& member : composition.members)
        if (const UnitType* type = member.FindAvailableType(player); type && member.IsRequired())
            sum += value(role, *type, player);
    return sum;
}

// ---- Sizing ----

class Sizer {
  public:
    Sizer(const AISupportRow& row, const SupportSizing& sizing, std::vector<AIPlan*> existing)
        : m_row(row),
          m_sizing(sizing),
          m_existing(std::move(existing)),
          m_mostSets(sizing.onInvasion ? row.limits.MaxOnInvasion : row.limits.Max) {}

    SizedGroups Run();

  private:
    // What the groups that were matched are worth now, and what was asked for in their place.
    struct Matched {
        float actual = 0, nominal = 0;
    };

    float ValueOf(const AIGroupComposition& composition) const {
        return (m_sizing.nuclear ? CompositionNuclearValue : CompositionSupportValue)(m_sizing.type, composition,
                                                                                      m_sizing.player);
    }
    float ValueOf(const Unit& unit) const {
        return m_sizing.nuclear ? NuclearTypeValue(m_sizing.type, *unit.Type, unit.Owner)
                                : UnitSupportValue(m_sizing.type, unit, false);
    }
    // Up to the limit.
    float ReachOf(const AIGroupComposition& composition) const {
        // Without a limit all compositions have the same reach, and ChooseVariant compares
        // available ones by value per tick alone.
        if (ReachLimit() <= 0) return ReachLimit();
        return std::min(ReachLimit(), GetCompositionReferenceRange(composition, m_sizing.player));
    }
    float ReachLimit() const {
        // Asked for on first use and then kept, so the callback runs at most once for each Sizer.
        // Without a callback the limit is 0, which means none.
        if (!m_reachLimit) m_reachLimit = m_sizing.reachLimit ? m_sizing.reachLimit() : 0;
        return *m_reachLimit;
    }
    float ValuePerTick(const AIGroupComposition& composition) const {
        auto ticks = std::max<int64_t>(0, EstimateCompositionBuildTicks(composition, m_sizing.player));
        return ValueOf(composition) / static_cast<float>(ticks + 1);
    }

    const AIGroupEntry* ChooseVariant(const AIGroupEntry& entry) const;
    void ChooseSet();
    void BuySets(int count);
    void SpendOnSets(float strength);
    float AddComplements();
    AIPlan* TakeExisting(const AIGroupComposition& wanted);
    Matched Match(AIWantedGroups& requests);

    const AISupportRow& m_row;
    const SupportSizing& m_sizing;
    std::vector<AIPlan*> m_existing;
    const int m_mostSets;
    mutable std::optional<float> m_reachLimit;
    AIWantedGroups m_set;
    float m_price = 0;  // the strength of one set
    int m_boughtSets = 0;
    SizedGroups m_result;
};

// Reach comes first, then what gives most for the time it takes to build. Null when none is worth anything.
const AIGroupEntry* Sizer::ChooseVariant(const AIGroupEntry& entry) const {
    auto isAvailable = [&](const AIGroupEntry& group) {
        return group.composition->LeadingMember().FindAvailableType(m_sizing.player);
    };
    const AIGroupEntry* chosen = &entry;
    for (const AIGroupEntry& other : entry.alternatives) {
        if (!isAvailable(other)) continue;
        // An alternative wins if the current choice isn't available or reaches less. Otherwise it
        // must give more per tick, and also reach the limit unless the current choice is worth
        // nothing. With a limit of 500, ranges of 500 and 700 are equal and value per tick
        // decides, while one of 300 can't replace either as long as that has some value.
        const float value = ValuePerTick(*chosen->composition), reach = ReachOf(*other.composition);
        if (!isAvailable(*chosen) || ReachOf(*chosen->composition) < reach ||
            ((value <= 0 || reach >= ReachLimit()) && value < ValuePerTick(*other.composition)))
            chosen = &other;
    }
    return ValueOf(*chosen->composition) > 0 ? chosen : nullptr;
}

void Sizer::ChooseSet() {
    for (const AIGroupEntry& entry : m_row.groups)
        if (const AIGroupEntry* chosen = ChooseVariant(entry)) {
            m_set.push_back(chosen);
            m_price += ValueOf(*chosen->composition);
        }
}

void Sizer::BuySets(int count) {
    for (const AIGroupEntry* group : m_set) {
        const std::vector<AIGroupMember>& members = group->composition->members;
        // ChooseVariant passes only compositions of positive value, so at least one member has an
        // available type and the search finds it. That member decides which list the group goes
        // to.
        auto first = std::ranges::find_if(
            members, [&](const auto& member) { return member.FindAvailableType(m_sizing.player); });
        AIWantedGroups& list = m_sizing.allowOptional || first->IsRequired() ? m_result.required : m_result.optional;
        list.insert(list.end(), count, group);
    }
    m_boughtSets += count;
}

void Sizer::SpendOnSets(float strength) {
    if (strength <= 0 || m_price <= 0 || m_boughtSets >= m_mostSets) return;
    // A strength of 25 at 10 per set gives 3 sets, or 2 if only 2 are left within the limit. The
    // quotient is capped before the cast, as a very large one wouldn't fit an int.
    BuySets(static_cast<int>(std::min<double>(m_mostSets - m_boughtSets, std::ceil(strength / m_price))));
}

// Gives the strength of the required ones.
float Sizer::AddComplements() {
    float strength = 0;
    for (const AIComplementRule& rule : m_row.complements) {
        const float measure = rule.type == PerNuclearWarProbability ? GetGlobalTension()
                              : m_sizing.region                     ? MeasureRegion(*m_sizing.region, rule.type)
                                                                    : 0;
        const int sets = measure > 0 ? rule.CountSets(measure) : 0;
        for (const AIGroupEntry& entry : rule.groups) {
            const AIGroupEntry* chosen = sets > 0 ? ChooseVariant(entry) : nullptr;
            if (!chosen) continue;
            AIWantedGroups& list = !rule.optional || m_sizing.allowOptional ? m_result.required : m_result.optional;
            list.insert(list.end(), sets, chosen);
            // Optional rules don't count even when allowOptional puts their groups in the required
            // list. Complements are no part of m_boughtSets either, so the limit on sets doesn't
            // hold for them.
            if (!rule.optional) strength += static_cast<float>(sets) * ValueOf(*chosen->composition);
        }
    }
    return strength;
}

// One of the very composition, else one that can stand in for it, else any of the role.
AIPlan* Sizer::TakeExisting(const AIGroupComposition& wanted) {
    auto find = [&](auto&& suits) {
        return std::ranges::find_if(m_existing, [&](const AIPlan* plan) { return suits(*plan->Composition); });
    };
    auto found = find([&](const AIGroupComposition& other) { return &other == &wanted; });
    if (found == m_existing.end())
        found = find([&](const AIGroupComposition& other) {
            return IsListed(wanted.compatible, &other) &&
                   (ReachOf(wanted) < ReachLimit() || ReachOf(other) >= ReachLimit());
        });
    if (found == m_existing.end() && !m_sizing.nuclear)
        found = find([&](const auto& other) { return IsListed(AISupport.types[m_sizing.type].compositions, &other); });
    if (found == m_existing.end()) return nullptr;
    m_result.kept.push_back(*found);
    // Taken out so that each plan answers one request at most. The iterator is no longer valid
    // after this.
    m_existing.erase(found);
    return m_result.kept.back();
}

Sizer::Matched Sizer::Match(AIWantedGroups& requests) {
    Matched matched;
    std::erase_if(requests, [&](const AIGroupEntry* request) {
        const AIPlan* plan = TakeExisting(*request->composition);
        // Without a plan the request stays. A plan without a living leader still answers it but
        // adds to neither sum, so its strength goes on missing.
        if (!plan || !plan->Leader || !IsAlive(*plan->Leader)) return plan != nullptr;
        for (const Unit* member : plan->Members) matched.actual += ValueOf(*member);
        matched.nominal += ValueOf(*request->composition);
        return true;
    });
    return matched;
}

SizedGroups Sizer::Run() {
    ChooseSet();
    // With a count of 3 and a price of 20, a strength of 45 is raised to 60.
    const float wanted = std::max(static_cast<float>(m_sizing.need.count) * m_price, m_sizing.need.strength);
    BuySets(std::max(0, m_sizing.onInvasion ? m_row.limits.MinOnInvasion : m_row.limits.Min));
    const float ofMinimum = static_cast<float>(m_boughtSets) * m_price;
    // Negative when the minimum and the complements exceed the need; SpendOnSets then buys
    // nothing.
    const float beyond = wanted - ofMinimum - AddComplements();
    SpendOnSets(beyond);

    Matched matched = Match(m_result.required);
    m_result.missingStrength = beyond - matched.actual;
    // Groups that have had losses, or stand in for stronger ones, need others beside them.
    for (float lost = std::min(beyond, matched.nominal) - matched.actual; lost > 0 && matched.actual > 0;) {
        // If 60 was wanted and the matched groups should give 60 but give 35, another 25 is
        // bought, which at a price of 20 makes 2 sets. A further round needs a match that brought
        // strength, and each match takes a plan out of m_existing, so the loop ends.
        SpendOnSets(lost);
        matched = Match(m_result.required);
        m_result.missingStrength -= matched.actual;
        lost -= matched.actual;
    }
    // Comes last so that the required groups have first choice of the existing plans.
    Match(m_result.optional);
    return std::move(m_result);
}

}  // namespace

float SupportTypeValue(int supportType, const UnitType& type, int player) {
    if (!HasBit(type.SupportType.any, supportType)) return 0;
    const SupportType& role = AISupport.types[supportType];
    if (role.points != RolePoints::Strength)
        return MeasureByPoints(role, type, player, &UnitType::SupportType, supportType);
    // Without a type to compare with, a type of this role counts as 1, so sums give a number of
    // units.
    return role.compareType ? GetAttackValueAgainst(BaseFormOf(type), player, *role.compareType, player, true, false)
                            : 1;
}

float NuclearTypeValue(int nuclearType, const UnitType& type, int player) {
    if (!HasBit(type.NuclearType.any, nuclearType)) return 0;
    const NuclearType& role = AINuclearTypes[nuclearType];
    if (role.AntiMissile && !CanStopMissiles(type, player)) return 0;
    if (role.points != RolePoints::Strength)
        return MeasureByPoints(role, type, player, &UnitType::NuclearType, nuclearType);
    return GetStrikePower(BaseFormOf(type), player, nuclearType);
}

float CompositionSupportValue(int supportType, const AIGroupComposition& composition, int player) {
    return SumRequiredMembers(composition, player, supportType, SupportTypeValue);
}

float CompositionNuclearValue(int nuclearType, const AIGroupComposition& composition, int player) {
    return SumRequiredMembers(composition, player, nuclearType, NuclearTypeValue);
}

float UnitSupportValue(int supportType, const Unit& unit, bool atFullStrength) {
    const float value = SupportTypeValue(supportType, *unit.Type, unit.Owner);
    if (atFullStrength || value <= 0) return value;
    const float full = GetFullPower(unit);
    // A value of 8 with power at 30 of 120 gives 2. Negative power counts as 0, and with no full
    // power to divide by the value stays whole.
    return full > 0 ? value * std::max(0.0f, unit.power) / full : value;
}

float SumSupportValues(int supportType, std::span<Unit* const> units, bool atFullStrength) {
    float sum = 0;
    for (const Unit* unit : units) sum += UnitSupportValue(supportType, *unit, atFullStrength);
    return sum;
}

float SumSupportValues(int supportType, std::span<const AIGroupEntry* const> groups, int player) {
    float sum = 0;
    for (const AIGroupEntry* group : groups) sum += CompositionSupportValue(supportType, *group->composition, player);
    return sum;
}

SupportNeed EvaluateEnemyChecks(const AISupportRow& row, const ForceTally& enemy, const ForceTally& own,
                                bool onInvasion) {
    SupportNeed need;
    for (const AIEnemyCheck& check : row.limits.checks) {
        // A tally may be shorter than the list of roles; what it doesn't hold counts as 0.
        auto amountOf = [&](const ForceTally& side) {
            const size_t type = check.supportType;
            if (check.Number) return type < side.counts.size() ? static_cast<float>(side.counts[type]) : 0;
            return type < side.strengths.size() ? side.strengths[type] : 0;
        };
        // Take enemy 12, own 5 and a ratio of 0.5: with Deficit the answer is 7 * 0.5 = 3.5,
        // rounded to 4 for a count; without it, 6. Each count is rounded by itself before it is
        // added.
        const float threat = check.Deficit ? std::max(0.0f, amountOf(enemy) - amountOf(own)) : amountOf(enemy);
        const float answer = threat * (onInvasion ? check.ratioOnInvasion : check.ratio);
        if (check.Number)
            need.count += static_cast<int32_t>(std::lround(answer));
        else
            need.strength += answer;
    }
    return need;
}

// The groups in the result are pointers to entries of the row, so the row must outlive it.
SizedGroups SizeSupportGroups(const AISupportRow& row, const SupportSizing& sizing, std::vector<AIPlan*> existing) {
    return Sizer(row, sizing, std::move(existing)).Run();
}
