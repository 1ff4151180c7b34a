#pragma once

namespace game {

class Contexts;

namespace HardReset {

/// Throws the running game away and begins anew from the first scene, in a new slot; the old one stays on the backend.
/// Answers false, and changes nothing, while the slot cannot be changed (AwsUplink::CanChangePassword).
bool Wipe(Contexts& contexts);

}  // namespace HardReset
}  // namespace game
