#pragma once
#include "game/lib/Analytics.h"

namespace game {

class Contexts;
class GameEntity;

/// What the end of a delivery tells about its price. Made before the record of it goes.
class QuestReport {
public:
    QuestReport(Contexts& contexts, const GameEntity& center);

    /// Sends the save where the demand was far from what the village takes in on a day, and tells of governors who were
    /// won or lost.
    void Send(Contexts& contexts, bool success) const;

private:
    bool IsPriceOff(Contexts& contexts) const;

    Analytics::Parameters told_;  // empty when there is nothing on record
    double pricePerSecond_ = 0, intakePerSecond_ = 0;
    bool wasLooted_ = false;
};

}  // namespace game
