#pragma once

#include "core/color.h"

struct Box;

enum class CheckMark { None, Tick, Cross };
inline CheckMark TickIf(bool on) { return on ? CheckMark::Tick : CheckMark::None; }

// The box alone, queued. Whoever draws it says what it stands for.
void BatchCheckBox(const Box& place, CheckMark mark, const Color& tint = {}, float z = 0);
