#include "script/script_set.h"

#include <algorithm>
#include <utility>

namespace {

auto EqualTo(const ExprValue& wanted, bool tolerant) {
    return [&wanted, tolerant](const ExprValue& element) { return ExprValue::Equal(element, wanted, tolerant); };
}

// A set without elements goes with every other.
bool GoTogether(const ExprValue& a, const ExprValue& b) {
    return a.elementType == b.elementType || a.elements.empty() || b.elements.empty();
}

// Those of `source` that `other` has too, or lacks.
void AppendFiltered(ExprValue& result, const ExprValue& source, const ExprValue& other, bool shared, bool tolerant) {
    for (const ExprValue& element : source.elements)
        if (SetContains(other, element, tolerant) == shared) AppendToSet(result, element);
}

}  // namespace

void AppendToSet(ExprValue& set, ExprValue element) {
    if (element.type == ScriptVariableType::Undefined) return;
    if (set.elements.empty()) set.elementType = element.type;
    set.elements.push_back(element.type == set.elementType ? std::move(element) : element.ConvertTo(set.elementType));
}

bool SetContains(const ExprValue& set, const ExprValue& element, bool tolerant) {
    return std::ranges::any_of(set.elements, EqualTo(element.ConvertTo(set.elementType), tolerant));
}

void RemoveFromSet(ExprValue& set, const ExprValue& others, bool firstOnly) {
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
    for (ExprValue& element : all)
        if (!SetContains(set, element, tolerant)) set.elements.push_back(std::move(element));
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
    if (GoTogether(a, b)) AppendFiltered(result, b, a, true, tolerant);
    return result;
}

ExprValue SymmetricDifference(const ExprValue& a, const ExprValue& b, bool tolerant) {
    ExprValue result = ExprValue::OfSet(a.elementType);
    if (!GoTogether(a, b)) return result;
    AppendFiltered(result, a, b, false, tolerant);
    AppendFiltered(result, b, a, false, tolerant);
    return result;
}
