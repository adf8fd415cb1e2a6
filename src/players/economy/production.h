#pragma once

void RunConstructionQueue(int player, float points);  // pays for its items
