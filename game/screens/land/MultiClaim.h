#pragma once

namespace game {

class ViewModelContext;

namespace MultiClaim {

/// From now on a tap on the map selects again instead of claiming.
void Stop(ViewModelContext& models);

}  // namespace MultiClaim
}  // namespace game
