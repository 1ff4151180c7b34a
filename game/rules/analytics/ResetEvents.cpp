#include "game/rules/analytics/ResetEvents.h"

#include "game/content/BalanceTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/analytics/AnalyticsParameters.h"
#include "game/rules/prestige/RunPrestige.h"

namespace game {
namespace {

using AnalyticsParameters::ToText;

/// How a gain came about that is larger than anybody had thought of.
void LogHugeGain(Contexts& contexts, const PrestigeGainedOnReset& gain) {
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const int mapId = GameContextExt::GetCurrentMapId(*contexts.game);
    const ResourceList collected =
        meta.hasTotalResourcesCollectedInRun() ? meta.totalResourcesCollectedInRun().Amount : ResourceList{};
    const auto tiers = BalanceTools::ComputePrestigeResourceTiers(collected);
    const double landFactor =
        contexts.game->hasMapVersion() ? BalanceTools::ComputeTotalPrestigeLandFactor(mapId, gain.LandCount) : 1;
    Analytics::LogEvent("ResetStats",
                        {
                            {"total", ToText(gain.Total)},
                            {"land", gain.LandCount},
                            {"fromLand", ToText(gain.FromLand)},
                            {"ppLand", ToText(BalanceTools::Data().PrestigePerLand)},
                            {"landFac", ToText(landFactor)},
                            {"resFactor", ToText(BalanceTools::ComputeTotalPrestigeResourceFactor(collected))},
                            {"fdAm", ToText(collected[ResourceType::Food])},
                            {"mtAm", ToText(collected[ResourceType::Wood])},
                            {"scAm", ToText(collected[ResourceType::Science])},
                            {"resTiers", Format("[{0}, {1}, {2}]", tiers[0], tiers[1], tiers[2])},
                        });
}

}  // namespace

void LogResetEvents(Contexts& contexts) {
    constexpr double kHugeGain = 1e44, kHugeFactor = 5;
    GameMetaStateContext& meta = *contexts.gameMetaState;
    const int resets = meta.hasResets() ? meta.resets().Value : 1;
    const double prestige = meta.hasPrestige() ? meta.prestige().Value : 0;
    const PrestigeGainedOnReset gain = BalanceTools::ComputePrestigeGainedOnReset(contexts);
    const double factor = ((gain.Total + prestige) / 10 + 1) / (prestige / 10 + 1);
    if (gain.Total > kHugeGain && factor > kHugeFactor) LogHugeGain(contexts, gain);

    Analytics::Parameters parameters = AnalyticsParameters::CreateStateParams(contexts);
    parameters["Reset"] = resets;
    parameters["OldPrestigeS"] = ToText(prestige);
    parameters["NewPrestigeS"] = ToText(prestige + gain.Total);
    parameters["PrestigeGainS"] = ToText(gain.Total);
    parameters["Factor"] = factor;
    Analytics::LogEvent("ResetGame", parameters);
    Analytics::SetUserProperty("Resets", std::to_string(resets));
    Analytics::SetCrashMetadata("resets", std::to_string(resets));
    Analytics::LogEngineEvent("ResetGame");
    Logger::CrashlyticsLog("ResetGame");
}

}  // namespace game
