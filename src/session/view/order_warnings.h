#pragma once

#include <list>
#include <string>

struct OrderPreview;
struct Unit;

// What orders cost besides what the player may mean by the click: of all that, what he would regret most. Empty for
// nothing. The pointer asks before the click, and the click before it gives the orders.
std::string FindWarning(const std::list<OrderPreview>& orders);

std::string ExplainTaking(const Unit& target);      // how the selected troops get it; empty when they don't
std::string ExplainReturnToPlan(const Unit& unit);  // empty unless the strikes of a plan that runs take it back
