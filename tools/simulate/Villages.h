#pragma once
#include <optional>
#include <vector>

#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "tools/simulate/Kinds.h"

namespace simulate {

/// The neutral villages of a map, and the governors who came from them. Whom they offer, for how much and how long, is
/// what the game itself says. Of their places only the distance to the castle counts.
class Villages {
public:
    Villages();

    /// On another map, or the same one anew. Governors stay.
    void BeginRun(int mapId, double prestige);

    /// Delivers to the nearest village in reach, if that can be done in time. Answers whether one was won.
    bool Visit(double clock, double prestige, int lands, bool hasBridges, const Amounts& income);
    /// Takes its part of what is made in so many seconds.
    void Deliver(double clock, double seconds, int lands, Amounts& gain);

    /// On all maps together.
    size_t Won() const { return governors_.size(); }
    /// Land that came with villages.
    int Tiles() const { return tiles_; }

    /// What the governors in the castle do for all buildings of a kind taken together.
    double Boost(game::BuildingType kind, int castleLevel, int lands) const;
    /// The castle has places for so many; those who do most for these buildings get them.
    void Deploy(int places, const std::vector<game::BuildingType>& buildings);

private:
    struct Village {
        int slot, distance, tiles;
    };
    struct Delivery {
        size_t category;
        double demand, delivered;
        double end;
    };

    void SetClock(double clock, double prestige);
    void Begin(const Village& village, double clock, int lands, const Amounts& income);
    void Win();

    game::Contexts contexts_;
    int mapId_ = 0, tiles_ = 0;
    std::vector<Village> free_;  // the nearest first
    std::optional<Delivery> delivery_;
    std::vector<const game::GameMetaStateEntity*> governors_, deployed_;
};

}  // namespace simulate
