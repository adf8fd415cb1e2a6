#include "graph/variants.h"

#include "core/factions.h"
#include "core/file.h"
#include "core/parser.h"
#include "graph/lazy_image.h"

namespace {
bool IsNone(const AtlasSprite& sprite) { return !sprite.image; }
bool IsNone(const Movie* movie) { return !movie; }

// Fills the holder with what `load` makes of file names.
template <class T, class Load>
void ReadVariants(FactionVariants<T>& holder, const std::string& file, bool isVariantFile, Load load) {
    const std::vector<Faction>& factions = ModelPrefixList();
    if (!isVariantFile) {
        holder.standard = load(file);
        holder.byFaction.resize(factions.size());
        for (size_t i = 0; i < factions.size(); i++) {
            std::string own = factions[i].Name + "/" + file;
            if (factions[i].FolderExists && FileExists(own.c_str())) holder.byFaction[i] = load(own);
        }
        return;
    }
    Parser parser;
    if (!parser.OpenFile(file.c_str())) return;
    if (parser.MatchKeyword("Default")) holder.standard = load(parser.ReadString());
    holder.byFaction.assign(factions.size(), holder.standard);
    while (parser.MatchKeyword("Variant")) {
        int64_t faction = parser.ReadInt();
        std::string name = parser.ReadString();
        if (faction >= 0 && size_t(faction) < holder.byFaction.size()) holder.byFaction[size_t(faction)] = load(name);
    }
    for (const T& variant : holder.byFaction)
        if (IsNone(holder.standard)) holder.standard = variant;
}

template <class T>
const T& ForPlayer(const FactionVariants<T>& holder, int player) {
    int faction = GetPlayerPrefix(player);
    if (faction < 0 || size_t(faction) >= holder.byFaction.size()) return holder.standard;
    const T& variant = holder.byFaction[size_t(faction)];
    return IsNone(variant) ? holder.standard : variant;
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
        return movie->frames[frame >= 0 && size_t(frame) < movie->frames.size() ? size_t(frame) : 0];
    };
    ImageVariants images;
    images.standard = cut(movies.standard);
    for (const Movie* movie : movies.byFaction) images.byFaction.push_back(cut(movie));
    return images;
}

const AtlasSprite* GetImageVariant(const ImageVariants* holder, int player) {
    const AtlasSprite* sprite = holder ? &ForPlayer(*holder, player) : nullptr;
    return sprite && sprite->image ? sprite : nullptr;
}

const Movie* GetMovieVariant(const MovieVariants* holder, int player) {
    return holder ? ForPlayer(*holder, player) : nullptr;
}

bool IsVariantFile(const std::string& file) {
    Parser parser;
    return parser.OpenFile(file.c_str()) && parser.MatchEitherKeyword("Variant", "Default");
}
