#pragma once

#include <list>
#include <string>

struct OrderPreview;
struct Unit;
struct UnitOrder;

// Says at the pointer what comes of orders that were just given besides what the player may have meant by the click.
void CommentOrders(const std::list<OrderPreview>& given);            // the leading unit's last
void CommentEndOfLoading(const Unit& unit, const UnitOrder& order);  // before it is given
void CommentReturnToPlan(const Unit& unit);  // whose next strikes take it back, as long as the plan runs
// Empty unless all of them fire at a city that they do no harm.
std::string ExplainHarmlessAttack(const std::list<OrderPreview>& orders);
// Empty when all whom they launch or send to attack can come back.
std::string ExplainLackOfFuel(const std::list<OrderPreview>& orders);
// Empty unless aircraft that are launched, or have lost their home, are sent to a full base or ship.
std::string ExplainFullHost(const std::list<OrderPreview>& orders);
// Names the buildings that these orders take down: a box around troops may hold some.
std::string ListRelocated(const std::list<OrderPreview>& orders);
