#include "engine/paint/Pictures.h"

#include <algorithm>
#include <filesystem>
#include <map>
#include <string>

#include "engine/base/Log.h"
#include "engine/paint/SvgReader.h"
#include "engine/storage/Resources.h"

namespace engine::Pictures {
namespace {

using Drawings = std::map<std::string, VectorPicture, std::less<>>;

constexpr std::string_view kMissing = R"(
<symbol id="?" viewBox="0 0 64 64" stroke="#FFFFFF" stroke-width="7" stroke-linecap="round">
<rect x="2" y="2" width="60" height="60" rx="10" fill="#F0329A" stroke="none"/>
<path d="M21 25C21 10 43 10 43 24C43 33 32 32 32 41M32 52L32 52.1" fill="none"/></symbol>)";

void Read(std::string_view text, const std::string& fileName, Drawings& drawings) {
    ReadSvg(
        text,
        [&](std::string name, VectorPicture picture) {
            if (!drawings.emplace(name, std::move(picture)).second) Log::Error(fileName + ": a second " + name);
        },
        [&](int line, const std::string& fault) {
            Log::Error(fileName + ", line " + std::to_string(line) + ", " + fault);
        });
}

Drawings ReadAll() {
    Drawings drawings;
    std::error_code error;
    std::vector<std::string> files;
    for (const auto& file : std::filesystem::directory_iterator(Resources::Folder() / "sprites", error)) {
        if (file.path().extension() == ".svg") files.push_back("sprites/" + file.path().filename().string());
    }
    if (error) Log::Error("The folder sprites cannot be read: " + error.message());
    std::ranges::sort(files);
    for (const std::string& file : files) Read(Resources::Text(file).value_or(""), file, drawings);
    return drawings;
}

}  // namespace

const VectorPicture* Find(std::string_view name) {
    static const Drawings drawings = ReadAll();
    const auto found = drawings.find(name);
    return found == drawings.end() ? nullptr : &found->second;
}

const VectorPicture& Missing() {
    static const VectorPicture picture = [] {
        Drawings drawings;
        Read(kMissing, "the stand-in", drawings);
        return std::move(drawings.begin()->second);
    }();
    return picture;
}

}  // namespace engine::Pictures
