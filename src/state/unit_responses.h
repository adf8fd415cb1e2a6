#pragma once

struct Unit;

// Icons that confirm an order.
enum UnitResponse {
    StateDownResponse = 8,
    StateUpResponse = 9,
    SupplyResponse = 9,
    StopResponse = 10,
};
