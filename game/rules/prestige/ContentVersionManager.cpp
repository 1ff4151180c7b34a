#include "game/rules/prestige/ContentVersionManager.h"

#include <algorithm>
#include <cstdlib>
#include <stdexcept>

#include "game/content/BalanceTools.h"
#include "game/content/GameData.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/research/TechStateTools.h"

namespace game {

namespace {

int ActiveVersion() { return BalanceTools::Data().DataVersion; }

bool Load(int version) {
    try {
        return GameData::LoadSpecificBalanceDataVersion(version);
    } catch (const std::exception& error) {
        Logger::Exception(error);
        return false;
    }
}

bool LoadAndStore(Contexts& contexts, int version) {
    if (!Load(version)) return false;
    contexts.gameMetaState->ReplaceContentVersion(version);
    return true;
}

/// How far the technology may stand after a rebalance.
int BookbinderLevelCap(double prestige) {
    constexpr std::pair<double, int> kCaps[] = {{1e27, 1}, {1e28, 4}, {1e29, 6},  {1e30, 7},
                                                {1e31, 8}, {1e32, 9}, {1e33, 10}, {1e34, 11}};
    for (const auto& [below, level] : kCaps) {
        if (prestige < below) return level;
    }
    return 12;
}

}  // namespace

void ContentVersionManager::SwitchToLatestContentVersion(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const bool isLatest = meta.hasContentVersion() && std::abs(meta.contentVersion().BdValue) == LATEST_CONTENT_VERSION;
    if (!isLatest) LoadAndStore(contexts, LATEST_CONTENT_VERSION);
}

void ContentVersionManager::SwitchToLatestUncriticalContentVersion(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (meta.hasContentVersion() && meta.contentVersion().BdValue == 20) LoadAndStore(contexts, 21);
}

void ContentVersionManager::SwitchToPersistedContentVersion(Contexts& contexts) {
    const int version = contexts.gameMetaState->contentVersion().BdValue;
    if (version == ActiveVersion() || Load(version)) return;
    Logger::Debug(Format("GameLoadSystem: couldn't switch to content version ${0}.", version) +
                  Format(" Loading latest {0} instead.", LATEST_CONTENT_VERSION));
    if (!LoadAndStore(contexts, LATEST_CONTENT_VERSION)) {
        throw std::runtime_error("Can't load requested content version.");
    }
}

void ContentVersionManager::SwitchToBalanceBVersion(Contexts& contexts) {
    if (ActiveVersion() == BALANCE_B_VERSION) {
        PersistCurrentlyLoadedContentVersion(contexts);
    } else {
        LoadAndStore(contexts, BALANCE_B_VERSION);
    }
}

void ContentVersionManager::PersistCurrentlyLoadedContentVersion(Contexts& contexts) {
    contexts.gameMetaState->ReplaceContentVersion(ActiveVersion());
}

void ContentVersionManager::ApplyRebalanceIfApplicable(Contexts& contexts) {
    constexpr int kLastBuildWithTheFault = 241;
    const std::string bookbinder = "Tech.Bookbinder";
    GameMetaStateContext& meta = *contexts.gameMetaState;
    if (ActiveVersion() >= FIRST_CONTENT_VERSION_WITH_REBALANCED_BOOKBINDER ||
        meta.saveGameInfo().InitialBuildVersion > kLastBuildWithTheFault)
        return;

    if (GameMetaStateContextsExt::GetHighestPlayedMapId(meta) > 3) {
        GameMetaStateEntity* const state = meta.GetEntityWithTechStateInfo(bookbinder);
        if (!state) return;
        const int level = std::min(TechStateTools::GetCurrentLevel(contexts, bookbinder),
                                   BookbinderLevelCap(PrestigeExtension::GetCurrentPrestige(meta)));
        if (level != 0) return state->ReplaceLevel(level);
    }
    TechStateTools::ResetTech(contexts, bookbinder);
}

bool MapUnlockInfoData::DoesMapRequireResetToBecomeAvailable(Contexts& contexts, int mapId) {
    struct MaxMapWithContentVersionInfo {
        int ContentVersion, MaxMapIdWithContentVersion;
    };
    constexpr MaxMapWithContentVersionInfo kUnlocks[] = {{13, 3}, {21, 4}};
    const int version = std::abs(ActiveVersion());
    if (mapId > 5 || contexts.appState->isDungeonMaster()) return false;
    return std::ranges::any_of(kUnlocks, [&](const MaxMapWithContentVersionInfo& info) {
        return version <= info.ContentVersion && info.MaxMapIdWithContentVersion < mapId;
    });
}

}  // namespace game
