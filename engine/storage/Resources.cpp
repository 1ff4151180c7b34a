#include "engine/storage/Resources.h"

#include "engine/storage/Files.h"

namespace engine {

namespace {
std::filesystem::path folder = "assets";
}

void Resources::SetFolder(std::filesystem::path value) { folder = std::move(value); }
const std::filesystem::path& Resources::Folder() { return folder; }

std::optional<std::string> Resources::Text(std::string_view path) {
    // Some names come from saves and servers: none leads out of the folder.
    if (path.starts_with('/') || path.find("..") != path.npos) return {};
    const std::filesystem::path file = folder / path;
    if (std::filesystem::is_directory(file)) return {};
    return Files::Read(file);
}

}  // namespace engine
