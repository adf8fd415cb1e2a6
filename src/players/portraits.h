#pragma once

#include <vector>

struct LazyImage;
struct Player;

// Pictures that players choose from. Saves name them by number.
struct NumberedImage {
    LazyImage* image;
    int index;
};
extern std::vector<NumberedImage> LeaderPortraitList;
extern std::vector<NumberedImage> FactionIconList;

void LoadLeaderPortraitsAndIcons();
// Null for a number that no picture has.
LazyImage* GetLeaderPortraitByIndex(int index);
LazyImage* GetFactionIconByIndex(int index);
int GetLeaderPortraitIndex(const LazyImage* image);  // 0xFFFF for a picture from elsewhere
int GetFactionIconIndex(const LazyImage* image);

// Gives each player without a portrait a random unused one.
void AssignRandomPortraits();

// The box with the portrait; the icon stands in its lower left corner.
void DrawPortrait(const Player& player, float x, float y, float width, float height, bool withIcon);
void DrawIcon(const Player& player, float x, float y, float size);

void ApplyPlayerModelPrefixes();
