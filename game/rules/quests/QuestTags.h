#pragma once
#include <string>

namespace game {

class Contexts;
class GameEntity;

/// The cells that quests speak of, and which of them take taps.
namespace QuestTags {

/// The one cell with the tag; none when there are several.
GameEntity* FindCell(Contexts& contexts, const std::string& tag);
/// All cells take taps again.
void ClearWhitelist(Contexts& contexts);

}  // namespace QuestTags
}  // namespace game
