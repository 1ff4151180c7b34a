#include "game/map/MapSight.h"

#include "engine/render/Renderer.h"
#include "engine/ui/Entrance.h"

namespace game {

MapSight::MapSight(std::function<void()> makeGood)
    : looking_(engine::Renderer::Looked().Subscribe([this, makeGood = std::move(makeGood)](auto&) {
          if (!hasRested_ || engine::Entrance::IsScreenCovered()) return;
          hasRested_ = false;
          makeGood();
      })) {}

bool MapSight::MayRest() {
    const bool isCovered = engine::Entrance::IsScreenCovered();
    hasRested_ |= isCovered;
    return isCovered;
}

}  // namespace game
