#include "engine/ui/Box.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "engine/ui/ScrollView.h"
#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/Text.h"
#include "game/rules/economy/network/EconomyResult.h"
#include "game/rules/stash/Boosters.h"
#include "game/screens/quests/TutorialUiTarget.h"
#include "game/widgets/Res.h"
#include "game/widgets/UiViewBehaviour.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {
namespace {

std::string Colored(double rate) {
    return (rate < 0 ? "<color=bad>" : rate > 0 ? "<color=good>" : "") + NumberExt::ToIdleNumShort(rate);
}

/// The first building that makes the resource; Count for none.
BuildingType ProducerOf(ResourceType resource) {
    for (const BuildingType type : BuildingTypeIter::Types()) {
        if (BalanceTools::ProducedResource(type) == resource) return type;
    }
    return BuildingType::Count;
}

/// The first converter that uses the resource.
BuildingType ConverterOf(ResourceType resource) {
    for (const BuildingType type : BuildingTypeIter::Types()) {
        const auto& inputs = BalanceTools::CollectedResourceTypesForBuildingType(type);
        if (BalanceTools::ProducedResource(type) != ResourceType::Count &&
            std::ranges::find(inputs, resource) != inputs.end())
            return type;
    }
    return BuildingType::Count;
}

struct Owned {
    int count = 0;
    double perSecond = 0;
};
/// The player's buildings of a kind, and what they make of the resource.
Owned FindOwned(GameContext& game, BuildingType type, ResourceType resource) {
    Owned owned;
    for (const GameEntity* cell :
         game.GetGroup(GameMatcher::AllOf(GameMatcher::Building, GameMatcher::PlayerOwned))->GetEntities()) {
        if (cell->building().Data != type) continue;
        ++owned.count;
        if (cell->hasResourceProducer()) owned.perSecond += cell->resourceProducer().AmountPerSecond[resource];
    }
    return owned;
}

struct Consumer {
    BuildingType type;
    double perSecond = 0;
};
/// Universities, academies, village centres, then all others together.
std::array<Consumer, 4> FindConsumers(const EconomyNetwork& network, ResourceType resource) {
    std::array<Consumer, 4> consumers{
        {{BuildingType::University}, {BuildingType::Academy}, {BuildingType::VillageCenter}, {BuildingType::Count}}};
    for (const EconomyNetworkNode& node : network.Buildings) {
        const GameEntity* cell = node.Entity.Get();
        if (!cell || (!cell->isPlayerOwned() && node.BuildingType != BuildingType::VillageCenter)) continue;
        const bool isConverter = BalanceTools::IsConverter(node.BuildingType);
        const double amount = isConverter ? node.GetIngressForResource(resource) : node.GetSurplusForResource(resource);
        if (amount <= std::numeric_limits<float>::denorm_min()) continue;
        Consumer* consumer =
            std::ranges::find(consumers.begin(), consumers.end() - 1, node.BuildingType, &Consumer::type);
        if (consumer != consumers.end() - 1 || isConverter) consumer->perSecond += amount;
    }
    if (consumers.back().perSecond > 0) consumers.back().type = ConverterOf(resource);
    return consumers;
}

}  // namespace

/// One resource: who makes and who uses it, what remains of it, and what that is worth. A tap switches between all of
/// that and a single line.
class ResourceProductionEntryView final : public engine::View {
public:
    void OnCreated() override {
        Listen(details_->Changed(), [this](bool) {
            Refresh();
            tutorial_->ManualClickHandler();
        });
    }
    void OnEnabled() override {
        const Contexts& contexts = Contexts::sharedInstance();
        listening_[0] = contexts.resourceCollectors->GetGroup(ResourceCollectorsMatcher::TotalTransportByType)
                            ->Listen(GroupEvent::Added, [this] { isDirty_ = true; });
        listening_[1] =
            contexts.viewModel->GetGroup(ViewModelMatcher::TotalAvailableResources)->Listen(GroupEvent::Added, [this] {
                isStockNew_ = true;
            });
        isDirty_ = true;
    }
    void OnDisabled() override { listening_ = {}; }
    void OnFrame() override {
        // Some stock changes in every frame, but rarely so that it is written in another way.
        if (std::exchange(isStockNew_, false) && details_->IsOn() && StockText() != stock_) isDirty_ = true;
        if (std::exchange(isDirty_, false)) Refresh();
    }

