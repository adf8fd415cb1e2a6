/*
 * Checks that a published raster can be replaced or edited while others read it. A reader holds on
 * to the raster it got from Read, even after Publish has put another or none in its place. Edit
 * has to work on the latest raster, so that two editing threads don't overwrite each other's work.
 */
#include "state/map/published_raster.h"

#include <thread>

#include <gtest/gtest.h>

static std::unique_ptr<EncodedMapRaster> Uniform(int value) {
    return EncodedMapRaster::FromMapRaster(MapRaster(64, value));
}

TEST(PublishedRaster, ReadersKeepWhatTheyBeganWith) {
    PublishedRaster published;
    EXPECT_FALSE(published.Read());
    published.Publish(Uniform(1));
    RasterReader first = published.Read();
    published.Publish(Uniform(2));
    RasterReader second = published.Read();
    published.Publish(nullptr);
    EXPECT_EQ(first->SampleAt(0.5f, 0.25f), 1);
    EXPECT_EQ(second->SampleAt(0.5f, 0.25f), 2);
    EXPECT_FALSE(published.Read());
}

// Every raster is uniform, so a reader that meets two values has seen a raster change or die.
TEST(PublishedRaster, ManyThreadsReadWhileOthersReplaceAndEdit) {
    PublishedRaster published;
    published.Publish(Uniform(1));
    std::atomic<bool> stop{false};
    std::atomic<int> torn{0};
    std::vector<std::thread> readers;
    for (int t = 0; t < 4; t++)
        readers.emplace_back([&] {
            while (!stop)
                if (RasterReader raster = published.Read()) {
                    int value = raster->SampleFixed(0, 0);
                    for (int i = 0; i < 50; i++) torn += raster->SampleFixed(i * 2000, i * 1000) != value;
                }
        });
    // Each edit adds one to the value it finds. Two threads with 300 edits each, starting from 1,
    // must end at 601; a lost edit would leave less.
    auto editOften = [&] {
        for (int i = 0; i < 300; i++)
            published.Edit([](EncodedMapRaster& raster) { raster = *Uniform(raster.SampleFixed(0, 0) + 1); });
    };
    std::thread editor(editOften);
    editOften();
    editor.join();
    // Readers are stopped only after both editors are done, so they read during all the edits.
    stop = true;
    for (std::thread& reader : readers) reader.join();
    EXPECT_EQ(torn, 0);
    EXPECT_EQ(published.Read()->SampleFixed(0, 0), 601);  // no edit was lost
}
