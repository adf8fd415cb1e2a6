/*
 * Builds holders of images or animations by faction, from one file name or from a description, and
 * looks up what a player gets. Both constructors hand ReadVariants a loader that makes an entry
 * out of a name; the getters then go through ChooseVariant and turn a missing result into null.
 */
#include "graph/variants.h"

#include "core/files/factions.h"
#include "core/files/file.h"
#include "core/text/parser.h"
#include "graph/lazy_image.h"
#include "graph/variant_reading.h"

namespace {
// Fills the holder with what `load` makes of file names.
template <class T, class Load>
void ReadVariants(FactionVariants<T>& holder, const std::string& file, bool isVariantFile, Load load) {
    if (isVariantFile) return ReadVariantFile(holder, file, load);
    holder.standard = load(file);
    for (const Faction& faction : ModelPrefixList()) {
        std::string own = faction.Name + "/" + file;
        // An empty entry keeps the place of a faction without a file of its own, since
        // ChooseVariant finds entries by position.
        holder.byFaction.push_back(faction.FolderExists && FileExists(own.c_str()) ? load(own) : T{});
    }
}
}  // namespace

ImageVariants::ImageVariants(const std::string& file, bool isVariantFile) {
    ReadVariants(*this, file, isVariantFile, [](const std::string& name) { return AtlasSprite{GetLazyImage(name)}; });
}

MovieVariants::MovieVariants(const std::string& file, bool isVariantFile) {
    ReadVariants(*this, file, isVariantFile, [](const std::string& name) { return GetMovie(name); });
}

ImageVariants ImageVariantsFromMovieFrame(const MovieVariants& movies, int frame) {
    auto cut = [&](const Movie* movie) {
        if (!movie || movie->frames.empty()) return AtlasSprite{};
        // Of 5 frames, frame 7 or -1 gives frame 0.
        return movie->frames[frame >= 0 && size_t(frame) < movie->frames.size() ? size_t(frame) : 0];
    };
    ImageVariants images;
    images.standard = cut(movies.standard);
    for (const Movie* movie : movies.byFaction) images.byFaction.push_back(cut(movie));
    return images;
}

const AtlasSprite* GetImageVariant(const ImageVariants* holder, int player) {
    const AtlasSprite* sprite = holder ? &ChooseVariant(*holder, player) : nullptr;
    // The standard entry may lack an image as well, so the choice is tested once more.
    return sprite && sprite->image ? sprite : nullptr;
}

const Movie* GetMovieVariant(const MovieVariants* holder, int player) {
    return holder ? ChooseVariant(*holder, player) : nullptr;
}

bool IsVariantFile(const std::string& file) {
    Parser parser;
    return parser.OpenFile(file.c_str()) && parser.MatchEitherKeyword("Variant", "Default");
}
