#pragma once

namespace game {

class Contexts;

namespace FastForwardResultEventExt {

/// Doubles what the player is about to collect, if anything waits.
void ActivateDoubler(Contexts& contexts);

}  // namespace FastForwardResultEventExt
}  // namespace game
