#include "players/portraits.h"

#include <algorithm>
#include <set>

#include "core/files/factions.h"
#include "core/files/file.h"
#include "core/random.h"
#include "core/text/text.h"
#include "graph/batch2d.h"
#include "graph/color.h"
#include "graph/lazy_image.h"
#include "state/player.h"

std::vector<NumberedImage> LeaderPortraitList;
std::vector<NumberedImage> FactionIconList;

namespace {

// The digits before the extension, when the prefix stands before them; -1 for others.
int NumberOf(std::string_view file, std::string_view prefix) {
    std::string_view stem = file.substr(0, file.rfind('.'));
    size_t digits = stem.size();
    while (digits > 0 && stem[digits - 1] >= '0' && stem[digits - 1] <= '9') digits--;
    std::string_view before = stem.substr(0, digits);
    if (before.size() < prefix.size() || !EqualNoCase(before.substr(before.size() - prefix.size()), prefix)) return -1;
    int64_t number;
    return digits < stem.size() && ParseNumber(stem.substr(digits), number) && number < 0xFFFF
               ? static_cast<int>(number)
               : -1;
}

std::vector<NumberedImage> ListImages(const std::string& folder, std::string_view prefix) {
    std::vector<NumberedImage> images;
    std::vector<LazyImage*> unnumbered;
    std::set<int> used;
    for (const std::string& file : ListDataFolderFiles(folder.c_str())) {
        size_t dot = file.rfind('.');
        if (dot == std::string::npos) continue;
        std::string_view extension = std::string_view(file).substr(dot);
        if (!EqualNoCase(extension, ".jpg") && !EqualNoCase(extension, ".png")) continue;
        LazyImage* image = GetLazyImage(folder + "/" + file);
        int number = NumberOf(file, prefix);
        if (number < 0) {
            unnumbered.push_back(image);
            continue;
        }
        images.push_back({image, number});
        used.insert(number);
    }
    int next = 0;
    for (LazyImage* image : unnumbered) {
        while (used.contains(next)) next++;
        images.push_back({image, next++});
    }
    std::ranges::stable_sort(images, {}, &NumberedImage::index);
    return images;
}

LazyImage* FindImage(const std::vector<NumberedImage>& list, int index) {
    auto entry = std::ranges::find(list, index, &NumberedImage::index);
    return index >= 0 && entry != list.end() ? entry->image : nullptr;
}

int FindIndex(const std::vector<NumberedImage>& list, const LazyImage* image) {
    auto entry = std::ranges::find(list, image, &NumberedImage::image);
    return entry != list.end() ? entry->index : 0xFFFF;
}

}  // namespace

void LoadLeaderPortraitsAndIcons() {
    LeaderPortraitList = ListImages("IMAGES/LEADERS", "LEADER_");
    FactionIconList = ListImages("IMAGES/FACTION_ICONS", "ICON_");
}

LazyImage* GetLeaderPortraitByIndex(int index) { return FindImage(LeaderPortraitList, index); }
LazyImage* GetFactionIconByIndex(int index) { return FindImage(FactionIconList, index); }
int GetLeaderPortraitIndex(const LazyImage* image) { return FindIndex(LeaderPortraitList, image); }
int GetFactionIconIndex(const LazyImage* image) { return FindIndex(FactionIconList, image); }

void AssignRandomPortraits() {
    std::vector<LazyImage*> free;
    for (const NumberedImage& portrait : LeaderPortraitList)
        if (std::none_of(PlayerTable.begin(), PlayerTable.begin() + PlayerCount,
                         [&](const Player& player) { return player.Portrait == portrait.image; }))
            free.push_back(portrait.image);
    for (int i = 0; i < PlayerCount; i++) {
        if (PlayerTable[i].Portrait) continue;
        if (free.empty())
            for (const NumberedImage& portrait : LeaderPortraitList) free.push_back(portrait.image);
        if (free.empty()) {
            PlayerTable[i].Portrait = GetLazyImage("IMAGES/LEADERS/LEADER_0.png");
            continue;
        }
        LazyImage*& picked = free[RandomShort() % free.size()];
        PlayerTable[i].Portrait = picked;
        picked = free.back();
        free.pop_back();
    }
}

void DrawPortrait(const Player& player, float x, float y, float width, float height, bool withIcon) {
    Color back = ScaledColor(player.CurrentColor, 0.25f);
    BatchFilledRect(x, y, x + width, y + height, back);
    FlushSpriteBatch();
    if (player.Portrait) DrawLazyImageQuad(player.Portrait, x, y, 0, width, height);
    if (withIcon) DrawIcon(player, x, y + 0.75f * height, 0.25f * height);
}

void DrawIcon(const Player& player, float x, float y, float size) {
    if (player.Icon) DrawLazyImageQuad(player.Icon, x, y, 0, size, size);
}

void ApplyPlayerModelPrefixes() {
    for (int i = 0; i < MaxPlayers; i++) SetPlayerPrefix(i, PlayerTable[i].ModelPrefix.c_str());
}
