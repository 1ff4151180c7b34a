#pragma once

namespace game::GovernorViewContextExt {

/// The governor screens serve to browse again, whatever a governor was being chosen for.
void ClearMode();

}  // namespace game::GovernorViewContextExt
