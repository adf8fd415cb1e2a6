#pragma once

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

class BitExchange;
class BitStream;

// Regions that change hands: whoever decides announces one job at a time, every process builds the new map of owners in
// the background and says so, and then all switch to it at one tick.

struct OwnershipMapJob {
    std::vector<std::pair<int, int>> changes;  // regions with their new owners; never empty
    bool ceded = false;                        // by a treaty or a script, not by arms
    bool setsOriginalOwner = false;            // and isn't shown

    bool operator==(const OwnershipMapJob&) const = default;
};

// Where the game is decided.
void QueueRegionOwnerChange(int region, int owner);
void QueueRegionOwnerChanges(const std::vector<std::pair<int, int>>& regionsAndOwners, bool alsoOriginal);
// An announced job is begun, in place of any other.
void SetPendingOwnershipJob(OwnershipMapJob job);
void StepOwnershipMapJobs();  // between two batches of the head world; without one, in each pass of the game loop
// Where the game is decided: which processes have built it.
void AddOwnershipAck(uint64_t peerId);
void RemoveOwnershipAck(uint64_t peerId);
void ReportOwnershipJobAgain();  // to a new host
void ApplyOwnershipJob();        // the switch

// A snapshot has given the regions other owners.
void RebuildOwnershipFromRegions(bool resetLabels);

// Without the thread the work is done on the spot. Jobs outlast it.
void StartOwnershipMapThread();
void StopOwnershipMapThread();
void ClearOwnershipJobs();

// The job under way, for those who join.
void WriteOwnershipJobState(BitStream& stream);
std::optional<OwnershipMapJob> ReadOwnershipJobState(BitStream& stream);
// All that haven't taken effect yet, for whoever decides how the game goes on.
void ExchangeQueuedOwnershipJobs(BitExchange& form);
