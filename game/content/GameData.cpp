/*
 * Turns the JSON resources into balance data, maps and tile tables, and makes one version of the
 * balance data active. Versions can share a file, so a version is first mapped to its file's
 * version, and both numbers go to `BalanceTools::Activate`. During the start a worker can parse
 * the last version ahead of time; the loading then takes that result, reads the file itself when
 * there is none, and falls back to the latest version. `Read` serves other versions from a cache
 * of its own, behind a mutex, and leaves the active one alone.
 */
#include "game/content/GameData.h"

#include <future>
#include <map>
#include <mutex>
#include <stdexcept>

#include "engine/base/Workers.h"
#include "engine/storage/Encoding.h"
#include "engine/storage/Files.h"
#include "engine/storage/Preferences.h"
#include "engine/storage/Resources.h"
#include "game/content/BalanceTools.h"
#include "game/content/ContentVersions.h"
#include "game/lib/Logger.h"
#include "game/lib/StringSerializationApi.h"
#include "game/lib/Text.h"

namespace game {

namespace {

using BalanceDataPtr = std::shared_ptr<BalanceData>;

// Holds the version that was asked for, not that of its file: 24 is stored as 24 although its data
// lie in file 22.
constexpr const char* kLastVersion = "LastLoadedBDataVersion";
/// Stands behind the text when its digest is taken. It tells accidents from edits by hand, no more.
constexpr char kChecksumByte = 0x5A;

// Filled by `StartPreloadingBalanceData` and emptied by the `get` in `ActivatePreloaded`, so one
// preload serves one activation.
std::future<BalanceDataPtr> preloaded;

std::string FileOf(const std::string& name) { return "content/" + name + ".json"; }

template <class T>
T Parse(const std::string& name, std::string_view text) {
    try {
        return StringSerializationApi::Deserialize<T>(text);
    } catch (const engine::JsonError& error) {
        // Thrown anew with the file's name, which the deserializer does not get.
        throw engine::JsonError(name + ".json", error.what());
    }
}

template <class T>
T ReadContent(const std::string& name) {
    const std::optional<std::string> text = engine::Resources::Text(FileOf(name));
    if (!text) throw std::runtime_error("The content file " + FileOf(name) + " is missing");
    return Parse<T>(name, *text);
}

// Files before version 18 have no checksum and pass. A missing checksum counts as a mismatch. The
// digest covers the whole text, so any edit of a balance file needs a new checksum beside it.
bool MatchesChecksum(int fileVersion, std::string_view text) {
    if (fileVersion < ContentVersionManager::FIRST_CONTENT_VERSION_WITH_CHECKSUM) return true;
    const std::string name = "content/BalanceData" + std::to_string(fileVersion) + "_c.txt";
    const std::optional<std::string> checksum = engine::Resources::Text(name);
    if (!checksum) Logger::Error("The checksum " + name + " is missing");
    return checksum && *checksum == GameData::ChecksumOf(text);
}

BalanceDataPtr ParseBalanceData(int fileVersion, const std::string& text, bool isGenuine) {
    const auto data =
        std::make_shared<BalanceData>(Parse<BalanceData>("BalanceData" + std::to_string(fileVersion), text));
    // Only the campaign is emptied; the other balance data stay usable, and the load still counts
    // as a success.
    if (!isGenuine) data->MapCampaign = {};
    return data;
}

std::optional<std::string> BalanceText(int fileVersion) {
    return engine::Resources::Text(FileOf("BalanceData" + std::to_string(fileVersion)));
}

/// None when the file is missing.
BalanceDataPtr ReadFileOf(int version) {
    const int fileVersion = ContentVersionManager::MapBdataVersionToDifferentContentVersionFile(version);
    const std::optional<std::string> text = BalanceText(fileVersion);
    if (text) return ParseBalanceData(fileVersion, *text, MatchesChecksum(fileVersion, *text));
    Logger::Error(Format("Couldn't load balancedata version {0}", version));
    return nullptr;
}

int LastVersion() {
    return engine::Preferences::Main().GetInt(kLastVersion, ContentVersionManager::LATEST_CONTENT_VERSION);
}

/// Answers false when there was nothing to activate.
bool ActivatePreloaded(int version) {
    if (!preloaded.valid()) return false;
    const int fileVersion = ContentVersionManager::MapBdataVersionToDifferentContentVersionFile(version);
    try {
        // Waits for the worker if it is still parsing. An exception from the parsing comes out
        // here, is logged and becomes false, so that the caller goes on to read the file itself.
        const BalanceDataPtr data = preloaded.get();
        // The data must name the file's version, not the one asked for: 22 for version 24.
        return data->DataVersion == fileVersion && BalanceTools::Activate(data, fileVersion, version);
    } catch (const std::exception& error) {
        Logger::Exception(error);
        return false;
    }
}

}  // namespace

std::string GameData::ChecksumOf(std::string_view balanceText) {
    // The 20 bytes of a SHA-1 digest become 28 characters in Base64, the last of them padding.
    const auto digest = engine::Sha1(std::string(balanceText) + kChecksumByte);
    return engine::ToBase64({reinterpret_cast<const char*>(digest.data()), digest.size()});
}

// Has an effect only when called before `LoadLastOrLatestBalanceDataFromResources`. The text and
// its checksum are read on the calling thread; the parsing alone goes to the worker. Without a
// file nothing is started, and the later load deals with that.
void GameData::StartPreloadingBalanceData() {
    const int fileVersion = ContentVersionManager::MapBdataVersionToDifferentContentVersionFile(LastVersion());
    std::optional<std::string> text = BalanceText(fileVersion);
    if (!text) return;
    const bool isGenuine = MatchesChecksum(fileVersion, *text);
    // The task owns the text, which must outlive this call. The checksum is tested before, because
    // the text is moved away here.
    preloaded = engine::Workers::Start("balance data",
                                       [fileVersion, isGenuine, text = std::move(*text)](const std::stop_token&) {
                                           return ParseBalanceData(fileVersion, text, isGenuine);
                                       });
}

void GameData::LoadLastOrLatestBalanceDataFromResources() {
    const int version = LastVersion();
    // Only a missing file leads on to the latest version. A file that cannot be parsed or names a
    // wrong version throws from `LoadSpecificBalanceDataVersion` and ends the loading.
    if (ActivatePreloaded(version) || LoadSpecificBalanceDataVersion(version)) return;
    if (LoadSpecificBalanceDataVersion(ContentVersionManager::LATEST_CONTENT_VERSION)) return;
    throw std::runtime_error("The game has no balance data in " + engine::Resources::Folder().string());
}

bool GameData::LoadSpecificBalanceDataVersion(int version) {
    const int fileVersion = ContentVersionManager::MapBdataVersionToDifferentContentVersionFile(version);
    const BalanceDataPtr data = ReadFileOf(version);
    if (!data) return false;
    // Taken before the activation, so that the message below names the version that the file held.
    const int foundVersion = data->DataVersion;
    if (!BalanceTools::Activate(data, fileVersion, version)) {
        throw std::runtime_error(Format("Invalid data version {0} vs expected {1}", foundVersion, fileVersion));
    }
    Logger::Debug(Format("Loaded BalanceData V{0}", version));
    // Stored only after the activation, so that the next start does not begin with a version that
    // failed.
    engine::Preferences::Main().SetInt(kLastVersion, version);
    return true;
}

std::shared_ptr<const BalanceData> GameData::Read(int version) {
    const std::shared_ptr<const BalanceData> active = BalanceTools::Share();
    if (active && active->DataVersion == version) return active;

    static std::mutex mutex;
    static std::map<int, BalanceDataPtr> known;
    // Held while the file is read, so that threads asking for the same version at once parse it
    // once.
    const std::scoped_lock lock(mutex);
    if (const auto data = known.find(version); data != known.end()) return data->second;
    const BalanceDataPtr read = ReadFileOf(version);
    if (read) BalanceTools::Prepare(*read, version);
    // Cached by version and not by file, since `Prepare` depends on the version: 23 and 24 each
    // get their own copy of file 22. A missing file is remembered as null and not looked for
    // again; after an exception nothing is stored, and the next call tries anew.
    return known[version] = read;
}

const MapResourceFileData& GameData::InitialMap() {
    // If the reading throws, the static stays uninitialized and the next call reads again.
    static const auto map = ReadContent<MapResourceFileData>("InitialMapData");
    return map;
}

MapResourceFileDataCompact GameData::LoadNewMap(int mapNumber) {
    return ReadContent<MapResourceFileDataCompact>("Map" + std::to_string(mapNumber));
}

MapTileTypeMap GameData::LoadMapTileTypeMap() { return ReadContent<MapTileTypeMap>("TileIdInfo"); }

void GameData::WriteMapInfo(const MapResourceFileDataCompact& map, int mapNumber) {
    const std::filesystem::path file = engine::Resources::Folder() / FileOf("Map" + std::to_string(mapNumber));
    if (!engine::Files::Write(file, StringSerializationApi::Serialize(map, true))) {
        throw std::runtime_error("Could not write " + file.string());
    }
}

}  // namespace game
