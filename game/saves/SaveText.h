#pragma once
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>

namespace game {

class SaveGame;

/// A save that a later version of the game wrote. The player is told so: see GameController.
class ClientTooOldForSaveGameException : public std::runtime_error {
public:
    ClientTooOldForSaveGameException() : std::runtime_error("ClientTooOldForSaveGameException") {}
};

/// Neither the newest save nor the one before it can be read. They stay where they are, and the player is told.
class DamagedSaveException : public std::runtime_error {
public:
    explicit DamagedSaveException(const std::string& damage) : std::runtime_error("DamagedSaveException: " + damage) {}
};

/// A save that has been read.
class UnpackedSave {
public:
    std::shared_ptr<SaveGame> game;
    bool tampered = false;
};

/// Saves as texts: compact JSON with a checksum behind it, packed (CompressionUtil). Any thread may use all of this.
namespace SaveText {

/// What was packed; a text that never was comes back as it is.
std::string TextOf(std::string_view save);
std::string AddChecksumToJson(std::string json);
/// Cuts the checksum off. Answers whether it does not match: somebody has changed the save.
bool ProcessTamperProtection(std::string& text);

std::string ToJson(const SaveGame& save);
/// With its checksum.
std::string Pack(std::string json);

/// Reads a packed save, or a very old one that is plain JSON. Whatever could not be played is an error that names the
/// place, and so is the save of a later version of the game.
UnpackedSave Unpack(std::string_view save);
/// The same for another thread, which throws nothing: without a save, `damage` tells why.
struct Reading {
    std::shared_ptr<UnpackedSave> save;
    std::string damage;
};
Reading TryUnpack(std::string_view save);
/// For the backend, whose players may have later versions of the game: it needs to understand the save, not to play it.
/// One of more than `longest` bytes is an error, and so is one that would take much more than that in memory.
UnpackedSave UnpackAnyVersion(std::string_view save, size_t longest);

}  // namespace SaveText
}  // namespace game
