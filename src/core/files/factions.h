#pragma once

#include <string>
#include <vector>

class Parser;

// A model prefix from "model_info.txt": nations with this prefix have models, icons and names of their own, in a
// folder of that name.
struct Faction {
    std::string Name;
    bool FolderExists = false;
};
constexpr int MaxFactions = 10;

const std::vector<Faction>& ModelPrefixList();
void ClearModelPrefixList();
void ReadModelPrefixList(Parser& reader);

// The faction of each player slot: its position in the list, or -1.
void SetPlayerPrefix(int player, const char* prefix);
int GetPlayerPrefix(int player);

// While one lives, this thread's files are looked for in the faction's folder first. 1 and up; 0 for none.
class FactionScope {
  public:
    explicit FactionScope(int faction);
    ~FactionScope();
    FactionScope(const FactionScope&) = delete;
    FactionScope& operator=(const FactionScope&) = delete;

  private:
    int m_outer;
};
int CurrentFaction();
