/*
 * Builds, searches and combines the sets of scripts, which keep their order and may hold
 * duplicates. Elements are converted to the type of the set before they are compared with its own.
 * Sets with exact elements are looked up by hash; others are compared one by one, which is charged
 * through MayScriptHandle and can be refused.
 */
#include "script/script_set.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "script/script_runtime.h"

namespace {

// The predicate holds `wanted` by reference, so that value must outlive it.
auto EqualTo(const ExprValue& wanted, bool tolerant) {
    return [&wanted, tolerant](const ExprValue& element) { return ExprValue::Equal(element, wanted, tolerant); };
}

// A set without elements goes with every other.
bool GoTogether(const ExprValue& a, const ExprValue& b) {
    return a.elementType == b.elementType || a.elements.empty() || b.elements.empty();
}

// Answers SetContains for many elements. Exact ones are looked up, others compared one by one.
class SetLookup {
  public:
    SetLookup(const ExprValue& set, bool tolerant) : m_set(set), m_tolerant(tolerant) {
        for (const ExprValue& element : set.elements) Note(element);
    }
    void Note(const ExprValue& element) {
        if (m_set.HasExactElements()) m_numbers.insert(element.integer);
    }
    bool Has(const ExprValue& element) const {
        return m_set.HasExactElements() ? m_numbers.contains(element.ConvertTo(m_set.elementType).integer)
                                        : SetContains(m_set, element, m_tolerant);
    }

  private:
    const ExprValue& m_set;
    const bool m_tolerant;
    std::unordered_set<int64_t> m_numbers;
};

// Those of `source` that `other` has too, or lacks.
void AppendFiltered(ExprValue& result, const ExprValue& source, const ExprValue& other, bool shared, bool tolerant) {
    // The lookup covers `other` and not the growing result, so duplicates in `source` stay: the
    // union of {1, 2} and {2, 3, 3} is {1, 2, 3, 3}.
    const SetLookup lookup(other, tolerant);
    for (const ExprValue& element : source.elements)
        if (lookup.Has(element) == shared) AppendToSet(result, element);
}

}  // namespace

void AppendToSet(ExprValue& set, ExprValue element) {
    // An undefined value leaves the set and its type as they are.
    if (element.type == ScriptVariableType::Undefined) return;
    if (set.elements.empty()) set.elementType = element.type;
    set.elements.push_back(element.type == set.elementType ? std::move(element) : element.ConvertTo(set.elementType));
}

bool SetContains(const ExprValue& set, const ExprValue& element, bool tolerant) {
    // A refusal looks the same as an element that wasn't found.
    if (!MayScriptHandle(set.elements.size() * BytesOfAStep)) return false;
    return std::ranges::any_of(set.elements, EqualTo(element.ConvertTo(set.elementType), tolerant));
}

void RemoveFromSet(ExprValue& set, const ExprValue& others, bool firstOnly) {
    if (set.HasExactElements()) {
        // Counts how often each number is unwanted. Taking {1} from {1, 1, 2}, firstOnly uses up
        // the single count and leaves {1, 2}; otherwise the count stays and {2} is left.
        std::unordered_map<int64_t, size_t> unwanted;
        for (const ExprValue& other : others.elements) unwanted[other.ConvertTo(set.elementType).integer]++;
        std::erase_if(set.elements, [&](const ExprValue& element) {
            const auto found = unwanted.find(element.integer);
            if (found == unwanted.end() || found->second == 0) return false;
            if (firstOnly) found->second--;
            return true;
        });
        return;
    }
    // Asked for all pairs beforehand, so a refusal leaves the set whole and not half done.
    if (!MayScriptHandle(set.elements.size() * others.elements.size() * BytesOfAStep)) return;
    for (const ExprValue& other : others.elements) {
        const ExprValue unwanted = other.ConvertTo(set.elementType);
        auto isUnwanted = EqualTo(unwanted, false);
        if (!firstOnly)
            std::erase_if(set.elements, isUnwanted);
        else if (auto first = std::ranges::find_if(set.elements, isUnwanted); first != set.elements.end())
            set.elements.erase(first);
    }
}

int RemoveDuplicates(ExprValue& set, bool tolerant) {
    std::vector<ExprValue> all = std::exchange(set.elements, {});
    // Starts empty, as the elements have just been moved out, and grows with those that are kept,
    // so the first of several equal ones stays.
    SetLookup kept(set, tolerant);
    for (ExprValue& element : all) {
        if (kept.Has(element)) continue;
        set.elements.push_back(std::move(element));
        // Exact elements are found only once they are noted. For others the lookup reads the set
        // itself, which it holds by reference.
        kept.Note(set.elements.back());
    }
    return int(all.size() - set.elements.size());
}

ExprValue Union(const ExprValue& a, const ExprValue& b, bool tolerant) {
    if (!GoTogether(a, b)) return ExprValue::OfSet(a.elementType);
    ExprValue result = a;
    AppendFiltered(result, b, a, false, tolerant);
    return result;
}

ExprValue Intersection(const ExprValue& a, const ExprValue& b, bool tolerant) {
    ExprValue result = ExprValue::OfSet(a.elementType);
    // The elements come from b with their duplicates: {1, 2} and {2, 2, 3} give {2, 2}.
    if (GoTogether(a, b)) AppendFiltered(result, b, a, true, tolerant);
    return result;
}

ExprValue SymmetricDifference(const ExprValue& a, const ExprValue& b, bool tolerant) {
    ExprValue result = ExprValue::OfSet(a.elementType);
    if (!GoTogether(a, b)) return result;
    // Those only in a come before those only in b: {1, 2} and {2, 3} give {1, 3}.
    AppendFiltered(result, a, b, false, tolerant);
    AppendFiltered(result, b, a, false, tolerant);
    return result;
}
