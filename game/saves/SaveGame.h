#pragma once
#include <string>
#include <vector>

#include "engine/time/DateTime.h"
#include "game/entities/SavedEntity.h"

namespace game {

/// A whole game as it is stored: the root record of every save.
class SaveGame {
public:
    /// Rises when old saves must be upgraded (SaveUpgrades.cpp).
    static constexpr int kFormatVersion = 19;

    int Version = 0;
    int AppPackageVersion = 0;  // of the game that wrote it
    std::string AppVersion;
    engine::DateTimeOffset WallTime;  // offline time has been credited up to here
    engine::DateTimeOffset NetTime;
    bool HasNetTime = false;  // whether NetTime can be trusted
    std::vector<SavedEntity> Data, GameMetaState;
    float LastUsedLpScale = 1;

    void Describe(Schema& d);
};

}  // namespace game
