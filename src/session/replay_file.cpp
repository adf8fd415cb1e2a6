#include <algorithm>
#include <ctime>
#include <filesystem>

#include "core/failure.h"
#include "core/files/data_checksums.h"
#include "core/files/file.h"
#include "core/files/folders.h"
#include "core/files/layers.h"
#include "core/log.h"
#include "net/message_queue.h"
#include "net/network_session.h"
#include "seams/loading.h"
#include "session/files/map_checksum.h"
#include "session/files/saved_games.h"
#include "session/game_end.h"
#include "session/game_modes.h"
#include "session/loading.h"
#include "session/peers.h"
#include "session/replay.h"
#include "state/game_parameters.h"
#include "state/map/map_struct.h"
#include "state/world_state.h"

namespace {

constexpr std::string_view Magic = "VARN REPLAY", FormatTag = "FMT#", NamesTag = "REPM";
constexpr int32_t FormatNumber = 1;
constexpr std::string_view CrashPrefix = "Crash_Replay_", FileEnding = ".bin";
// The world with which a replay begins passes through the files of a save.
constexpr const char* StartFiles[] = {"Replays/start.txt", "Replays/start.txt.remap.txt"};

struct Header {
    std::string mapPath;
    int32_t modeText = CampaignMode;
    std::array<std::vector<uint8_t>, std::size(StartFiles)> files;

    void Exchange(BitExchange form) {
        form(mapPath);
        form(modeText);
        for (std::vector<uint8_t>& file : files)
            form.List(
                file, [](BitExchange& bytes, uint8_t& byte) { bytes(byte); }, 8);
    }
};

int GetMountedModeText() { return GameModeLayer ? GetGameModeText() : CampaignMode; }

Header ReadHeader(const ReplayHead& replay) {
    BitStream stream(replay.header.data(), replay.header.size());
    Header header;
    header.Exchange(BitExchange::Reader(stream));
    if (stream.Exhausted()) throw DataError("The replay is damaged\n");
    return header;
}

void DeleteStartFiles() {
    for (const char* name : StartFiles) DeleteUserFile(name);
}

// A game that began as a save names no map.
DataChecksums GetChecksums(const std::string& mapPath) {
    DataChecksums checksums = LoadedChecksums;
    if (mapPath.ends_with("world.txt") || !ComputeMapChecksum(mapPath.c_str(), checksums[MapChecksum]))
        checksums[MapChecksum] = 0;
    return checksums;
}

std::string FormatNow() {
    std::time_t now = std::time(nullptr);
    std::tm local{};
    char text[64];
    std::strftime(text, sizeof text, "%Y/%m/%d  %H:%M", localtime_r(&now, &local));
    return text;
}

// The file's form in both directions. Numbers are little-endian; whatever doesn't fit is a DataError.
class ReplayFile {
  public:
    ReplayFile(const char* path, bool writing) : m_writing(writing) { m_file.Open(path, writing ? "wb" : "rb", true); }

    void ExchangeSummary(ReplayHead& replay) {
        Tag(Magic);
        Number(replay.lastTick);
        Counted<int32_t>(replay.dateText);
        Tag(FormatTag);
        Number(replay.formatNumber);
        if (replay.formatNumber != FormatNumber) throw DataError("The replay is of another version of the game\n");
        Tag(NamesTag);
        Tag("\x0A");  // the number of names
        for (std::string& name : replay.names) Counted<int16_t>(name);
    }

    void Read(Replay& replay) {
        ExchangeHead(replay);
        ReadBlocks(replay);
        m_file.Close();
    }
    void Write(ReplayHead& head, const std::vector<ReplayBlock*>& blocks) {
        ExchangeHead(head);
        for (ReplayBlock* block : blocks) Block(block->data, block->tick);
        ReplayBlock end;
        Block(end.data, end.tick);
        Flush();
        m_file.Close();
    }

