#include "game/rules/prestige/PrestigeExtension.h"

#include "game/entities/GameMetaStateContext.h"

namespace game {

double PrestigeExtension::GetCurrentPrestige(GameMetaStateContext& meta) {
    return meta.hasPrestige() ? meta.prestige().Value : 0;
}

}  // namespace game