    /// What the player makes is shown with all details.
    void SetData(ResourceType resource) {
        resource_ = resource;
        producer_ = ProducerOf(resource);
        icon_->SetSprite(Res::ResTypeToSprite(resource));
        details_->SetOn(FindOwned(*Contexts::sharedInstance().game, producer_, resource).count > 0);
        Refresh();
    }
    void ShowDetails() { details_->SetOn(true); }
    /// By which quests point at it.
    void SetTag(std::string tag) { tutorial_->SetUiTag(std::move(tag)); }

private:
    std::string StockText() const {
        return NumberExt::ToIdleNumShort(
            Contexts::sharedInstance().viewModel->totalAvailableResources().Amount[resource_]);
    }

    void Refresh() {
        const Contexts& contexts = Contexts::sharedInstance();
        ResourceCollectorsContext& carts = *contexts.resourceCollectors;
        if (!carts.hasTotalTransportByType() || !carts.hasResourceTransportEconomyResult()) {
            column1_->SetText(ResourceTypeTools::GetName(resource_));
            column2_->SetText("");
            return column3_->SetText("");
        }
        const double net = carts.totalTransportByType().NetProduction[resource_];
        const double worth = ResourceTools::Categories().ValueOf(resource_);
        const std::string value = "<size=-4><color=grey>x" + NumberExt::ToIdleNumShort(worth) +
                                  "</color></size>\n= " + Colored(worth * net) + "/s";
        if (details_->IsOn() && contexts.viewModel->hasTotalAvailableResources()) {
            const size_t lines = ShowAll(contexts, net);
            return column3_->SetText(std::string(lines - 3, '\n') + value + "\n<size=-4> ");
        }
        column1_->SetText(ResourceTypeTools::GetName(resource_));
        column2_->SetText(Colored(net) + "/s");
        column3_->SetText(value);
    }

    /// Answers the number of lines.
    size_t ShowAll(const Contexts& contexts, double net) {
        const TotalTransportByType& totals = contexts.resourceCollectors->totalTransportByType();
        const Owned owned = FindOwned(*contexts.game, producer_, resource_);
        const double made = BalanceTools::IsConverter(producer_) ? totals.Production[resource_] : owned.perSecond;
        std::string names = "<b>" + BuildingTypeTools::GetName(producer_, owned.count > 1) + "</b>\n" +
                            T("ProductionOverview/Production") + "\n";
        std::string amounts =
            std::to_string(owned.count) + "\n" + NumberExt::ToIdleNumShort(std::max(made, 0.0)) + "/s\n";
        if (totals.Consumption[resource_] > 0) {
            for (const Consumer& consumer : FindConsumers(
                     contexts.resourceCollectors->resourceTransportEconomyResult().Data->WithoutBacklog, resource_)) {
                if (consumer.perSecond <= 0) continue;
                names += "<style=missingresource>" + BuildingTypeTools::GetName(consumer.type) + "</style>\n";
                amounts += "<style=missingresource>" + NumberExt::ToIdleNumShort(-consumer.perSecond) + "/s</style>\n";
            }
        }
        column1_->SetText(names + T("ProductionOverview/Storage") + "\n<size=-4><color=grey>" +
                          T("ProductionOverview/InStorage"));
        column2_->SetText(amounts + Colored(net) + "/s</color>\n<size=-4><color=grey>" + (stock_ = StockText()));
        return static_cast<size_t>(std::ranges::count(column1_->Text(), '\n')) + 1;
    }

    engine::Ref<engine::Picture> icon_{this, "icon"};
    engine::Ref<engine::Label> column1_{this, "column1"}, column2_{this, "column2"}, column3_{this, "column3"};
    engine::Ref<engine::Toggle> details_{this};
    engine::Ref<TutorialUiTarget> tutorial_{this};
    std::array<engine::Subscription, 2> listening_;
    ResourceType resource_ = ResourceType::Fruit;
    BuildingType producer_ = BuildingType::Count;
    std::string stock_;  // as it is written
    bool isDirty_ = false, isStockNew_ = false;
};
const engine::Registered<ResourceProductionEntryView> kResourceProductionEntryView{"ResourceProductionEntryView"};

