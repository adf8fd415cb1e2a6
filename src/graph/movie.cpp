/*
 * Reads animations into a table and picks their frames. GetMovie looks a name up in its normal
 * form; on the first request a MovieReader walks through the definition file, or a plain image
 * becomes a movie of one frame. The reader carries the current image, anchor and level from one
 * keyword to the next and sorts out the levels at the end. GetMovieFrameForSize relies on what
 * that leaves: levels in order of size, each with as many frames as the full size.
 */
#include "graph/movie.h"

#include <algorithm>
#include <cctype>
#include <memory>
#include <mutex>
#include <unordered_map>

#include "core/failure.h"
#include "core/files/file.h"
#include "core/text/parser.h"
#include "graph/lazy_image.h"

namespace {
constexpr int MostFrames = 4096;

std::mutex moviesLock;
std::unordered_map<std::string, std::unique_ptr<Movie>> movies;

bool IsMovieFile(const std::string& name) {
    std::string normal = NormalName(name);
    return normal.size() >= 5 && normal.compare(normal.size() - 5, 5, ".midx") == 0;
}

// Reads the body of an animation file.
class MovieReader {
  public:
    MovieReader(Parser& parser, Movie& movie) : parser(parser), movie(movie) {
        size_t slash = movie.name.find_last_of("/\\");
        if (slash != std::string::npos) folder = movie.name.substr(0, slash + 1);
    }

    void Read() {
        parser.ExpectKeyword("MOVIE");
        while (!parser.AtEnd() && !parser.MatchKeyword("[END]")) {
            if (parser.MatchKeyword("Level")) {
                BeginLevel(int(parser.ReadInt()));
            } else if (parser.MatchKeyword("Image")) {
                image = GetImage();
            } else if (parser.MatchKeyword("Anchor")) {
                anchor = parser.ReadFloat();
            } else if (parser.MatchKeyword("Frame")) {
                AddFrames(1, 1);
            } else if (parser.MatchKeyword("Frames")) {
                int count = int(parser.ReadInt()), columns = int(parser.ReadInt());
                AddFrames(count, columns);
            } else if (parser.MatchKeyword("Overlay")) {
                movie.overlay = {GetImage()};
                ReadRegion(movie.overlay);
                movie.overlayPeriod = int(parser.ReadInt());
            } else {
                std::string word(parser.ReadWord());
                parser.Commit();
                ReportParseError(parser, "Unexpected ident found: %s\n", word.c_str());
            }
        }
        FinishLevels();
    }

  private:
    LazyImage* GetImage() {
        std::string name = parser.ReadString();
        return GetLazyImage(name.find_first_of("/\\") == std::string::npos ? folder + name : name);
    }

    void ReadRegion(AtlasSprite& sprite) {
        sprite.sourceX = parser.ReadFloat();
        sprite.sourceY = parser.ReadFloat();
        sprite.sourceWidth = std::max(0.f, parser.ReadFloat());
        sprite.sourceHeight = std::max(0.f, parser.ReadFloat());
    }

    void BeginLevel(int size) {
        // Level 0 leaves no level, which sends the frames to the full size. Image and anchor carry
        // over from the level before.
        level = nullptr;
        if (size <= 0) return;
        movie.levels.push_back({size, {}});
        // Growing the list may move its elements, so the pointer is taken anew for each level.
        level = &movie.levels.back();
    }

    void AddFrames(int count, int columns) {
        AtlasSprite frame;
        frame.image = image;
        frame.anchorY = anchor;
        ReadRegion(frame);
        std::vector<AtlasSprite>& frames = level ? level->frames : movie.frames;
        // With 4000 frames present at most 96 more fit; a negative count adds none.
        count = std::clamp(count, 0, MostFrames - int(std::min<size_t>(frames.size(), MostFrames)));
        columns = std::max(1, columns);
        // Comes after ReadRegion, so the frame's numbers have been consumed and aren't taken for
        // keywords.
        if (!image) return ReportParseError(parser, "A frame before the first Image in %s\n", movie.name.c_str());
        for (int i = 0; i < count; i++) {
            AtlasSprite next = frame;
            // For 30 frames in rows of 8 from 0 192, each 256 x 192, number 10 is in column 2 of
            // row 1, at 512 384.
            next.sourceX += float(i % columns) * frame.sourceWidth;
            next.sourceY += float(i / columns) * frame.sourceHeight;
            frames.push_back(next);
        }
    }

    // Smaller levels stand for the full frames and keep their natural size.
    void FinishLevels() {
        // One index serves all sizes, so a level with fewer frames would be read past its end.
        // This waits for the end of the file, when the counts are final.
        std::erase_if(movie.levels, [&](const Movie::Level& l) { return l.frames.size() != movie.frames.size(); });
        std::sort(movie.levels.begin(), movie.levels.end(),
                  [](const Movie::Level& a, const Movie::Level& b) { return a.size < b.size; });
        for (Movie::Level& l : movie.levels)
            for (size_t i = 0; i < l.frames.size(); i++) {
                l.frames[i].width = int(movie.frames[i].sourceWidth);
                l.frames[i].height = int(movie.frames[i].sourceHeight);
            }
    }

    Parser& parser;
    Movie& movie;
    std::string folder;
    LazyImage* image = nullptr;
    Movie::Level* level = nullptr;
    float anchor = 0;
};
}  // namespace

const Movie* GetMovie(const std::string& file) {
    std::lock_guard guard(moviesLock);
    // The lock is held while the file is read, so two threads can't both read it. The reference
    // stays good if the table grows.
    std::unique_ptr<Movie>& movie = movies[NormalName(file)];
    if (movie) return movie.get();
    auto fresh = std::make_unique<Movie>();
    fresh->name = file;
    if (IsMovieFile(file)) {
        Parser parser;
        if (!parser.OpenFile(file.c_str())) FatalError("Movie file not found: %s!\n", file.c_str());
        MovieReader(parser, *fresh).Read();
    } else {
        if (!FileExists(file.c_str())) FatalError("Movie file not found: %s!\n", file.c_str());
        fresh->frames.push_back({GetLazyImage(file)});
    }
    movie = std::move(fresh);
    return movie.get();
}

const AtlasSprite* GetMovieFrameForSize(const Movie* movie, int frame, float drawnWidth) {
    if (!movie || movie->frames.empty()) return nullptr;
    size_t index = size_t(std::clamp(frame, 0, int(movie->frames.size()) - 1));
    // With levels 32, 64 and 128 a width of 50 takes 64, and 200 takes the full frame: a level is
    // shrunk, not enlarged.
    for (const Movie::Level& level : movie->levels)
        if (float(level.size) >= drawnWidth) return &level.frames[index];
    return &movie->frames[index];
}

void CreateMovieTable() { FreeMovieTable(); }

void FreeMovieTable() {
    std::lock_guard guard(moviesLock);
    // Destroys the movies, so pointers from GetMovie and to their frames must not be used
    // afterwards.
    movies.clear();
}
