#pragma once

#include <list>

struct OrderPreview;

// Says at the pointer what comes of orders that were just given besides what the player may have meant by the click.
void CommentOrders(const std::list<OrderPreview>& given);  // the leading unit's last
