#include "engine/storage/Resources.h"

#include <fstream>
#include <iterator>

namespace engine {

namespace {
std::filesystem::path folder = "assets";
}

void Resources::SetFolder(std::filesystem::path value) { folder = std::move(value); }
const std::filesystem::path& Resources::Folder() { return folder; }

std::optional<std::string> Resources::Text(std::string_view path) {
    std::ifstream file(folder / path, std::ios::binary);
    if (!file) return std::nullopt;
    return std::string(std::istreambuf_iterator<char>(file), {});
}

}  // namespace engine
