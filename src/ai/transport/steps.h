#pragma once

struct AIPlan;

// A plan does its part in its transport orders, as the cargo or as the carrier.
void StepTransports(AIPlan& plan);
