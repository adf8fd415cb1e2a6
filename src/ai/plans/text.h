#pragma once

struct AIPlan;

// Once the world is loaded. False when one of its places is gone.
bool ResolveReferences(AIPlan& plan);
