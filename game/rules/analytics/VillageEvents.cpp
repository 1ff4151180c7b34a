#include "game/rules/analytics/VillageEvents.h"

#include <algorithm>

#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/lib/Text.h"
#include "game/rules/analytics/AnalyticsParameters.h"
#include "game/rules/villages/VillageOffers.h"

namespace game {
namespace {

using AnalyticsParameters::ToText;

int ClassOf(const GameMetaStateEntity& governor) {
    return static_cast<int>(TxProductIdExt::GetGovernorClass(governor.txProductId().Data));
}

/// "FP1|MP1|SP1|FT1|MT1|ST1"
std::string PeaksOf(const GovernorQuestState::I& quest) {
    using enum ResourceType;
    const ResourceList &made = quest.PeakProdBoost, &carried = quest.PeakTransBoost;
    return Format("FP{0}|MP{1}|SP{2}|FT{3}|MT{4}|ST{5}", made[Food], made[Wood], made[Science], carried[Food],
                  carried[Wood], carried[Science]);
}

}  // namespace

Analytics::Parameters VillageEvents::CreateGovernorQuestParams(Contexts& contexts, const GameMetaStateEntity& governor,
                                                               const GovernorQuestState::I& quest,
                                                               double intakePerSecond, double price) {
    Analytics::Parameters told = AnalyticsParameters::CreateStateParams(contexts);
    told.erase("MaxTiles");
    told.erase("Resets");
    int highestDegree = 0;
    for (const auto& [id, degree] : governor.governorTraits().Degree) highestDegree = std::max(highestDegree, degree);
    told["govCls"] = ClassOf(governor);
    told["govMaxDeg"] = highestDegree;
    told["govTier"] = governor.governorTraits().GetTier();
    told["govSlot"] = quest.SlotId;
    told["permaBoost"] = AnalyticsParameters::EncodePermaBoosts(contexts);
    told["tempBoost"] = PeaksOf(quest);
    told["Intake"] = ToText(intakePerSecond);
    told["govAdjust"] = NeutralVillageQuestTools::GetValueAdjustFactor(governor);
    told["govPrice"] = ToText(price);
    return told;
}

void VillageEvents::LogVillageIntakeStat(Contexts& contexts, const VillageIntakeStats::Key& key,
                                         const VillageIntakeStats::Stats& stats, const GameMetaStateEntity& governor) {
    Analytics::Parameters told = AnalyticsParameters::CreateStateParams(contexts);
    told["govCls"] = static_cast<int>(key.GClass);
    told["govSlot"] = key.SlotId;
    told["MapId"] = key.MapId;
    told["Intake"] = ToText(stats.IntakePerSec);
    told["govAdjust"] = NeutralVillageQuestTools::GetValueAdjustFactor(governor);
    told["govPrice"] = ToText(NeutralVillageQuestTools::QuestResourceDemandForGovernor(
        *contexts.gameMetaState, key.MapId, key.SlotId, GameContextExt::GetGameTime(*contexts.game)));
    told["perma"] = AnalyticsParameters::EncodePermaBoosts(contexts);
    Analytics::LogEvent("Village_Intake_Peak", told);
}

}  // namespace game
