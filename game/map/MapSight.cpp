#include "game/map/MapSight.h"

#include "engine/render/Renderer.h"

namespace game {

MapSight::MapSight(std::function<void()> makeGood, bool (*isHidden)())
    : isHidden_(isHidden), looking_(engine::Renderer::Looked().Subscribe([this, makeGood = std::move(makeGood)](auto&) {
          if (!hasRested_ || isHidden_()) return;
          hasRested_ = false;
          makeGood();
      })) {}

bool MapSight::MayRest() {
    const bool isHidden = isHidden_();
    hasRested_ |= isHidden;
    return isHidden;
}

}  // namespace game
