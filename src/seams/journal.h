#pragma once

// "session" answers. The journal's entries lead to the units that they tell of: who frees one says so.

struct Unit;

void ForgetUnitInLog(const Unit& unit);
