#pragma once

namespace game {

class Contexts;

/// Tells what a reset brings, before it is carried out.
void LogResetEvents(Contexts& contexts);

}  // namespace game
