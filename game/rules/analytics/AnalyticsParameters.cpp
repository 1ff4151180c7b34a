#include "game/rules/analytics/AnalyticsParameters.h"

#include "engine/storage/Preferences.h"
#include "engine/time/Clock.h"
#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/rules/frame/TimeTools.h"
#include "game/rules/stash/Items.h"

namespace game {
namespace {

int MostTilesOnThisMap(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const auto mapId = static_cast<size_t>(GameContextExt::GetCurrentMapId(*contexts.game));
    if (!meta.hasMapCampaignState() || mapId >= meta.mapCampaignState().Data.size()) return 0;
    return meta.mapCampaignState().Data[mapId];
}

int GovernorCount(GameMetaStateContext& meta) {
    using M = GameMetaStateMatcher;
    return meta.GetGroup(M::AllOf(M::GovernorTraits, M::ItemId, M::Level).NoneOf(M::ItemConsumed))->count();
}

}  // namespace

std::string AnalyticsParameters::SaveId() { return engine::Preferences::Secrets().GetString("SaveId"); }

std::string AnalyticsParameters::ToText(double value) { return Format("{0}", value); }

Analytics::Parameters AnalyticsParameters::CreateStateParams(Contexts& contexts) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const engine::DateTimeOffset now = ContextsExt::GetCheckedTime(contexts).value_or(engine::Clock::Main().Now());
    const double hoursSinceStart =
        meta.hasSaveGameInfo() ? (now - meta.saveGameInfo().SaveStart).TotalSeconds() / 3600 : 0;
    const double hoursSinceReset =
        meta.hasTimeOfLastReset() ? (now - meta.timeOfLastReset().Value).TotalSeconds() / 3600 : hoursSinceStart;

    Analytics::Parameters state{
        {"InitialBuild", meta.hasSaveGameInfo() ? meta.saveGameInfo().InitialBuildVersion : 0},
        {"Resets", meta.hasResets() ? meta.resets().Value : 0},
        {"HoursSinceLastReset", hoursSinceReset},
        {"DaysSinceStart", hoursSinceStart / 24},
        {"PrestigeS", ToText(meta.hasPrestige() ? meta.prestige().Value : 0)},
        {"MaxTiles", MostTilesOnThisMap(contexts)},
        {"MapId", GameContextExt::GetCurrentMapId(*contexts.game)},
        {"SaveId", SaveId()},
        {"BVer", BalanceTools::Data().DataVersion},
    };
    if (const int governors = GovernorCount(meta)) state["Govs"] = governors;
    return state;
}

std::string AnalyticsParameters::EncodePermaBoosts(Contexts& contexts) {
    static constexpr const char* kNames[] = {"FP", "MP", "SP", "FT", "MT", "ST"};
    std::string code = GameContextExt::HasActiveDoubler(*contexts.game) ? "D1" : "D0";
    const auto levels = TransactionTools::GetCurrentPermaUpgradeLevels(*contexts.gameMetaState, false);
    for (size_t i = 0; i < levels.size(); ++i) {
        const double factor = BalanceTools::PermanentUpgradeEconomyBoostFactor(levels[i]);
        code += Format("|{0}_{1}", kNames[i], NumberExt::ToIdleNumShort(factor));
    }
    return code;
}

}  // namespace game
