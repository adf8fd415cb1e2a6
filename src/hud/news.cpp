#include "hud/news.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "core/hotkeys.h"
#include "core/text/language.h"
#include "core/text/text_format.h"
#include "core/ui_clock.h"
#include "graph/fonts.h"
#include "hud/hud_parts.h"
#include "session/journal/log.h"
#include "session/view/game_keys.h"
#include "warplan/view/plan_editing.h"

using namespace hudkit;

namespace {

constexpr int ShownTicks = 240, NewsFadeTicks = 40, PatienceTicks = 600;
constexpr int NewsTextSize = 3;

struct News {
    const EventLogEntry* entry;  // that it shows, else a text of its own
    std::string text;
    Color lamp;
    NewsOf whom;
    int64_t arrival = UITick;
    int64_t expiry = 0;  // 0 until it is shown
    int count = 1;
    bool explainsPause = false;
};
std::vector<News> All;  // in the order in which they are shown

std::string GetText(const News& news) {
    constexpr int PausedText = 3675;
    if (!news.entry) return news.count > 1 ? FormatText("%s  x%d", news.text, news.count) : news.text;
    return news.explainsPause ? FormatText(GetUIString(PausedText), news.entry->text, GetHotkeyText(PauseHotkey))
                              : news.entry->text;
}

struct NewsPlace {
    float left, right, centreX, y;
    bool isAboveClock;  // where one card has to do, and a long one grows upwards
};

// Over the map below the upper edge; beside an open panel a single one above the clock.
NewsPlace FindPlace(const GameHud& hud) {
    const float above = ScreenHeight() - Sy(140), exitLeft = ScreenWidth() - SkinWidth(Clock2_Background) - Sx(400);
    auto between = [&](float left, float right) { return NewsPlace{left, right, (left + right) / 2, above, true}; };
    if (hud.rightPanel.IsShown()) return between(GetReserveColumnWidth() + Sx(SliderStripWidth), exitLeft);
    if (hud.leftPanel.IsShown()) return between(0, exitLeft - Sx(SliderStripWidth) / 2);
    if (hud.bottomPanel.IsShown()) return between(Sx(880), exitLeft);
    if (IsPlanOpen())
        return between(hud.unitPanelSize.x, ScreenWidth() + OffsetX(MiniMenu2_Background) +
                                                OffsetX(Main2_Research_Button) - OffsetX(Main2_Construction_Icon));
    const Box& scores = hud.rightPanelPlace;
    return {std::max(hud.placement.barRight, OffsetX(Main2_Journal_Background_Center)),
            scores.width > 0 ? scores.x : ScreenWidth(), ScreenWidth() / 2, std::max(Sy(116), GetCountdownBottom()),
            false};
}

// Gives the height.
float DrawCard(const News& news, const NewsPlace& place, float y) {
    const float alpha = std::clamp(float(news.expiry - UITick) / NewsFadeTicks, 0.f, 1.f);
    const std::string text = GetText(news);
    const float lampWidth = Sx(8), margin = Sx(20), edge = Sx(24), lineHeight = LineHeight(NewsTextSize);
    const float room = std::min(place.right - place.left - 2 * edge, Sx(1400)) - 2 * margin - lampWidth;
    const int size = FindFontSizeForWidth(text, room, NewsTextSize, 2);
    const float fullWidth = TextWidth(text, size);
    const bool fits = fullWidth <= room;
    // Lines of about the same length, with some room for their ends.
    const float width = fits ? fullWidth : std::min(room, 1.15f * fullWidth / std::ceil(fullWidth / room));
    const float textHeight = fits ? LineHeight(size) : WrappedHeight(width, text, size);
    const float height = std::max(textHeight, lineHeight) + 0.4f * lineHeight;
    Box card{0, std::round(place.isAboveClock ? y + 1.4f * lineHeight - height : y),
             std::round(width + 2 * margin + lampWidth), std::round(height)};
    card.x = std::round(
        std::max(std::min(place.centreX - card.width / 2, place.right - edge - card.width), place.left + edge));
    Fill(card, ScaledColor(PaletteInk, 0.85f * alpha));
    Fill({card.x, card.y, lampWidth, card.height}, ScaledColor(news.lamp, alpha));
    const float textX = card.x + lampWidth + margin, textY = card.CentreY() - textHeight / 2;
    const Color color = ScaledColor(news.whom == NewsOf::Us ? PaletteTitle : PaletteText, alpha);
    fits ? Write(textX, textY, text, size, color) : WriteWrapped(textX, textY, width, text, size, color);
    return height;
}

}  // namespace

static void ProlongNews(News& news) {
    if (news.expiry) news.expiry = UITick + ShownTicks;
}

// Ours come first.
static void Add(const News& news) {
    const auto place = news.whom == NewsOf::Us ? std::ranges::find(All, NewsOf::Others, &News::whom) : All.end();
    All.insert(place, news);
}

void ShowNews(const std::string& text, const Color& lamp, NewsOf whom) {
    const auto same = std::ranges::find(All, text, &News::text);
    if (same == All.end()) return Add({nullptr, text, lamp, whom});
    same->count++;
    ProlongNews(*same);
}

void ShowNews(const EventLogEntry* entry, const Color& lamp) {
    if (!entry) return;
    const auto same = std::ranges::find(All, entry, &News::entry);
    same == All.end() ? Add({entry, "", lamp, NewsOf::Us}) : ProlongNews(*same);
}

bool AddToNews(const std::string& beginning, const std::string& more) {
    const auto it = std::ranges::find_if(All, [&](const News& news) { return news.text.starts_with(beginning); });
    if (it == All.end()) return false;
    it->text += ", " + more;
    ProlongNews(*it);
    return true;
}

void WithdrawNews(const std::string& text) {
    std::erase_if(All, [&](const News& news) { return news.text == text; });
}

void ShowPauseNews(const EventLogEntry* reason) {
    std::erase_if(All, [&](const News& news) { return news.explainsPause || (reason && news.entry == reason); });
    constexpr int StandsStillText = 3685;
    const std::string text = reason ? "" : FormatText(GetUIString(StandsStillText), GetHotkeyText(PauseHotkey));
    News news{reason, text, PaletteSand, NewsOf::Us};
    news.explainsPause = true;
    All.insert(All.begin(), news);  // it explains what the player sees just now
}

void WithdrawPauseNews() { std::erase_if(All, &News::explainsPause); }

void ClearNews() { All.clear(); }

void DrawNews(const GameHud& hud) {
    std::erase_if(All, [](const News& news) {
        if (news.expiry) return UITick >= news.expiry;
        return news.whom == NewsOf::Others && UITick - news.arrival > PatienceTicks;
    });
    const NewsPlace place = FindPlace(hud);
    FontFaceScope face(FontCondensed);
    float y = place.y;
    const size_t most = place.isAboveClock ? 1 : 4;
    for (size_t i = 0; i < std::min(most, All.size()); i++) {
        News& news = All[i];
        if (!news.expiry) news.expiry = UITick + ShownTicks;
        y += DrawCard(news, place, y) + 0.15f * LineHeight(NewsTextSize);
    }
    FinishLayer();
}