  private:
    static void Require(bool sound) {
        if (!sound) throw DataError("The replay is damaged\n");
    }

    void ExchangeHead(ReplayHead& replay) {
        ExchangeSummary(replay);
        for (uint32_t& checksum : replay.checksums) Number(checksum);
        int32_t headerTick = 0;
        Require(Block(replay.header, headerTick));
    }

    // A game has a million of small messages.
    void Bytes(void* data, size_t size) {
        constexpr size_t LargePiece = 1 << 20;
        if (!m_writing) return Require(m_file.ReadUpTo(data, size) == size);
        const auto* bytes = static_cast<const uint8_t*>(data);
        m_unwritten.insert(m_unwritten.end(), bytes, bytes + size);
        if (m_unwritten.size() >= LargePiece) Flush();
    }
    void Flush() {
        m_file.Write(m_unwritten.data(), m_unwritten.size());
        m_unwritten.clear();
    }

    template <class T>
    void Number(T& value) {
        Bytes(&value, sizeof value);
    }

    void Tag(std::string_view tag) {
        std::string found(tag);
        Bytes(found.data(), found.size());
        Require(found == tag);
    }

    template <class Container>
    void Content(Container& bytes, int64_t length) {
        Require(m_writing || (length >= 0 && length <= m_file.Size() - m_file.Tell()));
        bytes.resize(static_cast<size_t>(length));
        Bytes(bytes.data(), bytes.size());
    }

    template <class Length>
    void Counted(std::string& text) {
        auto length = static_cast<Length>(text.size());
        Number(length);
        Content(text, length);
    }

    // False at the end.
    bool Block(std::vector<uint8_t>& data, int32_t& tick) {
        auto length = static_cast<int32_t>(data.size());
        Number(length);
        if (length == 0) return false;
        Number(tick);
        Content(data, length);
        return true;
    }

    void ReadBlocks(Replay& replay) {
        for (ReplayBlock block; Block(block.data, block.tick); block = {}) {
            Require(block.tick >= (replay.blocks.empty() ? 0 : replay.blocks.back().tick));
            replay.blocks.push_back(std::move(block));
        }
    }

    FileStruct m_file;
    const bool m_writing;
    std::vector<uint8_t> m_unwritten;
};

bool WriteCrashReplay(const char* path) { return Session.replayRecorder && Session.replayRecorder->WriteFile(path); }

// Gives the path of the world's text.
const char* UnpackStart(const Header& header) {
    CloseGame();
    if (header.modeText != GetMountedModeText()) SelectGameMode(header.modeText, true, false);
    for (size_t i = 0; i < header.files.size(); i++) {
        FileStruct file;
        file.Open(StartFiles[i], "wb", true);
        file.Write(header.files[i].data(), header.files[i].size());
        file.Close();
    }
    return StartFiles[0];
}

// The file has the names that the game showed: "Anna (Gallia)".
void NameLeaders(const ReplayHead& replay) {
    for (int i = 0; i < PlayerCount; i++) {
        const std::string &name = replay.names[i], nation = " (" + PlayerTable[i].ResolvedName + ")";
        if (name.ends_with(nation)) GiveSlotToHuman(i, name.substr(0, name.size() - nation.size()).c_str());
    }
}

}  // namespace

// The messages stay where they are for as long as the recorder lives, and how the game began doesn't change. The list
// of the messages is long: all copies of the function share it.
std::function<bool(const char* path)> Replay::PrepareFile() {
    const auto list = std::make_shared<std::vector<ReplayBlock*>>();
    for (ReplayBlock& block : blocks)
        if (block.tick != ReplayBlock::NotApplied) list->push_back(&block);
    return [recorder = shared_from_this(), date = FormatNow(), list](const char* path) {
        ReplayHead head = *recorder;
        head.dateText = date;
        std::vector<ReplayBlock*>& blocks = *list;
        if (head.header.empty()) return false;
        std::ranges::stable_sort(blocks, {}, &ReplayBlock::tick);
        head.lastTick = blocks.empty() ? 0 : blocks.back()->tick;
        try {
            GuardedLoad guard;
            ReplayFile(path, true).Write(head, blocks);
            return true;
        } catch (const DataError& error) {
            LogWarning("The replay can't be written: %s", error.what());
            return false;
        }
    };
}

