#pragma once

namespace engine::LostDisplay {

/// When the window's server goes away, `end` is called in the middle of whatever the main thread was doing. It must save
/// what is to be kept without touching window or graphics. The process ends behind it.
void Heed(void (*end)());

}  // namespace engine::LostDisplay
