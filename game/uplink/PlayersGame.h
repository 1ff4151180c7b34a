#pragma once

namespace game {

class Contexts;

/// Whose game runs here. Whoever signs in with the key of another machine gets the game of its player, and the own one
/// of this machine lies on the device until he signs out.
namespace PlayersGame {

/// With the key of another machine.
bool IsSignedIn();
/// He has signed in, and his game has not come yet.
bool IsOwnRunning(Contexts& contexts);
/// Whether the running game may become the one that the backend keeps for the player: after a sign-in only when it has
/// none for him. Without being asked the game then waits a day, so that the machine whose key was used goes first.
bool MayBeSent(Contexts& contexts, bool isAsked);

/// The backend keeps the running game as it is.
void NoteStored(Contexts& contexts);
/// The running game has just come from the backend, which got it from that device. A server gets it back only when the
/// player has acted in it: until then another machine may be the one that he plays on.
void SaveLoaded(Contexts& contexts, const std::string& device);

/// Before the player's game takes its place.
void PutOwnAside(Contexts& contexts);
/// After a sign-out; answers false when there is none. The stored game is the own one then, and the running one is not
/// saved any more.
bool BringOwnBack(Contexts& contexts);
/// One that was brought back, or left there by an earlier sign-in.
void ForgetOwnAside();

}  // namespace PlayersGame
}  // namespace game
