#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace engine::Files {

/// Where preferences, saves and caches live (`--data DIR`). Until it is set, a temporary folder that goes with the
/// process.
const std::filesystem::path& DataFolder();
void SetDataFolder(std::filesystem::path folder);
/// Whether what lies there outlasts the process.
bool IsDataKept();

/// None when there is no such file. Throws when there is one that cannot be read.
std::optional<std::string> Read(const std::filesystem::path& file);
/// Writes beside the old file, syncs and renames over it: whatever happens, the file is whole, the old or the new one.
/// Missing folders are made. The log tells of a failure once, until the file can be written again. Any number of
/// threads and processes may write one file.
bool Write(const std::filesystem::path& file, std::string_view bytes);
enum class Readers { All, OwnerAlone };
/// Like Write, and the file as it was before goes on under the other name.
bool WriteKeepingOld(const std::filesystem::path& file, std::string_view bytes, const std::filesystem::path& old,
                     Readers readers = Readers::All);
/// The file, if there is one, goes on under another name, too, whatever takes its place. What had that name is gone.
void KeepAs(const std::filesystem::path& file, const std::filesystem::path& other);
/// Answers whether there was such a file and it is gone.
bool Delete(const std::filesystem::path& file);
/// The ending of what is being written. Nobody else uses it: a player may keep the game among files of his own.
inline constexpr const char* kUnfinished = ".half-written";
/// Deletes what writes that a crash cut short have left in a folder. Nobody may be writing there.
void DeleteUnfinished(const std::filesystem::path& folder);

}  // namespace engine::Files
