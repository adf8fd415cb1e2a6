#pragma once

#include <string>

class FileStruct;
class Parser;
struct StrategicPlan;

// The local player's plans in a saved game.
void ReadStrategicPlans(Parser& reader);
void WriteStrategicPlans(FileStruct& file, bool withRunState);
void ClearAllPlans();

// One plan in a file of its own. Each gives false when it fails; the plan then stays as it was.
bool WritePlanFile(const StrategicPlan& plan, const std::string& path, const std::string& saveName);
bool ReadPlanFile(StrategicPlan& plan, const std::string& path);

// A player who comes back into a network game gets the plans back.
void WriteReconnectPlans();
void ReadReconnectPlans();

// The plans of who saved a network game, whose world doesn't hold them.
void WritePlansOfNetworkSave(FileStruct& file);
void ReadPlansOfNetworkSave(Parser& reader);
