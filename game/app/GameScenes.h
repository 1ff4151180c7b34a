#pragma once

namespace game::GameScenes {

/// Makes the scenes known; they are templates. The game begins with the first one, the loader.
void Register();

}  // namespace game::GameScenes
