#include "game/screens/villages/QuestReport.h"

#include <algorithm>

#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/analytics/VillageEvents.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/prestige/RunPrestige.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/rules/villages/VillageIntake.h"
#include "game/rules/villages/VillageOffers.h"
#include "game/uplink/SaveToCloudSystem.h"

namespace game {

QuestReport::QuestReport(Contexts& contexts, const GameEntity& center) {
    using namespace NeutralVillageQuestTools;
    const GovernorQuestState::I* const quest = GetQuestState(contexts, center);
    const GameMetaStateEntity* const governor = quest ? GetEphemeralGovernor(contexts, center) : nullptr;
    if (!governor) return;
    constexpr double kDay = 86400;
    const double price = std::max(1.0, quest->Cost.Sum());
    pricePerSecond_ = price / kDay;
    intakePerSecond_ = VillageIntakeStatsExtensions::GetMaxVillageIntakeForSlotAndClass(
        *contexts.gameMetaState, quest->MapId, quest->SlotId,
        TxProductIdExt::GetGovernorClass(governor->txProductId().Data));
    told_ = VillageEvents::CreateGovernorQuestParams(contexts, *governor, *quest, intakePerSecond_, price);
    wasLooted_ = IsGovernorLooted(contexts, center);
}

void QuestReport::Send(Contexts& contexts, bool success) const {
    if (told_.empty()) return;
    if (IsPriceOff(contexts)) {
        OrderedMap<std::string, AnyValue> data;
        for (const auto& [name, value] : told_) {
            std::visit(
                [&, &key = name](const auto& held) {
                    if constexpr (std::is_constructible_v<AnyValue, decltype(held)>) data[key] = held;
                },
                value.Get());
        }
        SaveToCloudSystem::UploadGovernorQuestSavegame(contexts, success, std::move(data));
    }
    if (!wasLooted_) Analytics::LogEvent(success ? "GovQ_Success" : "GovQ_Failed", told_);
}

bool QuestReport::IsPriceOff(Contexts& contexts) const {
    constexpr double kFair = 0.9;
    if (!(intakePerSecond_ > 1) || !(pricePerSecond_ > 0)) return false;
    const double ratio = pricePerSecond_ / intakePerSecond_;
    return std::min(ratio, 1 / ratio) < kFair && PrestigeExtension::GetCurrentPrestige(*contexts.gameMetaState) <
                                                     BalanceTools::CurrentMapEndPrestige(contexts);
}

}  // namespace game
