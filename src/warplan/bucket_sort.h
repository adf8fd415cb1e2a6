/*
 * Spreads the items over buckets by where their score lies between the lowest and the highest,
 * then sorts each bucket the same way with its own, narrower range. Short lists and those at the
 * last level go to a stable comparison sort. The plain variant may spread six times, the square
 * root one just once.
 */
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <span>
#include <vector>

// Sorts for long lists, the highest score first. Equal scores keep their order. `score` gives that of an item.

namespace bucket_sort {

constexpr size_t BucketCount = 1024;
constexpr size_t LongestMerged = 128;
constexpr int Deepest = 5;

// `spread` bends the way from the lowest score, 0, to the highest, 1.
template <class Item, class Score, class Spread>
void Sort(std::span<Item> items, Score score, Spread spread, int levelsLeft) {
    if (items.size() <= LongestMerged || levelsLeft == 0) {
        std::ranges::stable_sort(items, std::greater(), score);
        return;
    }
    const auto [least, most] = std::ranges::minmax_element(items, {}, score);
    const float lowest = std::invoke(score, *least), range = std::invoke(score, *most) - lowest;
    // Equal scores need no sorting and would lead to a division by zero. Written this way, the
    // test also ends the sort for a range that is NaN.
    if (!(range > 0)) return;
    auto bucketOf = [&](const Item& item) {
        // Reversed, so that the highest score gets bucket 0. With scores from 0 to 10, a 5 gives
        // 511.5, rounded to 512, and lands in bucket 511.
        const float place = std::round(spread((std::invoke(score, item) - lowest) / range) * (BucketCount - 1));
        return BucketCount - 1 - (place > 0 ? std::min(size_t(place), BucketCount - 1) : 0);
    };

    // Counts are stored one slot further on, so that the running sum leaves in each slot the index
    // where its bucket begins.
    std::array<size_t, BucketCount + 1> starts{};
    for (const Item& item : items) starts[bucketOf(item) + 1]++;
    for (size_t bucket = 0; bucket < BucketCount; bucket++) starts[bucket + 1] += starts[bucket];
    std::array<size_t, BucketCount + 1> ends = starts;
    // Reads from a copy because `items` is overwritten meanwhile. Going through it in the old
    // order keeps equal scores in order, and each entry of `ends` stops just past its bucket.
    for (const Item& item : std::vector<Item>(items.begin(), items.end())) items[ends[bucketOf(item)]++] = item;
    for (size_t bucket = 0; bucket < BucketCount; bucket++)
        if (const size_t count = ends[bucket] - starts[bucket]; count > 1)
            Sort(items.subspan(starts[bucket], count), score, spread, levelsLeft - 1);
}

}  // namespace bucket_sort

template <class Item, class Score>
void BucketSortScoredList(std::span<Item> items, Score score) {
    bucket_sort::Sort(items, score, std::identity(), bucket_sort::Deepest + 1);
}

// For scores that crowd near the lowest.
template <class Item, class Score>
void BucketSortScoredListSqrt(std::span<Item> items, Score score) {
    // The root gives low scores more buckets: a share of 0.01 becomes 0.1, place 102 instead of
    // 10.
    bucket_sort::Sort(
        items, score, [](float share) { return std::sqrt(share); }, 1);
}
