#include "game/rules/devtools/AiPath.h"

#include <stdexcept>

#include "engine/storage/Files.h"
#include "game/lib/StringSerializationApi.h"

namespace game {

static constexpr const char* kFile = "Assets/Balance/aipathes.json";

void AiTarget::Describe(Schema& d) {
    d("ShrineId", ShrineId);
    d("Position", Position);
}

void AiPath::Describe(Schema& d) {
    d("Note", Note);
    d("MinPrestige", MinPrestige);
    d("Path", Path);
}

std::vector<AiPath> AiPathExt::LoadPathData() {
    const auto text = engine::Files::Read(kFile);
    if (!text) throw std::runtime_error(std::string(kFile) + " is missing");
    return StringSerializationApi::Deserialize<std::vector<AiPath>>(*text);
}

bool AiPathExt::SavePathData(const std::vector<AiPath>& paths) {
    return engine::Files::Write(kFile, StringSerializationApi::Serialize(paths, false));
}

}  // namespace game
