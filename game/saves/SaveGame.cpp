#include "game/saves/SaveGame.h"

#include "game/lib/Schema.h"

namespace game {

void SaveGame::Describe(Schema& d) {
    d.Version("1");
    d("Version", Version);
    d("APV", AppPackageVersion);
    d("AppVersion", AppVersion);
    d("WallTime", WallTime);
    d("NetTime", NetTime);
    d("HasNetTime", HasNetTime);
    d("Data", Data);
    d("GameMetaState", GameMetaState);
    d("LULS", LastUsedLpScale);
}

}  // namespace game