/// What becomes of each resource of a category, the cheapest first.
class ResourceProductionListView final : public UiViewBehaviour, public HasCategories {
public:
    void OnCreated() override {
        for (size_t i = 0; i < categories_.size(); ++i) {
            Listen(categories_[i]->Changed(), [this, i](bool isOn) {
                if (isOn) SetCategory(static_cast<ResourceType>(i));
            });
        }
    }
    /// Boosters that have run out go before their numbers are shown.
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        TransactionTools::CheckBoostExpirations(Contexts::sharedInstance());
        totalHeader_->SetText(T("Label/Total") + "\n<size=-8><color=grey>" + T("ProductionOverview/InStorage"));
    }
    /// The first opening builds the rows too, whichever category the template begins with.
    void ActivateCategory(ResourceType category) override {
        categories_[static_cast<size_t>(category)]->SetOn(true);
        if (shown_ != category || content_ != BalanceTools::Data().DataVersion) SetCategory(category);
    }
    void OnFrame() override {
        if (!shown_) ActivateCategory(ResourceType::Food);
        ShowTotal();
    }

private:
    void SetCategory(ResourceType category) {
        constexpr engine::Color kHeaders[] = {
            {0.722f, 0.271f, 0.165f, 1}, {0.627f, 0.388f, 0.051f, 1}, {0.325f, 0.337f, 0.769f, 1}};
        shown_ = category;
        content_ = BalanceTools::Data().DataVersion;
        std::vector<ResourceType> resources;
        const ResourceCategories& all = ResourceTools::Categories();
        for (ResourceType next = all.Next(category); next != ResourceType::Count; next = all.Next(next))
            resources.push_back(next);
        std::ranges::stable_sort(resources, {}, [&](ResourceType type) { return all.ValueOf(type); });
        rows_.Show(resources, [](ResourceProductionEntryView& row, ResourceType resource) { row.SetData(resource); });
        if (!resources.empty()) rows_.At(0).ShowDetails();
        if (resources.size() > 1) rows_.At(1).SetTag("BTN_RESPRODFIRSTENTRY");
        categoryIcon_->SetSprite(Res::ResTypeToSprite(category));
        titleIcon_->SetSprite(Res::ResTypeToSprite(category));
        popup_->SetAccent(kHeaders[static_cast<size_t>(category)]);
        list_->SetVerticalPosition(1);
        ShowTotal();
    }

    void ShowTotal() {
        const Contexts& contexts = Contexts::sharedInstance();
        if (!shown_) return;
        ResourceCollectorsContext& carts = *contexts.resourceCollectors;
        const double rate = carts.hasTotalTransportByType() ? carts.totalTransportByType().Current[*shown_] : 0;
        const double stock = contexts.viewModel->hasTotalAvailableResources()
                                 ? contexts.viewModel->totalAvailableResources().NormalizedAmount[*shown_]
                                 : 0;
        std::tuple total(*shown_, NumberExt::ToIdleNum(rate), NumberExt::ToIdleNumShort(stock));
        if (shownTotal_ == total) return;
        shownTotal_ = std::move(total);
        totalValue_->SetText((rate < 0 ? "<color=bad>" : "<color=good>") + std::get<1>(shownTotal_) +
                             "/s</color>\n<size=-10><color=grey>" + std::get<2>(shownTotal_));
    }

    RefList<Toggle> categories_{this, "categories"};
    engine::Rows<ResourceProductionEntryView> rows_{this, "row"};
    Ref<Label> totalHeader_{this, "totalHeader"}, totalValue_{this, "totalValue"};
    Ref<Picture> categoryIcon_{this, "categoryIcon"}, titleIcon_{this, "header/icon"};
    Ref<engine::ScrollView> list_{this, "list"};
    Ref<engine::Box> popup_{this, "popup"};
    std::optional<ResourceType> shown_;
    int content_ = 0;  // whose resources these are
    std::tuple<ResourceType, std::string, std::string> shownTotal_{ResourceType::Count, "", ""};
};
const engine::Registered<ResourceProductionListView, UiViewBehaviour> kResourceProductionListView{
    "ResourceProductionListView"};

}  // namespace game
