#pragma once

namespace game {

class SaveGame;

/// A save comes from outside: whoever changed it, or what damaged it, may have put any value anywhere.
namespace SaveCheck {

/// Throws for what the running game relies on without looking: unknown or misplaced components, indices beyond their
/// lists, places beyond every map. The error names the entity.
void RequirePlayable(const SaveGame& save);

}  // namespace SaveCheck
}  // namespace game
