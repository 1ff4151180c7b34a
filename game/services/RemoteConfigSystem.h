#pragma once
#include <functional>

namespace game {

class Contexts;

/// What the settings from afar decide for this player.
namespace RemoteConfig {

/// Whether it is known if the player has saves elsewhere.
extern std::function<bool()> isAccountKnown;
/// Whether the player has not played before.
bool IsFirstGame(Contexts& contexts);
/// Whether he may be told now that a reset would make him faster.
bool ShouldShowResetHint(Contexts& contexts);

}  // namespace RemoteConfig
}  // namespace game
