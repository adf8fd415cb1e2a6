#pragma once

#include <memory>

#include "ai/plan_record.h"

class FileStruct;
class Parser;

// A plan's block in a saved game.
void WritePlan(const AIPlan& plan, FileStruct& file);
// Behind the word Plan. Null when its composition is unknown. The version is that of the section's point keys.
std::unique_ptr<AIPlan> ReadPlan(AIStrategy& strategy, Parser& reader, int keyVersion);
// Once the world is loaded. False when one of its places is gone.
bool ResolveReferences(AIPlan& plan);
