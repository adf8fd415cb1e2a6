#pragma once

#include <string>
#include <vector>

#include "graph/movie.h"
#include "graph/sprite.h"

// Something that looks different for some factions: an entry for each faction, and the one for everybody else.
template <class T>
struct FactionVariants {
    T standard{};
    std::vector<T> byFaction;
};

// An image with variants.
struct ImageVariants : FactionVariants<AtlasSprite> {
    ImageVariants() = default;
    // The file is an image, looked for in each faction's folder too, or with isVariantFile a description:
    // an optional Default "file", then lines Variant FACTION "file".
    ImageVariants(const std::string& file, bool isVariantFile);
};

// An animation with variants. Without a file it is empty.
struct MovieVariants : FactionVariants<const Movie*> {
    MovieVariants() = default;
    MovieVariants(const std::string& file, bool isVariantFile);
};

// The images cut from a frame of the animations; frame 0 when there is no such frame.
ImageVariants ImageVariantsFromMovieFrame(const MovieVariants& movies, int frame);

// The variant of the player's faction when there is one, else the standard one. Null without a holder.
const AtlasSprite* GetImageVariant(const ImageVariants* holder, int player);
const Movie* GetMovieVariant(const MovieVariants* holder, int player);

// Whether the file can be read and begins with "Variant" or "Default".
bool IsVariantFile(const std::string& file);
inline bool IsModelVariantFile(const std::string& file) { return IsVariantFile(file); }
