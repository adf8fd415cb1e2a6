#include "session/reserve_places.h"

#include <string>

#include "core/memory/bit_stream.h"
#include "rules/units/unit_type.h"

std::vector<const UnitType*> ReservePlaces;

void ExchangeReservePlaces(BitExchange& form) {
    constexpr size_t BitsOfEmptyName = 16;
    form.List(
        ReservePlaces,
        [](BitExchange& form, const UnitType*& type) {
            std::string name = type ? type->Name : "";
            form(name);
            if (!form.Writing()) type = name.empty() ? nullptr : FindUnitTypeByName(name, false);
        },
        BitsOfEmptyName);
}

void ForgetReservePlaces() { ReservePlaces.clear(); }
