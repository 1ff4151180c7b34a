#pragma once
#include <string_view>

namespace engine {

/// Short effects by name. Without a sound device, and until Open has been called, everything here is silent.
/// Used by the main thread alone, except for Open.
namespace Audio {

enum class Kind { Effects, Music };

/// For a thread of its own: takes as long as the sound server does, which may be a minute.
void Open();
/// For good. Nobody waits for the sound server: the game is not saved yet.
void Close();

/// Plays assets/sounds/NAME.wav once. The same effect twice in one frame is heard once.
void Play(std::string_view name, float volume = 1);

/// What the player has switched off; kept in the preferences.
bool IsMuted(Kind kind);
void SetMuted(Kind kind, bool muted);

}  // namespace Audio
}  // namespace engine
