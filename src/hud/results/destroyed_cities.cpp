// The last page of the results: a card for each city.
#include <algorithm>
#include <cmath>

#include "core/text/language.h"
#include "core/text/text.h"
#include "core/text/text_format.h"
#include "graph/fonts.h"
#include "hud/choosers.h"
#include "hud/results/results_pages.h"
#include "state/map/map_struct.h"
#include "state/player.h"
#include "ui/skin_frame.h"
#include "ui/texts.h"

using namespace hudkit;

namespace {

enum {
    NowText = 2911,
    DeadText = 2912,
    DeadShareText = 2913,
    HitsText = 2914,
    DestructionText = 2915,
    StruckOnlyText = 2916,
    SortByText = 2917,
    FirstOrderText = 2918,
};
constexpr int LineSize = 3, FactCount = 6;
constexpr float CardWidth = 420, PictureHeight = 220;

float GetShareLeft(const City& city) {
    return city.OriginalPopulation > 0 ? float(city.Population.reference) / float(city.OriginalPopulation) : 1;
}

// The larger, the further ahead.
double GetSortKey(const City& city, CityOrder order) {
    switch (order) {
        case CityOrder::PopulationBefore:
            return city.OriginalPopulation;
        case CityOrder::PopulationNow:
            return city.Population.reference;
        case CityOrder::ShareLeft:
            return -GetShareLeft(city);
        case CityOrder::Strikes:
            return city.StrikeCount.reference;
        case CityOrder::Destruction:
            return city.StrikeLoad.reference;
        default:
            return city.OriginalPopulation - city.Population.reference;
    }
}

float GetCardHeight() { return Sy(PictureHeight) + 1.5f * LineHeight(5) + FactCount * 1.1f * LineHeight(LineSize); }

void DrawCard(const City& city, const Box& card) {
    const Player& owner = PlayerTable[city.Owner];
    DrawHeaderWindowFrame(card.x, card.y, card.width, card.height);
    WriteCentred(
        {card.x, card.y - SkinHeight(Main2_HeaderWindowTop_Left), card.width, SkinHeight(Main2_HeaderWindowTop_Left)},
        NameOf(owner), 3, owner.CurrentColor);
    PaintFitted(city.GetSizeImage(), {card.x, card.y + Sy(12), card.width, Sy(PictureHeight - 20)});
    float y = card.y + Sy(PictureHeight);
    Write(card.CentreX(), y, city.ShownName, 5, PaletteTitle, Centre);
    y += 1.5f * LineHeight(5);

    const std::pair<int, std::string> facts[FactCount] = {
        {PopulationText, FormatCompactNumber(city.OriginalPopulation)},
        {NowText, FormatCompactNumber(city.Population.reference)},
        {DeadText, FormatCompactNumber(city.OriginalPopulation - city.Population.reference)},
        {DeadShareText, FormatText("%3.2f%%", 100 * (1 - GetShareLeft(city)))},
        {HitsText, std::to_string(city.StrikeCount.reference)},
        {DestructionText, std::to_string(std::lround(city.StrikeLoad.reference))}};
    for (const auto& [label, value] : facts) {
        Write(card.x, y, GetUIString(label), LineSize);
        Write(card.Right(), y, value, LineSize, PaletteSand, Right);
        y += 1.1f * LineHeight(LineSize);
    }
}

void DrawCards(ResultsScreen& results, const Box& area) {
    const std::vector<const City*> cities =
        SortCityStatistics(results.shownPlayers, results.cityOrder, results.struckCitiesOnly);
    const float width = area.width - Sx(48), rowPitch = GetCardHeight() + Sy(128);
    const int columns = std::max(int(width / Sx(CardWidth + 80)), 1), count = int(cities.size());
    ScrolledList& list = results.cities;
    list.Begin({area.Right() - Sx(26), area.y, Sx(26), area.height});
    {
        ClipScope clip(area);
        for (int i = 0; i < count; i++) {
            const float x = area.x + width * (float(i % columns) + 0.5f) / float(columns) - Sx(CardWidth) / 2;
            const float y = area.y + Sy(84) + rowPitch * float(i / columns) - list.offset;
            if (y > area.y - rowPitch && y < area.Bottom() + rowPitch)
                DrawCard(*cities[i], {std::round(x), std::round(y), Sx(CardWidth), GetCardHeight()});
        }
    }
    list.End(rowPitch * float((count + columns - 1) / columns));
    list.DrawBar();
}

void DrawOrderChoice(ResultsScreen& results, float right, float y) {
    constexpr int Size = 4, Orders = int(CityOrder::Count);
    float width = 0;
    for (int order = 0; order < Orders; order++)
        width = std::max(width, TextWidth(GetUIString(FirstOrderText + order), Size));
    Box row{right - width, y - LineHeight(Size) / 4, width, 1.5f * LineHeight(Size)};
    Write(row.x - Sx(48), y, GetUIString(SortByText), Size, PaletteText, Right);
    FinishLayer();
    if (results.orderListOpen) DrawWindowFrame(row.x, row.y, row.width, Orders * row.height);
    for (int order = 0; order < Orders; order++) {
        if (!results.orderListOpen && CityOrder(order) != results.cityOrder) continue;
        WriteCentred(row, GetUIString(FirstOrderText + order), Size, row.HasMouse() ? PaletteHovered : PaletteSand);
        if (row.HasMouse()) results.hover.cityOrder = order;
        row.y += row.height;
    }
}

}  // namespace

std::vector<const City*> SortCityStatistics(PlayerSet players, CityOrder order, bool struckOnly) {
    std::vector<const City*> cities;
    for (const auto& city : CurrentMap->Cities)
        if (players.Has(city->Owner) && !(struckOnly && city->Population.reference == city->OriginalPopulation))
            cities.push_back(city.get());
    std::ranges::stable_sort(cities, [&](const City* a, const City* b) {
        return order == CityOrder::Name ? a->ShownName < b->ShownName : GetSortKey(*a, order) > GetSortKey(*b, order);
    });
    return cities;
}

void DrawDestroyedCities(ResultsScreen& results, const Box& area) {
    FontFaceScope face(FontCondensed);
    DrawCards(results, area);
    const float y = area.y - Sy(64);
    DrawOrderChoice(results, area.Right() - Sx(64), y);
    results.hover.checkBox = DrawCheckBox(area.x + Sx(48), y - Sy(6), results.struckCitiesOnly, StruckOnlyText, 4);
}
