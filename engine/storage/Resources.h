#pragma once
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace engine {

/// The files that come with the game, below `assets/`. Names are case-sensitive; any thread may read.
namespace Resources {

void SetFolder(std::filesystem::path folder);
const std::filesystem::path& Folder();

/// The whole file, "content/Map1.json"; none when there is no such file.
std::optional<std::string> Text(std::string_view path);

}  // namespace Resources
}  // namespace engine
