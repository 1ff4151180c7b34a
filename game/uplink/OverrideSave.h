#pragma once
#include <string>
#include <string_view>

namespace game {

class Contexts;

/// Saves that come from a developer. Each gets a slot of its own, or the backend would bring the kingdom back that was
/// there before. All answer false, and change nothing, while the slot cannot be changed.
namespace OverrideSave {

/// Puts it in the place of the running game. The text is packed, as saves are stored; one that cannot be read throws.
bool Load(Contexts& contexts, std::string save);
/// One of those in assets/saves.
bool LoadFromResources(Contexts& contexts, std::string_view name);
/// The next start of the game finds it. Until then nothing is saved any more.
bool Store(Contexts& contexts, std::string save);

}  // namespace OverrideSave
}  // namespace game
