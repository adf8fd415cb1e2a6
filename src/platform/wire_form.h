#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

class BitExchange;

// Records as bytes, for those that have one function over their fields: `void Exchange(BitExchange&)`.

std::string WriteWireForm(void* record, void (*exchange)(BitExchange&, void*));
bool ReadWireForm(std::string_view bytes, void* record, void (*exchange)(BitExchange&, void*));

template <class Record>
std::string ToBytes(Record record) {
    return WriteWireForm(&record, [](BitExchange& form, void* own) { static_cast<Record*>(own)->Exchange(form); });
}

// Nothing for bytes that end too early, or go on behind the record.
template <class Record>
std::optional<Record> FromBytes(std::string_view bytes) {
    Record record{};
    if (!ReadWireForm(bytes, &record, [](BitExchange& form, void* own) { static_cast<Record*>(own)->Exchange(form); }))
        return std::nullopt;
    return record;
}

// A map with its count in front; `exchange(key, value)` is the form of one entry.
template <class Form, class Map, class Exchange>
void ExchangeMap(Form& form, Map& map, Exchange exchange) {
    std::vector<std::pair<typename Map::key_type, typename Map::mapped_type>> entries(map.begin(), map.end());
    constexpr size_t LeastBitsOfAnEntry = 32;
    form.List(
        entries, [&](Form&, auto& entry) { exchange(entry.first, entry.second); }, LeastBitsOfAnEntry);
    map = Map(entries.begin(), entries.end());
}

template <class Form, class Map>
void ExchangeTexts(Form& form, Map& texts) {
    ExchangeMap(form, texts, [&](std::string& key, std::string& value) {
        form(key);
        form(value);
    });
}
