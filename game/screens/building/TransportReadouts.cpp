// What carts do for the selected building, and what its own carts do.

#include <algorithm>
#include <cmath>

#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/CacheContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/Text.h"
#include "game/rules/building/CollectionAutomation.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/economy/TransportCapacity.h"
#include "game/screens/building/SelectedCellEconomyView.h"
#include "game/widgets/Gauge.h"
#include "game/widgets/Res.h"

namespace game {

/// How many buildings the carts bring the output to, how much of it they carry, and why not all.
class SelectedCellIncomingResourceCollectorView final : public SelectedCellEconomyView {
private:
    void Show(GameEntity* cell) override {
        Contexts& contexts = Contexts::sharedInstance();
        if (!cell || EconomyUtils::GetProducedResource(*cell) == ResourceType::Count) return;
        if (!contexts.resourceCollectors->hasResourceTransportCommitment()) return;

        const EconomyNetworkNode* const node = EconomyNetworkNodeExtension::GetNode(*cell, contexts);
        const int carts = CountCarts(contexts, *cell, node);
        const std::string assigned = T("Label/AssignedCarts", carts);
        if (carts == 0) return text_->SetText(assigned + Complaint(contexts, *cell));

        const ResourceType product = BalanceTools::ProducedResource(cell->building().Data);
        const bool isLimited = node && node->IsOutputLimited(product);
        allBusyWarning_->SetActive(isLimited);
        text_->SetText(node ? assigned + Delivery(contexts, *cell, *node, product, isLimited) : assigned);
    }

    static int CountCarts(Contexts& contexts, const GameEntity& cell, const EconomyNetworkNode* node) {
        if (node) {
            return static_cast<int>(
                std::ranges::count_if(node->Sinks, [](const SinkLink& link) { return link.Amount > 0; }));
        }
        const int* const carts = contexts.resourceCollectors->resourceTransportCommitment().CartsPerProducer.Find(
            GridEntityExt::GetCellPosition(cell));
        return carts ? *carts : 0;
    }

    static std::string Delivery(Contexts& contexts, const GameEntity& cell, const EconomyNetworkNode& node,
                                ResourceType product, bool isLimited) {
        double egress = node.GetEgressForResource(product);
        if (egress < 1e-8) {
            const EconomyNetworkNode* const withBacklog =
                EconomyNetworkNodeExtension::GetNodeWithbacklog(cell, contexts);
            if (withBacklog) egress = withBacklog->GetEgressForResource(product);
        }
        std::string text = isLimited ? "<style=error_transport><line-height=140%>" : "";
        text += "\n</line-height><size=+2>" + Res::ResTypeToRichText(product) + NumberExt::ToIdleNum(egress);
        if (isLimited && cell.hasResourceProducer()) {
            text += "</size></style> / <size=-1><line-height=90%>" +
                    NumberExt::ToIdleNum(cell.resourceProducer().AmountPerSecond.MaxVal().V);
        }
        return text + "/s";
    }

    /// The store that would send carts may be missing.
    std::string Complaint(Contexts& contexts, const GameEntity& cell) {
        BuildingType missingStore = BuildingType::Count;
        const bool isStoreThere =
            BalanceTools::BuildingCollectionAutomationAvailable(contexts, cell.building().Data, missingStore);
        allBusyWarning_->SetActive(isStoreThere);
        return isStoreThere ? "\n<size=-2><style=error_transport>" + T("Label/AllBusyOrOutOfRange")
                            : "\n<size=-2>" + T("Label/Requires", BuildingTypeTools::GetName(missingStore));
    }

    engine::Ref<engine::Label> text_{this, "text"};
    engine::Ref<engine::SceneObject> allBusyWarning_{this, "busy"};
};
const engine::Registered<SelectedCellIncomingResourceCollectorView> kSelectedCellIncomingResourceCollectorView{
    "SelectedCellIncomingResourceCollectorView"};

/// How many carts are on their way to the selected building.
class SelectedCellIncomingCartsView final : public SelectedCellView {
public:
    void OnEnabled() override {
        SelectedCellView::OnEnabled();
        carts_ = Contexts::sharedInstance()
                     .resourceCollectors->GetGroup(ResourceCollectorsMatcher::IncomingResourceCollectors)
                     ->Listen(GroupEvent::Added, [this] { ShowSoon(); });
    }
    void OnDisabled() override {
        carts_.End();
        SelectedCellView::OnDisabled();
    }

private:
    void Show(GameEntity* cell) override {
        ResourceCollectorsContext& collectors = *Contexts::sharedInstance().resourceCollectors;
        const int count = cell && collectors.hasIncomingResourceCollectors()
                              ? collectors.incomingResourceCollectors().IncomingScheduled.ValueOr(
                                    GridEntityExt::GetCellPosition(*cell), 0)
                              : 0;
        text_->SetText(count > 0 ? "x" + std::to_string(count) : "");
    }

