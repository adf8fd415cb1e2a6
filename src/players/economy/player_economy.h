#pragma once

// What the players' land yields is spent, after every twentieth tick.
void StepPlayerEconomy();
