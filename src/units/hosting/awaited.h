#pragma once

struct ConstructionItem;
struct Unit;

// Who waits to load it, and orders it anew when it is taken out of his nation's queue. Null for nobody.
const Unit* FindWhoAwaits(const ConstructionItem& item, int player);