    engine::Ref<engine::Label> text_{this};
    engine::Subscription carts_;
};
const engine::Registered<SelectedCellIncomingCartsView> kSelectedCellIncomingCartsView{"SelectedCellIncomingCartsView"};

/// The most that the building's carts carry, or that fits over a bridge. Boosts of the whole realm change it unseen, so
/// it looks each second.
class SelectedCellProvidedResourceCollectorCapacityView final : public SelectedCellView {
public:
    void OnEnabled() override {
        displayValue_ = kUnknown;
        SelectedCellView::OnEnabled();
        CallRepeatedly(1, 1, [this] { ShowSoon(); });
    }
    void OnDisabled() override {
        CancelCalls();
        SelectedCellView::OnDisabled();
    }

private:
    static constexpr double kUnknown = -1;

    /// The same number may mean another building.
    void OnSelectionChanged(GameEntity*, GameEntity*) override { displayValue_ = kUnknown; }

    void Show(GameEntity* cell) override {
        if (!cell || !cell->hasBuilding() || !cell->hasLevel()) {
            displayValue_ = kUnknown;
            return text_->SetText("");
        }
        Contexts& contexts = Contexts::sharedInstance();
        const BuildingType type = cell->building().Data;
        const bool isConnector = BuildingTypeTools::IsLandConnector(type);
        const int level = cell->level().Data;
        const double value = isConnector ? BalanceTools::LandConnectorCapacity(cell, type, level, &contexts)
                                         : BalanceTools::ResourceCollectorCapacity(cell, type, level, &contexts);
        if (value == displayValue_) return;
        displayValue_ = value;
        text_->SetText(T("Label/Transport/MaxCollection", NumberExt::ToIdleNum(value)) +
                       (isConnector ? BoostsByGoods(*contexts.cache) : ""));
    }

    static std::string BoostsByGoods(CacheContext& cache) {
        std::string text;
        if (!cache.hasAggregatedGlobalCartCapacityBoosts()) return text;
        for (const auto& [goods, multiplier] : cache.aggregatedGlobalCartCapacityBoosts().ResourceMultipliers) {
            if (multiplier <= 1) continue;
            text += (text.empty() ? "<br><size=-2>" : " ") + Res::ResTypeToRichText(goods) + "x" +
                    NumberExt::ToIdleNumShort(multiplier);
        }
        return text;
    }

    engine::Ref<engine::Label> text_{this, "capacity"};
    double displayValue_ = kUnknown;
};
const engine::Registered<SelectedCellProvidedResourceCollectorCapacityView> kProvidedCapacityView{
    "SelectedCellProvidedResourceCollectorCapacityView"};

/// How many carts a building has.
class SelectedCellProvidedResourceCollectorsView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        double count = 0;
        if (cell && cell->hasBuilding() && cell->hasLevel()) {
            count = BalanceTools::ResourceCollectorCountWithEdictsWithLevelTierBoostsWithoutGlobal(
                &Contexts::sharedInstance(), cell, cell->building().Data, cell->level().Data);
        }
        text_->Object().SetActive(count > 0);
        text_->SetText(Format("x{0}", std::round(count * 10) / 10));
    }

    engine::Ref<engine::Label> text_{this, "carts"};
};
const engine::Registered<SelectedCellProvidedResourceCollectorsView> kSelectedCellProvidedResourceCollectorsView{
    "SelectedCellProvidedResourceCollectorsView"};

/// How busy the building's carts are. Above all that they can do, both shares are told.
class SelectedCellResourceCollectorHomeLoadView final : public SelectedCellEconomyView {
private:
    void Show(GameEntity* cell) override {
        ResourceCollectorsContext& collectors = *Contexts::sharedInstance().resourceCollectors;
        if (!cell || !cell->hasLevel() || !cell->hasBuilding() || !collectors.hasResourceTransportCommitment()) {
            scrollbar_->SetSize(kEmpty, kEmpty);
            return text_->SetText("");
        }
        const LoadState* const state =
            collectors.resourceTransportCommitment().IngressLoad.Find(GridEntityExt::GetCellPosition(*cell));
        const float load = state ? state->LoadwithoutBacklog : 0;
        scrollbar_->SetSize(std::min(1.0f, load), load);
        engine::TextStyle style = text_->Style();
        style.wrap = load == 0;  // numbers rather shrink
        text_->SetStyle(style);
        if (load == 0) {
            text_->SetText("<size=-8>" + T("Label/WaitingForWork"));
        } else if (load > 1) {
            text_->SetText(Format("{0:P0}<size=-3><style=missingresource>\n({1:P1})", 1.0, load));
        } else {
            text_->SetText(Format("{0:P1}", load));
        }
    }

    static constexpr float kEmpty = 0.14f;
    engine::Ref<engine::Label> text_{this, "load"};
    engine::Ref<Gauge> scrollbar_{this, "bar"};
};
const engine::Registered<SelectedCellResourceCollectorHomeLoadView> kSelectedCellResourceCollectorHomeLoadView{
    "SelectedCellResourceCollectorHomeLoadView"};

