#pragma once
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "engine/device/Image.h"

namespace game {

/// What a player reports: his own words, the game as it stands, and a picture of it.
struct UserReport {
    struct Attachment {
        std::string name, fileName, text;
    };
    using Entries = std::vector<std::pair<std::string, std::string>>;

    std::string summary;
    Entries dimensions, fields;  // by which reports are sorted, and what else they say
    std::vector<Attachment> attachments;
    engine::Image screenshot, thumbnail;
};

namespace UserReports {

/// Puts the report into a new folder below `reports`, which it answers. Any thread; throws when it is not whole.
std::filesystem::path Send(const UserReport& report, const std::filesystem::path& reports);
/// The picture with no side longer than this.
engine::Image Shrunk(const engine::Image& picture, int longest);

}  // namespace UserReports
}  // namespace game
