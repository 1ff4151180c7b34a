#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/content/Transport.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/GridExt.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/Text.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/ResourceConsumerExt.h"
#include "game/rules/economy/program/LinearProgram.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/land/PathCacheExt.h"
#include "game/rules/research/TechStateTools.h"
#include "game/rules/villages/NeutralVillageQuestTools.h"
#include "game/screens/building/SelectedCellEconomyView.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

using namespace NeutralVillageQuestTools;
using NumberExt::ToIdleNumShort;

constexpr double kFullIntake = 0.999;
/// Draws a line below the text before it.
constexpr std::string_view kLine = "<u><color=#ffffff00><pos=8%>.<pos=96%>.</u></color>";

std::string Message(std::string_view term) { return "<align=center>" + T(term); }

/// The next resource of the same category, or the same one.
ResourceType NextResource(ResourceType type) {
    const auto next = static_cast<ResourceType>(static_cast<int>(type) + 1);
    return ResourceTools::GetCategory(next) == ResourceTools::GetCategory(type) ? next : type;
}

/// Why nothing arrives at a building that takes in goods of a category.
class IntakeError {
public:
    IntakeError(Contexts& contexts, const GameEntity& cell, ResourceType category)
        : contexts_(contexts),
          cell_(cell),
          category_(category),
          collector_(BalanceTools::CollectorForCategory(category)) {}

    std::string Text() const {
        bool hasProducer = false, hasCollector = false;
        for (const GameEntity* building :
             contexts_.game
                 ->GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned, GameMatcher::Position))
                 ->GetEntities()) {
            const BuildingType type = building->building().Data;
            const ResourceType product = BalanceTools::ProducedResource(type);
            const bool produces = product != ResourceType::Count && ResourceTools::GetCategory(product) == category_;
            if ((!produces && type != collector_) || !IsInRange(*building)) continue;
            (produces ? hasProducer : hasCollector) = true;
        }
        const std::string name = ResourceTypeTools::GetName(category_);
        const auto [first, second] = ExampleProducers();
        if (hasProducer) {
            return "<align=center><color=#FF581C>" + T("Label/Transport/InactiveProducerInRange", name);
        }
        using BuildingTypeTools::GetName;
        if (hasCollector) {
            return "<align=left><color=#FF581C>" + T("Label/Transport/EmptyCollectorInRange", GetName(collector_), name,
                                                     GetName(cell_.building().Data), GetName(first), GetName(second));
        }
        return "<align=left><color=#FF581C>" + T("Label/Transport/NoProvidersInRange", name, GetName(first, true),
                                                 GetName(second, true), GetName(collector_, true));
    }

private:
    bool IsInRange(const GameEntity& building) const {
        static const PathBlacklistAndOptions options{{}, PfOptions::UnlimitedPathLength};
        const HexCoord from = GridEntityExt::GetCellPosition(cell_), to = GridEntityExt::GetCellPosition(building);
        const int range = BalanceTools::BuildingCollectionDistance(cell_.building().Data);
        if (GridExt::DistanceToPoint(from, to) > range) return false;
        const HexPath path = PathCacheExt::GetPath(contexts_, from, to, options);
        return path && static_cast<int>(path->size()) <= range + 1;
    }

    std::pair<BuildingType, BuildingType> ExampleProducers() const {
        if (category_ == ResourceType::Food) return {BuildingType::Foodgatherer, BuildingType::Winery};
        if (category_ == ResourceType::Wood) return {BuildingType::Woodcutter, BuildingType::Sawmill};
        return {BuildingType::Shaman, BuildingType::PaperMill};
    }

    Contexts& contexts_;
    const GameEntity& cell_;
    const ResourceType category_;
    const BuildingType collector_;
};

}  // namespace

/// What a university, academy or neutral village is brought each second, what that is worth and what more it could
/// take; or why nothing arrives.
class SelectedCellUniAcaTransportValueView final : public SelectedCellEconomyView {
private:
    void Show(GameEntity* cell) override {
        if (!cell || !cell->hasBuilding() || !cell->hasLevel()) return;
        Contexts& contexts = Contexts::sharedInstance();
        if (!contexts.resourceCollectors->hasResourceTransportEconomyResult()) return Write("");

        const BuildingType type = cell->building().Data;
        const ResourceType required = type == BuildingType::University ? ResourceType::Science
                                      : cell->hasResourceConsumer()
                                          ? ResourceConsumerExt::GetSingleConsumedResource(cell->resourceConsumer())
                                          : ResourceType::Food;
        const EconomyNetworkNode* const node = EconomyNetworkNodeExtension::GetNode(*cell, contexts);
        const double volume = AggregateIntake(node);
        const bool isVillage = GameRules::IsNeutralVillageCenter(cell);
        if (isVillage && !TakesDeliveries(contexts, *cell)) return Write(RestingVillageText(contexts, *cell));
        if (inputResources_.IsEmpty()) return Write(InactiveText(contexts, *cell, required));
        // First what the player has to know, for a long table scrolls.
        const std::string warning = isVillage && IsTooSlow(contexts, *cell)
                                        ? "<style=missingresource>" + T("Label/Quest/TooSlowHint") + "</style>\n"
                                        : "";
        Write(warning + Table(*node, volume, required) + Advice(*node, type));
    }
    void Write(const std::string& text) {
        frame_->SetActive(!text.empty());
        text_->SetText(text);
    }

    /// Answers the total volume.
    double AggregateIntake(const EconomyNetworkNode* node) {
        inputResources_.Clear();
        if (!node) return 0;
        for (const SourceLink& link : node->Sources) {
            if (link.Amount > 0) inputResources_.AddResource(link.Resource, link.Amount);
        }
        return inputResources_.Sum();
    }

