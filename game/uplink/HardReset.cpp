#include "game/uplink/HardReset.h"

#include "engine/scene/Scenes.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/rules/prestige/ContentVersionManager.h"
#include "game/saves/SaveGameTools.h"
#include "game/uplink/Uplink.h"

bool game::HardReset::Wipe(Contexts& contexts) {
    if (!AwsUplink::Instance()->ChangeSavegamePassword()) return false;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    contexts.gameEvents->CreateEntity()->AddAnalyticsEvent(
        "Progress", "Hardreset",
        {{"Prestige", meta.hasPrestige() ? meta.prestige().Value : 0.0},
         {"Resets", meta.hasResets() ? meta.resets().Value : 0}});
    Logger::CrashlyticsLog("Hardreset");
    SaveGameTools::WipeSave(true);
    SaveGameTools::RememberHardReset();
    SaveGameTools::ResetDeviceId();
    Uplink::Instance()->DiscardTransmissions();
    contexts.appState->CreateEntity()->AddSaveSuppressed("ManualDelete");
    ContentVersionManager::SwitchToLatestContentVersion(contexts);
    engine::Scenes::Load(0);
    return true;
}
