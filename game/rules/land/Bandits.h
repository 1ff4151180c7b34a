#pragma once
#include <optional>

#include "game/lib/ResourceList.h"

namespace game {

class Contexts;
class GameEntity;

namespace BalanceTools {

/// What an attack on a camp costs; none where the campaign has no price for it.
std::optional<ResourceList> BanditBattleCost(Contexts& contexts, BuildingType camp, BanditAttackMode mode);
float BanditSuccessChance(BanditAttackMode mode);

}  // namespace BalanceTools

/// Whether the camp can be reached and the attack be paid now.
bool CanAttackBandits(Contexts& contexts, const GameEntity& cell, BanditAttackMode mode);

}  // namespace game