    static std::string InactiveText(Contexts& contexts, const GameEntity& cell, ResourceType required) {
        const BuildingType type = cell.building().Data;
        if (type == BuildingType::Academy && !GovernorTools::IsTrainingActive(&cell))
            return Message("Label/TrainingNotActive");
        // The card above it says so.
        if (type == BuildingType::University && !TechStateTools::GetActiveResearch(*contexts.gameMetaState)) return "";
        return IntakeError(contexts, cell,
                           ResourceTools::IsCategory(required) ? required : ResourceTools::GetCategory(required))
            .Text();
    }

    static bool TakesDeliveries(Contexts& contexts, const GameEntity& center) {
        return IsQuestActive(center) && !IsQuestComplete(contexts, center) && !IsQuestTimeover(contexts, center, 0);
    }
    /// The panel around it says that all has arrived, and that no road leads there.
    static std::string RestingVillageText(Contexts& contexts, const GameEntity& center) {
        if (IsQuestComplete(contexts, center)) return "";
        return Message(IsQuestTimeover(contexts, center, 0) ? "Label/Quest/Failed" : "Label/QuestNotActive");
    }
    static bool IsTooSlow(Contexts& contexts, const GameEntity& center) {
        return !IsGovernorLooted(contexts, center) && GetQuestTimeNeededWithCurrentRateSeconds(contexts, center) >
                                                          static_cast<double>(GetSlotTimeLeft(contexts, center));
    }

    std::string Table(const EconomyNetworkNode& node, double volume, ResourceType category) const {
        std::string text = Format("<align=left><pos=8%>{0}<pos=65%>{1}<pos=96%><line-height=1>",
                                  T("Label/Transport/VolumePerSec"), T("Label/Transport/ValuePerSec")) +
                           "\n" + std::string(22, ' ') + std::string(kLine) + "</line-height>";
        if (HasRoom(node)) {
            text += "\n<pos=8%><style=missingresource>" + ToIdleNumShort(node.MaxIngress - node.TotalIngress) +
                    "<indent=32%><line-height=70%>" + T("Label/UnusedCapacity") + "</line-height></indent></style>";
        }
        for (const ResourceList::Rse& input : inputResources_) AddResourceLine(text, category, input.T, input.V);
        PreviewNextResources(text);
        if (inputResources_.Count() > 1) AppendTotalsAndSummary(text, volume, category);
        return text;
    }

    /// Villages take whatever comes.
    static bool HasRoom(const EconomyNetworkNode& node) {
        return node.MaxIngress < LinearProgram::kUnlimited && node.TotalIngress / node.MaxIngress < kFullIntake;
    }

    static void AddResourceLine(std::string& text, ResourceType category, ResourceType type, double volume) {
        const ResourceList* const values = BalanceTools::Data().ResourceValueForCategoryTable.Find(category);
        const double value = values ? (*values)[type] : 0;
        text += "\n" + Res::ResTypeToRichText(type) + "<pos=8%>" + ToIdleNumShort(volume) + "<pos=32%>x" +
                ToIdleNumShort(value) + "<pos=65%>" + Res::ResTypeToRichText(category) + ToIdleNumShort(value * volume);
    }

    /// What could be brought next: after a single good the next two, else one.
    void PreviewNextResources(std::string& text) const {
        const ResourceType highest = (inputResources_.end() - 1)->T;
        const ResourceType category = ResourceTools::GetCategory(highest);
        const ResourceType next = NextResource(highest);
        if (next == highest) return;
        AddResourceLine(text, category, next, 0);
        const ResourceType afterNext = NextResource(next);
        if (inputResources_.Count() == 1 && afterNext != next) AddResourceLine(text, category, afterNext, 0);
    }

    void AppendTotalsAndSummary(std::string& text, double volume, ResourceType category) const {
        ResourceList worth;
        ResourceTools::SummarizeVirtual(inputResources_, worth);
        text += "<line-height=1>\n" + std::string(kLine) + "\n</line-height>\n<size=+1><pos=9%>" +
                ToIdleNumShort(volume) + "<pos=63%>" + Res::ResTypeToRichText(category) +
                ToIdleNumShort(worth[category]) + "</size>";
    }

    std::string Advice(const EconomyNetworkNode& node, BuildingType type) const {
        std::string text;
        if (inputResources_.Count() == 1 && inputResources_.begin()->T == ResourceType::Potion &&
            type != BuildingType::VillageCenter) {
            text += "</align><line-height=0.9em>\n\n<align=center>" +
                    T("Label/Research/PapyrusHint", Res::ResTypeToRichText(ResourceType::Papyrus),
                      ResourceTypeTools::GetName(ResourceType::Papyrus),
                      BuildingTypeTools::GetName(BuildingType::PaperMill, true)) +
                    "</align></line-height>";
        }
        if (type == BuildingType::University && HasRoom(node)) {
            text += "</align><line-height=0.9em>\n\n<align=left>" + T("Label/Research/CapacityHint") +
                    "</align></line-height>";
        }
        return text;
    }

    engine::Ref<engine::SceneObject> frame_{this, "frame"};
    engine::Ref<engine::Label> text_{this, "intake"};
    ResourceList inputResources_ = ResourceTools::CreateResourceList();
};
const engine::Registered<SelectedCellUniAcaTransportValueView> kSelectedCellUniAcaTransportValueView{
    "SelectedCellUniAcaTransportValueView"};

/// What only universities show.
class ShowHideUniversityAddonView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        target_->SetActive(GridEntityExt::GetBuildingType(cell) == BuildingType::University);
    }

    engine::Ref<engine::SceneObject> target_{this, "research"};
};
const engine::Registered<ShowHideUniversityAddonView> kShowHideUniversityAddonView{"ShowHideUniversityAddonView"};

}  // namespace game
