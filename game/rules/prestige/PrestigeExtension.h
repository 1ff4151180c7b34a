#pragma once

namespace game {

class GameMetaStateContext;

namespace PrestigeExtension {

/// 0 before the first reset.
double GetCurrentPrestige(GameMetaStateContext& meta);

}  // namespace PrestigeExtension
}  // namespace game
