// What the selected building holds, and what that is worth.

#include <algorithm>

#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "engine/ui/Selectable.h"
#include "game/content/BalanceTools.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ResourceTools.h"
#include "game/lib/Text.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/screens/building/SelectedCellEconomyView.h"
#include "game/widgets/Gauge.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

const std::string& CategoryIcon(ResourceType type) { return Res::ResTypeToRichText(ResourceTools::GetCategory(type)); }

}  // namespace

/// What one unit of the product is worth.
class SelectedCellProducedResourceValueView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        const ResourceType product = cell ? EconomyUtils::GetProducedResource(*cell) : ResourceType::Count;
        if (product == ResourceType::Count) return text_->SetText("");
        text_->SetText("1" + Res::ResTypeToRichText(product) + " = " +
                       NumberExt::ToIdleNumShort(BalanceTools::ResourceValue(product)) + CategoryIcon(product));
    }

    engine::Ref<engine::Label> text_{this};
};
const engine::Registered<SelectedCellProducedResourceValueView> kSelectedCellProducedResourceValueView{
    "SelectedCellProducedResourceValueView"};

/// The stock of the product, and its worth.
class SelectedCellStoredResourcesView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        if (!cell || !cell->hasResourceTable()) return text_->SetText("");
        const ResourceType product = EconomyUtils::GetProducedResource(*cell);
        if (product == ResourceType::Count) return text_->SetText("");
        const double amount = std::max(0.0, cell->resourceTable().Amount[product]);
        const double value = BalanceTools::ResourceValue(product);
        text_->SetText("<size=-2>" + Res::ResTypeToRichText(product) + NumberExt::ToIdleNum(amount) + "<size=-4> x" +
                       NumberExt::ToIdleNumShort(value) + "</size></size><br>" + CategoryIcon(product) +
                       NumberExt::ToIdleNum(amount * value));
    }

    engine::Ref<engine::Label> text_{this, "worth"};
};
const engine::Registered<SelectedCellStoredResourcesView> kSelectedCellStoredResourcesView{
    "SelectedCellStoredResourcesView"};

/// How full the store of the product is, and how much of it is left behind each second.
class SelectedCellStorageFullnessView final : public SelectedCellEconomyView {
private:
    void Show(GameEntity* cell) override {
        if (!cell || !cell->hasLevel() || !cell->hasBuilding()) return;
        const ResourceType product = EconomyUtils::GetProducedResource(*cell);
        if (product == ResourceType::Count || !cell->hasResourceTable()) return;
        good_->SetSprite(Res::ResTypeToSprite(product));
        const float fullness = EconomyUtils::ComputeOutputStorageFullness(*cell);
        fullnessBar_->SetSize(fullness, fullness);

        // Only this network knows what the carts leave behind.
        const EconomyNetworkNode* const node =
            EconomyNetworkNodeExtension::GetNodeWithbacklog(*cell, Contexts::sharedInstance());
        const HandledResource* const handled = node ? node->Find(product) : nullptr;
        const double surplus = handled ? handled->Surplus - handled->Backlog : 0;
        const std::string left = surplus <= 0 ? ""
                                              : " <style=error_transport>+" + NumberExt::ToIdleNumShort(surplus) +
                                                    T("Label/PerSecond") + "</style>";
        stock_->SetText("<size=+6><b>" + NumberExt::ToIdleNum(std::max(0.0, cell->resourceTable().Amount[product])) +
                        "</b></size>" + left);
    }

    engine::Ref<engine::Picture> good_{this, "good"};
    engine::Ref<engine::Label> stock_{this, "stock"};
    engine::Ref<Gauge> fullnessBar_{this, "bar"};
};
const engine::Registered<SelectedCellStorageFullnessView> kSelectedCellStorageFullnessView{
    "SelectedCellStorageFullnessView"};

/// Sends the stock of the product to the castle.
class SelectedCellCollectButton final : public SelectedCellView {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [] {
            Contexts& contexts = Contexts::sharedInstance();
            const GameEntity* const cell = GridEntityExt::GetSelectedCellEntity(contexts);
            if (GameRules::CanCollectProduct(cell))
                contexts.input->CreateEntity()->AddCollectInputCommand(GridEntityExt::GetCellPosition(*cell));
        });
    }

private:
    void Show(GameEntity* cell) override {
        const bool stores = cell && cell->hasResourceTable() && cell->hasResourceLimitTable();
        const ResourceType product = stores ? EconomyUtils::GetProducedResource(*cell) : ResourceType::Count;
        const double stock = stores ? std::max(0.0, cell->resourceTable().Amount[product]) : 0;
        button_->SetInteractable(GameRules::CanCollectProduct(cell));
        if (!stores) return;
        label_->SetText(T("Button/Collect") + "\n" + NumberExt::ToIdleNum(stock) + " / " +
                        NumberExt::ToIdleNum(cell->resourceLimitTable().Max[product]));
    }

    engine::Ref<engine::Button> button_{this};
    engine::Ref<engine::Label> label_{this, "label"};
};
const engine::Registered<SelectedCellCollectButton> kSelectedCellCollectButton{"SelectedCellCollectButton"};

/// How full the stores of a converter's inputs are. A gauge never shows less than a fifth.
class SelectedCellInputStorageView final : public SelectedCellView {
public:
    struct Store : engine::View {
        engine::Ref<engine::Label> label{this, "text"};
        engine::Ref<Gauge> fullnessBar{this, "bar"};
    };

private:
    void Show(GameEntity* cell) override {
        const bool isConverter = cell && cell->hasBuilding() && cell->hasLevel() && cell->hasResourceTable() &&
                                 cell->hasResourceLimitTable() && BalanceTools::IsConverter(cell->building().Data);
        root_->SetActive(isConverter);
        if (!isConverter) return;
        const ResourceList inputs = BalanceTools::ConverterConsumptionPerSecondBase(cell->building().Data, 1);
        stores_.Show(inputs, [&](Store& store, const ResourceList::Rse& input) {
            const double stored = cell->resourceTable().Amount[input.T];
            store.label->SetText(Res::ResTypeToRichText(input.T) + NumberExt::ToIdleNumShort(stored));
            const double limit = cell->resourceLimitTable().Max[input.T];
            if (limit == 0) return;
            const float share = std::max(0.0f, static_cast<float>(stored / limit));
            store.fullnessBar->SetSize(std::max(0.2f, share), 1 - share);
        });
    }

    engine::Ref<engine::SceneObject> root_{this, "stores"};
    engine::Rows<Store> stores_{this, "stores/input"};
};
const engine::Registered<SelectedCellInputStorageView> kSelectedCellInputStorageView{"SelectedCellInputStorageView"};

/// Which kinds of goods a store collects.
class SelectedCellCollectedResourcesStringView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        std::string text;
        if (cell && cell->hasBuilding()) {
            for (const ResourceType type : BalanceTools::CollectedResourceTypesForBuildingType(cell->building().Data)) {
                if (ResourceTools::IsCategory(type)) text += Res::ResTypeToRichText(type) + " ";
            }
        }
        text_->SetText(text.empty() ? "" : T("Label/Transport/Collecting") + " " + text);
    }

    engine::Ref<engine::Label> text_{this, "collecting"};
};
const engine::Registered<SelectedCellCollectedResourcesStringView> kSelectedCellCollectedResourcesStringView{
    "SelectedCellCollectedResourcesStringView"};

}  // namespace game