/// What a store holds of each kind of goods, and what comes and goes.
class SelectedCellStoredResourcesTextView final : public SelectedCellEconomyView {
private:
    void Show(GameEntity* cell) override {
        const bool isStore = cell && cell->hasResourceTable() && cell->hasBuilding();
        const std::string text = isStore ? Stock(*cell) : "";
        const BuildingType type = GridEntityExt::GetBuildingType(cell);
        if (useVillageCenterHint_)
            useVillageCenterHint_->Object().SetActive(type == BuildingType::TradingPost && text.empty());
        text_->Object().SetActive(!text.empty());
        text_->SetText(text);
        if (card_ && !(cell && GridEntityExt::IsLandConnector(*cell))) card_->SetActive(!text.empty());
    }

    /// Also goods that only pass through.
    static std::string Stock(const GameEntity& cell) {
        const EconomyNetworkNode* const node = EconomyNetworkNodeExtension::GetNode(cell, Contexts::sharedInstance());
        std::string text;
        const auto add = [&](ResourceType goods) {
            const double amount = cell.resourceTable().Amount[goods];
            const std::string flows = node ? Flows(*node, goods) : "";
            if (amount == 0 && flows.empty()) return;
            text += Res::ResTypeToRichText(goods) + NumberExt::ToIdleNumShort(amount);
            text += node ? "<size=-1><line-height=80%>" + flows + "</line-height></size>\n" : "\n";
        };
        const BuildingType type = cell.building().Data;
        if (type == BuildingType::TradingPost) {
            std::ranges::for_each(ResourceTypeTools::TYPES, add);
        } else {
            std::ranges::for_each(BalanceTools::CollectedResourceTypesForBuildingType(type), add);
        }
        return text;
    }

    static std::string Flows(const EconomyNetworkNode& node, ResourceType goods) {
        const double surplus = node.GetSurplusForResource(goods), egress = node.GetEgressForResource(goods),
                     ingress = node.GetIngressForResource(goods);
        std::string text;
        if (surplus < 0) text += "\n    " + Loss(egress);
        if (surplus > 0) text += "\n    " + Gain(surplus);
        if (ingress > 0 && egress > 0) text += "\n       " + Gain(ingress) + "\n        " + Loss(egress);
        return text;
    }
    static std::string Gain(double amount) {
        return "<color=green>+" + NumberExt::ToIdleNumShort(amount) + T("Label/PerSecond") + "</color>";
    }
    static std::string Loss(double amount) {
        return "<style=\"missingresource\">-" + NumberExt::ToIdleNumShort(amount) + T("Label/PerSecond") + "</style>";
    }

    engine::Ref<engine::Label> text_{this, "goods"};
    engine::Ref<engine::SceneObject> card_{this, "stock", engine::kOptional};  // of nothing else
    engine::Ref<engine::Label> useVillageCenterHint_{this, "useVillageCenter", engine::kOptional};
};
const engine::Registered<SelectedCellStoredResourcesTextView> kSelectedCellStoredResourcesTextView{
    "SelectedCellStoredResourcesTextView"};

/// What goes over a bridge or through a tunnel each second.
class SelectedCellTransportedResourcesTextView final : public SelectedCellEconomyView {
private:
    void Show(GameEntity* cell) override {
        std::string text;
        const bool isConnector = cell && cell->hasBuilding() && GridEntityExt::IsLandConnector(*cell);
        const EconomyNetworkNode* const node =
            isConnector ? EconomyNetworkNodeExtension::GetNode(*cell, Contexts::sharedInstance()) : nullptr;
        if (node) {
            for (const HandledResource& goods : node->Resources) {
                if (goods.Egress <= 0) continue;
                text += Res::ResTypeToRichText(goods.Type) + NumberExt::ToIdleNumShort(goods.Egress) +
                        T("Label/PerSecond") + "\n";
            }
        }
        text_->SetText(text);
        if (isConnector) card_->SetActive(!text.empty());
    }

    engine::Ref<engine::Label> text_{this, "passing"};
    engine::Ref<engine::SceneObject> card_{this, "stock"};
};
const engine::Registered<SelectedCellTransportedResourcesTextView> kSelectedCellTransportedResourcesTextView{
    "SelectedCellTransportedResourcesTextView"};

/// Carts load at a store; over a bridge or through a tunnel they only pass.
class SelectedCellBuildInfoTransportOverviewSwitcher final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        if (!cell || !cell->hasBuilding()) return;
        const bool isConnector = GridEntityExt::IsLandConnector(*cell);
        collector_->SetActive(!isConnector);
        connector_->SetActive(isConnector);
    }

    engine::Ref<engine::SceneObject> collector_{this, "visitors"}, connector_{this, "passing"};
};
const engine::Registered<SelectedCellBuildInfoTransportOverviewSwitcher> kTransportOverviewSwitcher{
    "SelectedCellBuildInfoTransportOverviewSwitcher"};

}  // namespace game
