#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "rules/missiles/missile_type.h"

class Parser;

// Phrases that definitions of units, missiles and explosions share.

// "ACHIEVEMENT" [check "TECHNOLOGY"]. An unknown achievement adds nothing.
void ReadAchievementProperty(Parser& reader, std::vector<AchievementProperty>& properties);
void DeleteAchievementProperty(Parser& reader, std::vector<AchievementProperty>& properties);
// The blocker stands for no check. -1 is the local player.
bool HasAchievementProperty(const std::vector<AchievementProperty>& properties, int achievement, int player);

// N [or N ...] [Priority N] [SoundSize F] [Volume F] [Speed F] [MuteLength F]
void ReadSoundAlternatives(Parser& reader, std::array<int32_t, 8>& sounds, int32_t& priority, float& size,
                           float& volume, float& speed, float& muteLength);

std::shared_ptr<ModelSet> ReadModel(Parser& reader);

// The kinds of ranges that unit and radar files show on the map.
void RegisterRangeCategories(Parser& parser);

float ReadSpeedModifier(Parser& reader);  // of all types of a file; displays divide by it
