#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace engine::Files {

/// Where preferences, saves and caches live (`--data DIR`).
const std::filesystem::path& DataFolder();
void SetDataFolder(std::filesystem::path folder);

std::optional<std::string> Read(const std::filesystem::path& file);
/// Writes beside the old file, syncs and renames over it: afterwards the file is whole, the old or the new one.
bool Write(const std::filesystem::path& file, std::string_view bytes);
bool Delete(const std::filesystem::path& file);

}  // namespace engine::Files
