// Bodies that somebody calls but that nobody has built yet.
#include "core/unbuilt.h"

#include <type_traits>

#include "graph/movie.h"
#include "graph/thick_polyline.h"
#include "graph/variants.h"

// movie.h
const Movie* GetMovie(const std::string&) {
    UNBUILT();
    // For a pointer the empty braces mean null, so a caller that gets this far sees no movie.
    return {};
}
const AtlasSprite* GetMovieFrameForSize(const Movie*, int, float) {
    UNBUILT();
    return {};
}
void CreateMovieTable() { UNBUILT(); }
void FreeMovieTable() { UNBUILT(); }

// thick_polyline.h
std::vector<PolylinePoint>& ResetThickPolylineBuffer() {
    UNBUILT();
    // A returned reference needs an object that outlives the call, hence the static vector.
    // remove_cvref_t strips the reference from the return type, because a reference can't be
    // defined without something to bind to.
    static std::remove_cvref_t<std::vector<PolylinePoint>&> none;
    return none;
}
void BatchThickPolyline(const std::vector<PolylinePoint>&, const Color&, float, float, float, LazyImage*, bool) {
    UNBUILT();
}
void AppendThickPolyline(const MapStruct*, const std::vector<PolylinePoint>&, const Color&, float, float, float,
                         LazyImage*, bool) {
    UNBUILT();
}

// variants.h
const AtlasSprite* GetImageVariant(const ImageVariants*, int) {
    UNBUILT();
    return {};
}
const Movie* GetMovieVariant(const MovieVariants*, int) {
    UNBUILT();
    return {};
}
bool IsVariantFile(const std::string&) {
    UNBUILT();
    return {};
}

// The members keep the defaults of FactionVariants: an empty standard entry and no entries by
// faction.
ImageVariants::ImageVariants(const std::string&, bool) { UNBUILT(); }
MovieVariants::MovieVariants(const std::string&, bool) { UNBUILT(); }
ImageVariants ImageVariantsFromMovieFrame(const MovieVariants&, int) {
    UNBUILT();
    return {};
}
