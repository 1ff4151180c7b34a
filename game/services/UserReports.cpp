#include "game/services/UserReports.h"

#include <algorithm>
#include <stdexcept>

#include "engine/storage/Files.h"
#include "engine/storage/JsonWriter.h"

namespace game {
namespace {

void WriteEntries(engine::JsonWriter& json, const char* name, const UserReport::Entries& entries) {
    json.Key(name);
    json.BeginObject();
    for (const auto& [key, value] : entries) {
        json.Key(key);
        json.String(value);
    }
    json.EndObject();
}

std::string FormOf(const UserReport& report) {
    engine::JsonWriter json(engine::JsonWriter::Layout::Indented);
    json.BeginObject();
    json.Key("summary");
    json.String(report.summary);
    WriteEntries(json, "dimensions", report.dimensions);
    WriteEntries(json, "fields", report.fields);
    json.EndObject();
    return json.Finish();
}

std::filesystem::path NewFolder(const std::filesystem::path& reports) {
    std::filesystem::create_directories(reports);
    for (int number = 1;; ++number) {
        const std::filesystem::path folder = reports / ("report-" + std::to_string(number));
        if (std::filesystem::create_directory(folder)) return folder;
    }
}

}  // namespace

std::filesystem::path UserReports::Send(const UserReport& report, const std::filesystem::path& reports) {
    const std::filesystem::path folder = NewFolder(reports);
    const auto write = [&folder](const std::filesystem::path& file, const std::string& bytes) {
        if (engine::Files::Write(folder / file, bytes)) return;
        std::error_code error;
        std::filesystem::remove_all(folder, error);  // half a report would only fill the disk
        throw std::runtime_error("Could not write " + file.string());
    };
    write("form.json", FormOf(report));
    for (const auto& [name, fileName, text] : report.attachments) write(std::filesystem::path(name) / fileName, text);
    if (report.screenshot.width > 0) write("screenshot.png", engine::EncodePng(report.screenshot));
    if (report.thumbnail.width > 0) write("thumbnail.png", engine::EncodePng(report.thumbnail));
    return folder;
}

/// Each new pixel is the mean of those that it covers.
engine::Image UserReports::Shrunk(const engine::Image& picture, int longest) {
    const int side = std::max(picture.width, picture.height);
    if (side <= longest) return picture;
    const auto scaled = [&](int length, int of, int parts) { return static_cast<int>(int64_t{length} * of / parts); };
    engine::Image small{
        std::max(1, scaled(picture.width, longest, side)), std::max(1, scaled(picture.height, longest, side)), {}};
    small.pixels.reserve(static_cast<size_t>(small.width) * static_cast<size_t>(small.height));
    for (int y = 0; y < small.height; ++y) {
        for (int x = 0; x < small.width; ++x) {
            const int left = scaled(picture.width, x, small.width), top = scaled(picture.height, y, small.height);
            const int right = std::max(left + 1, scaled(picture.width, x + 1, small.width));
            const int bottom = std::max(top + 1, scaled(picture.height, y + 1, small.height));
            uint32_t sums[4] = {};
            for (int fromY = top; fromY < bottom; ++fromY) {
                for (int fromX = left; fromX < right; ++fromX)
                    for (int i = 0; i < 4; ++i) sums[i] += picture.At(fromX, fromY) >> (8 * i) & 255;
            }
            const auto count = static_cast<uint32_t>((right - left) * (bottom - top));
            uint32_t pixel = 0;
            for (int i = 0; i < 4; ++i) pixel |= sums[i] / count << (8 * i);
            small.pixels.push_back(pixel);
        }
    }
    return small;
}

}  // namespace game
