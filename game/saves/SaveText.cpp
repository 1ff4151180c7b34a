#include "game/saves/SaveText.h"

#include <algorithm>
#include <limits>

#include "engine/storage/Encoding.h"
#include "game/lib/AppVersion.h"
#include "game/lib/CompressionUtil.h"
#include "game/lib/StringSerializationApi.h"
#include "game/saves/SaveCheck.h"
#include "game/saves/SaveGame.h"

namespace game {
namespace {

constexpr std::string_view kMark = "!###!";
constexpr size_t kLongestChecksum = 200;
constexpr char kChecksumByte = 0x5B;  // every save has been written with it

std::string Digest(std::string json) {
    const auto digest = engine::Sha1(std::move(json += kChecksumByte));
    return {reinterpret_cast<const char*>(digest.data()), digest.size()};
}

UnpackedSave UnpackUpTo(int version, std::string text, size_t mostBytes = RecordReader::kMostBytes) {
    const bool tampered = SaveText::ProcessTamperProtection(text);
    auto game = std::make_shared<SaveGame>(StringSerializationApi::Deserialize<SaveGame>(text, mostBytes));
    if (game->AppPackageVersion > version) throw ClientTooOldForSaveGameException();
    SaveCheck::RequirePlayable(*game);
    return {std::move(game), tampered};
}

}  // namespace

std::string SaveText::TextOf(std::string_view save) {
    try {
        return CompressionUtil::DecompressFromBase64(save);
    } catch (const std::invalid_argument&) {
        return std::string(save);
    }
}

std::string SaveText::AddChecksumToJson(std::string json) {
    const std::string digest = engine::ToBase64(Digest(json));
    return json.append(kMark).append(digest);
}

bool SaveText::ProcessTamperProtection(std::string& text) {
    const size_t from = text.size() - std::min(text.size(), kLongestChecksum);
    const size_t mark = text.find(kMark, from);
    if (mark == std::string::npos || mark == 0) return false;
    const auto digest = engine::FromBase64(std::string_view(text).substr(mark + kMark.size()));
    if (!digest) throw std::invalid_argument("The checksum of the save is no checksum");
    text.resize(mark);
    return digest != Digest(text);
}

std::string SaveText::ToJson(const SaveGame& save) { return StringSerializationApi::Serialize(save, true); }

std::string SaveText::Pack(std::string json) {
    return CompressionUtil::CompressToBase64(AddChecksumToJson(std::move(json)));
}

UnpackedSave SaveText::Unpack(std::string_view save) { return UnpackUpTo(kAppPackageVersion, TextOf(save)); }
SaveText::Reading SaveText::TryUnpack(std::string_view save) {
    try {
        return {std::make_shared<UnpackedSave>(Unpack(save)), ""};
    } catch (const std::exception& problem) {
        return {nullptr, problem.what()};
    }
}
UnpackedSave SaveText::UnpackAnyVersion(std::string_view save, size_t longest) {
    return UnpackUpTo(std::numeric_limits<int>::max(), CompressionUtil::DecompressFromBase64(save, longest),
                      8 * longest);
}

}  // namespace game
