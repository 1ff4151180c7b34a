#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "game/content/MapRecords.h"

namespace game {

struct BalanceData;

/// The content files below assets/content: "BalanceData25.json" with its checksum "BalanceData25_c.txt", "Map1.json"
/// for the map id 0 and so on, "TileIdInfo.json", "InitialMapData.json". A damaged file is an error that names file and
/// key; what was active before stays active.
namespace GameData {

/// Begins to read the balance data that was active last on another thread, while the game starts.
void StartPreloadingBalanceData();
/// Makes the balance data active that was so last, or else the latest. Throws when there is neither.
void LoadLastOrLatestBalanceDataFromResources();

/// Makes a version of the balance data active; false when its file is missing. Several versions share a file.
/// A file that does not match its checksum plays without the campaign.
bool LoadSpecificBalanceDataVersion(int version);

/// A version of the balance data that need not be the active one, for `BalanceTools::Using`; none when its file is
/// missing. It is read once. Any thread.
std::shared_ptr<const BalanceData> Read(int version);

/// The 28 characters that stand in the checksum's file.
std::string ChecksumOf(std::string_view balanceText);

/// The old built-in map, read at its first use.
const MapResourceFileData& InitialMap();
/// The number is the map's id + 1.
MapResourceFileDataCompact LoadNewMap(int mapNumber);
MapTileTypeMap LoadMapTileTypeMap();
/// For the map editor: writes the map back to its file.
void WriteMapInfo(const MapResourceFileDataCompact& map, int mapNumber);

}  // namespace GameData
}  // namespace game
