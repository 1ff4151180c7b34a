#pragma once
#include <string>

#include "game/lib/ResourceList.h"

namespace game {

class Contexts;
class GameEntity;
struct SelectedGridCellBuildInfo;

/// What an upgrade costs and brings, in a few words with signs.
namespace UpgradeTexts {

/// The price and the time until it can be paid; without a further level, what has to be done for one.
std::string Cost(Contexts& contexts, const SelectedGridCellBuildInfo& info);
/// "[wheat]+52.4/s", "x2!"; empty for what brings nothing.
std::string Gain(Contexts& contexts, const GameEntity& cell, const SelectedGridCellBuildInfo& info);

/// "[food]1.1K    [wood]300". What is missing is marked.
std::string Price(const ResourceList& cost, const ResourceList& available, double tolerance = 0);

}  // namespace UpgradeTexts
}  // namespace game