void StartReplayRecording() {
    DetachReplayEntries();
    Session.replayRecorder = std::make_shared<Replay>();
    Session.replayRecorder->formatNumber = FormatNumber;
    SetCrashReplayWriter(WriteCrashReplay);
}

void NoteStartOfReplay() {
    Replay* replay = Session.replayRecorder.get();
    if (!replay || !replay->header.empty()) return;
    Header header{CurrentMap->MapPath, GetMountedModeText(), {}};
    try {
        GuardedLoad guard;
        WriteWorldText(StartFiles[0]);
    } catch (const DataError& error) {
        return LogWarning("The game can't be recorded: %s", error.what());
    }
    for (size_t i = 0; i < header.files.size(); i++) ReadWholeFile(StartFiles[i], header.files[i]);
    DeleteStartFiles();

    BitStream stream;
    header.Exchange(BitExchange::Writer(stream));
    replay->header.assign(stream.Data(), stream.Data() + stream.ByteCount());
    replay->checksums = GetChecksums(header.mapPath);  // now: a crash is no time to read a map
    for (int player = 0; player < PlayerCount; player++)
        if (PlayerTable[player].Active) replay->names[player] = PlayerTable[player].DisplayName;
    for (ReplayBlock& block : replay->blocks)
        block.tick = ReplayBlock::NotApplied;  // what has happened is in the world
}

bool IsCrashReplay(const std::string& path) { return path.starts_with(CrashPrefix); }

std::vector<std::string> ListReplayFiles() {
    std::vector<std::pair<std::filesystem::file_time_type, std::string>> files;
    for (const std::string folder : {"Replays/", ""})
        for (const std::string& name : ListLayerFiles(folder.c_str(), {.kind = LayerChoice::User, .mod = {}})) {
            if (!name.ends_with(FileEnding) || (folder.empty() && !IsCrashReplay(name))) continue;
            std::error_code ignored;
            files.emplace_back(std::filesystem::last_write_time(UserFolder() + folder + name, ignored), folder + name);
        }
    std::ranges::sort(files, std::greater());
    std::vector<std::string> paths;
    for (const auto& file : files) paths.push_back(file.second);
    return paths;
}

std::optional<Replay> ReadReplaySummary(const char* path) {
    try {
        GuardedLoad guard;
        Replay replay;
        ReplayFile(path, false).ExchangeSummary(replay);
        return replay;
    } catch (const DataError&) {
        return std::nullopt;
    }
}

bool LoadReplay(const char* path) {
    auto replay = std::make_shared<Replay>();
    GameParameters setup;
    Header header;
    try {
        GuardedLoad guard;
        ReplayFile(path, false).Read(*replay);
        header = ReadHeader(*replay);
        setup.MapPath = UnpackStart(header);
    } catch (const DataError& error) {
        ShowLoadFailure(error.what());
        return false;
    }
    const bool loaded = LoadGameWorld(setup, {.referenceWorldOnly = true});
    DeleteStartFiles();
    if (!loaded) return false;
    // Only now: the map may have brought a mod of its own.
    if (replay->checksums != GetChecksums(header.mapPath)) {
        CloseGame();
        ShowLoadFailure("The replay was made with other game data\n");
        return false;
    }

    LocalPlayer = -1;
    GameEndState = GameInProgress;
    Session.replayRecorder.reset();
    Session.replayPlayer = replay;
    NameLeaders(*replay);
    replay->nextTick = referenceWorld->tick;
    replay->TakeSeekPoint();
    return true;
}
