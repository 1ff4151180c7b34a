#pragma once
#include <string>
#include <vector>

#include "game/lib/Enums.h"
#include "game/lib/OrderedMap.h"
#include "game/lib/ResourceList.h"

namespace game {

/// Something to research, level by level. Lists by level begin with level 1.
struct TechtreeEntry {
    TechType Type{};
    TechSubTree Subtree{};
    BuildingType Building = BuildingType::Count;
    TerrainType Terrain = TerrainType::Count;
    std::vector<ResourceList> Cost;  // a single one is the base for all levels
    std::vector<int> AmountUnlock;   // free tiles, governor slots or links to villages
    std::vector<int> LevelUnlock;    // how high the building may be raised
    std::vector<std::string> Prereq;
    std::vector<int> PrereqLvl;  // for each of them
    int Tier = 0;

    /// In the player's language. The id is the entry's key.
    std::string Name(const std::string& techId) const;
    void Describe(Schema& d);
};

struct Techtree {
    OrderedMap<std::string, TechtreeEntry> Data;  // searches take the first that fits

    void Describe(Schema& d);
};

/// What each level of research multiplies, from level 0 on.
struct TechtreeBasicUpgradeData {
    struct Entry {
        double Cost = 0, Multiplier = 0;
        void Describe(Schema& d);
    };
    std::vector<Entry> Data;

    void Describe(Schema& d);
};

}  // namespace game
