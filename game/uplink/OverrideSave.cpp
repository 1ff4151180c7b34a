#include "game/uplink/OverrideSave.h"

#include <stdexcept>

#include "engine/storage/Resources.h"
#include "engine/time/Clock.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/CompressionUtil.h"
#include "game/saves/SaveGameTools.h"
#include "game/saves/SaveText.h"
#include "game/uplink/AwsUplink.h"

namespace game {

bool OverrideSave::Load(Contexts& contexts, std::string save) {
    auto unpacked = std::make_shared<UnpackedSave>(SaveText::Unpack(save));
    if (!AwsUplink::Instance()->ChangeSavegamePassword()) return false;
    contexts.gameEvents->CreateEntity()->AddLoadCustomGameEvent(
        std::move(save), "OVERRIDE", engine::Clock::Main().Now(), std::nullopt, std::move(unpacked));
    return true;
}

bool OverrideSave::LoadFromResources(Contexts& contexts, std::string_view name) {
    const std::string file = "saves/" + std::string(name) + ".txt";
    const auto text = engine::Resources::Text(file);
    if (!text) throw std::runtime_error(file + " is missing");
    return Load(contexts, CompressionUtil::CompressToBase64(*text));
}

bool OverrideSave::Store(Contexts& contexts, std::string save) {
    if (!AwsUplink::Instance()->ChangeSavegamePassword()) return false;
    if (!SaveGameTools::SaveDirectToPrefs(std::move(save))) throw std::runtime_error("The save could not be written");
    contexts.appState->CreateEntity()->AddSaveSuppressed("console override");
    return true;
}

}  // namespace game
