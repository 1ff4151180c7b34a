#pragma once
#include <filesystem>
#include <unistd.h>

#include "engine/storage/Files.h"
#include "engine/storage/Resources.h"

namespace game {

/// A content folder that the test fills, beside the game's other assets.
class ContentFolder {
public:
    ContentFolder() {
        std::filesystem::create_directories(folder_ / "content");
        for (const auto& asset : std::filesystem::directory_iterator(std::filesystem::absolute(before_)))
            if (asset.path().filename() != "content") create_symlink(asset.path(), folder_ / asset.path().filename());
        engine::Resources::SetFolder(folder_);
    }
    ~ContentFolder() {
        engine::Resources::SetFolder(before_);
        std::filesystem::remove_all(folder_);
    }

    void Write(const std::string& name, std::string_view text) {
        engine::Files::Write(folder_ / "content" / name, text);
    }

private:
    const std::filesystem::path before_ = engine::Resources::Folder();
    const std::filesystem::path folder_ =
        std::filesystem::temp_directory_path() / ("Content" + std::to_string(getpid()));
};

}  // namespace game
