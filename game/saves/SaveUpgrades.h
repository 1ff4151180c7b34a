#pragma once

namespace game {

class Contexts;
class SaveGame;

/// Games that were saved by earlier versions become games of this one.
namespace SaveUpgrades {

inline constexpr int kFirstVersionWithNetTime = 8;

/// Does to the loaded game what has changed since its version, oldest changes first.
void Apply(Contexts& contexts, SaveGame& save);

/// Some saves hold carts without a load: all carts go then, and the buildings send new ones.
void RepairCarts(Contexts& contexts, const SaveGame& save);

}  // namespace SaveUpgrades
}  // namespace game
