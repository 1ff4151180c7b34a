// What the last solve of the economy says of the selected producer.

#include <algorithm>
#include <cmath>

#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "engine/ui/Selectable.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/ResourceCollectorsContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/rules/economy/BoostedProduction.h"
#include "game/screens/building/SelectedCellEconomyView.h"
#include "game/widgets/Gauge.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

constexpr double kFullProduction = 0.9999999999;
constexpr double kNoEgress = 1e-8;

std::string PerSecond(double amount) { return NumberExt::ToIdleNum(amount) + T("Label/PerSecond"); }

}  // namespace

/// What a producer makes each second, or with each cycle as long as the player starts them by hand; the words above the
/// number tell which. A converter that is held back tells what it makes above what it could.
class SelectedCellProductionPerCycleView final : public SelectedCellEconomyView {
public:
    bool showResourceIcon = false;  // in the text as well

private:
    void Show(GameEntity* cell) override {
        pretext_->SetText(T(cell && cell->isResourceProducerAutoStart() ? "Panel/Producing" : "Panel/Produce"));
        text_->SetText("");
        if (!cell || !cell->hasBuilding() || !cell->hasLevel() || !cell->hasResourceProducer()) return;
        for (const ResourceList::Rse& product : cell->resourceProducer().AmountPerSecond) {
            if (product.V <= 0) continue;
            good_->SetSprite(Res::ResTypeToSprite(product.T));
            const std::string icon = showResourceIcon ? Res::ResTypeToRichText(product.T) : "";
            return text_->SetText(icon + Output(*cell, product));
        }
    }

    static std::string Output(const GameEntity& cell, const ResourceList::Rse& product) {
        const BuildingType type = cell.building().Data;
        if (!cell.isResourceProducerAutoStart()) {
            const ResourceList made = BalanceTools::BuildingProductionPerCycle(
                Contexts::sharedInstance(), type, cell.level().Data, GridEntityExt::GetCellPosition(cell));
            return NumberExt::ToIdleNum(made[product.T]);
        }
        const EconomyNetworkNode* const node = GetEconomyNode(cell).node;
        if (!node) return PerSecond(product.V);
        if (node->Production >= node->MaxProduction * kFullProduction) return PerSecond(node->Production);
        const std::string made =
            BalanceTools::IsConverter(type)
                ? "<style=error_transport>" + NumberExt::ToIdleNum(node->Production) + "</style>/<br>"
                : "";
        return made + PerSecond(node->MaxProduction);
    }

    engine::Ref<engine::Label> pretext_{this, "output/made/pretext"}, text_{this, "output/made/text"};
    engine::Ref<engine::Picture> good_{this, "output/good"};
};
const engine::Registered<SelectedCellProductionPerCycleView> kSelectedCellProductionPerCycleView{
    "SelectedCellProductionPerCycleView",
    {{"showResourceIcon", &SelectedCellProductionPerCycleView::showResourceIcon}}};

/// How much of its output the carts fetch; in another colour when that is not all, or nothing.
class SelectedCellAssignedProducerCollectionStringView final : public SelectedCellEconomyView {
private:
    void Show(GameEntity* cell) override {
        const ResourceType product =
            cell && cell->hasBuilding() ? BalanceTools::ProducedResource(cell->building().Data) : ResourceType::Count;
        if (product == ResourceType::Count) return text_->SetText("");
        ResourceCollectorsContext& collectors = *Contexts::sharedInstance().resourceCollectors;
        if (!collectors.hasResourceTransportCommitment()) return text_->SetText("???");
        if (!collectors.hasResourceTransportEconomyResult()) return;

        const auto [node, isHeldBack] = GetEconomyNode(*cell);
        const bool isLimited = node && (isHeldBack || node->IsOutputLimited(product));
        const double egress = node ? EgressOf(*cell, *node, product) : 0;
        if (!node || (egress <= 0 && node->IsOutputLimited(product))) {
            return text_->SetText("<style=error_transport>" + T("Label/AllBusyOrOutOfRange"));
        }
        text_->SetText((isLimited ? "<style=error_transport>" : "") + Res::ResTypeToRichText(product) +
                       PerSecond(egress));
    }

    static double EgressOf(const GameEntity& cell, const EconomyNetworkNode& node, ResourceType product) {
        Contexts& contexts = Contexts::sharedInstance();
        const double egress = node.GetEgressForResource(product);
        const int* const carts = contexts.resourceCollectors->resourceTransportCommitment().CartsPerProducer.Find(
            GridEntityExt::GetCellPosition(cell));
        if (!carts || *carts < 1 || egress >= kNoEgress) return egress;
        const EconomyNetworkNode* const withBacklog = EconomyNetworkNodeExtension::GetNodeWithbacklog(cell, contexts);
        return withBacklog ? withBacklog->GetEgressForResource(product) : egress;
    }

    engine::Ref<engine::Label> text_{this};
};
const engine::Registered<SelectedCellAssignedProducerCollectionStringView> kAssignedProducerCollection{
    "SelectedCellAssignedProducerCollectionStringView"};

/// Another colour for a sign while its side of the work holds the building back.
class SelectedCellChangeImageColorForBottleneck final : public SelectedCellEconomyView {
public:
    engine::Color bottleneckColor;
    bool inputBottleneck = false, outputBottleneck = false;

    void OnCreated() override { normalColor_ = targetImage_->Tint(); }

private:
    void Show(GameEntity* cell) override {
        const bool isProducer = cell && cell->hasBuilding() && cell->hasLevel() &&
                                BalanceTools::ProducedResource(cell->building().Data) != ResourceType::Count;
        const auto [node, isHeldBack] = isProducer ? GetEconomyNode(*cell) : Outflow();
        const bool isLimited =
            node && ((inputBottleneck && node->IsInputLimited()) ||
                     (outputBottleneck &&
                      (isHeldBack || node->IsOutputLimited(BalanceTools::ProducedResource(cell->building().Data)))));
        targetImage_->SetTint(isLimited ? bottleneckColor : normalColor_);
    }

    engine::Ref<engine::Picture> targetImage_{this, "sign"};
    engine::Color normalColor_;
};
const engine::Registered<SelectedCellChangeImageColorForBottleneck> kSelectedCellChangeImageColorForBottleneck{
    "SelectedCellChangeImageColorForBottleneck",
    {{"color", &SelectedCellChangeImageColorForBottleneck::bottleneckColor},
     {"input", &SelectedCellChangeImageColorForBottleneck::inputBottleneck},
     {"output", &SelectedCellChangeImageColorForBottleneck::outputBottleneck}}};

/// How well a converter is supplied with one of its inputs.
class SelectedCellInputUtilizationView final : public engine::View {
public:
    enum class UtilizationMode { Percent, Stored, PerSecond };

    void Show(const GameEntity& cell, const EconomyNetworkNode& node, const ResourceList::Rse& input,
              UtilizationMode mode) {
        const std::string icon = Res::ResTypeToRichText(input.T);
        if (mode == UtilizationMode::Stored) {
            const double stored = cell.hasResourceTable() ? cell.resourceTable().Amount[input.T] : 0;
            const double limit = cell.hasResourceLimitTable() ? cell.resourceLimitTable().Max[input.T] : 0;
            UpdateBar(stored / (limit / 3 + 1e-7));
            return label_->SetText(icon + NumberExt::ToIdleNumShort(stored));
        }
        const HandledResource* const handled = node.Find(input.T);
        const double share = (handled ? handled->InputBottleneckIngress : 0) / (input.V + 1e-7);
        UpdateBar(share);
        const bool isLimited = node.IsInputLimited(input.T, BalanceTools::ProducedResource(cell.building().Data));
        const std::string text = icon + (isLimited ? "<style=error_transport>" : "");
        if (mode == UtilizationMode::PerSecond) {
            const double ingress = node.GetIngressForResource(input.T);
            return label_->SetText(text + NumberExt::ToIdleNumShort(ingress) + T("Label/PerSecond"));
        }
        const double percent = std::nearbyint(std::clamp(share, 0.0, 1.0) * 1e4) / 100;
        label_->SetText(text + NumberExt::ToIdleNumShort(percent) + "%");
    }

private:
    void UpdateBar(double share) {
        const float size = static_cast<float>(std::clamp(share, 0.0, 1.0));
        fullnessBar_->MoveTo(size, 1 - size);
    }

    engine::Ref<engine::Label> label_{this, "text"};
    engine::Ref<Gauge> fullnessBar_{this, "bar"};
};
const engine::Registered<SelectedCellInputUtilizationView> kSelectedCellInputUtilizationView{
    "SelectedCellInputUtilizationView"};

/// One gauge for each input of a converter; a tap changes what all of them tell. A converter with a single input has
/// room for all three.
class SelectedCellInputUtilizationViewModeSwitcher final : public SelectedCellEconomyView {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [this] {
            lastMode_ = lastMode_ == Mode::PerSecond ? Mode::Percent : Mode{static_cast<int>(lastMode_) + 1};
            ShowSoon();
        });
    }

private:
    using Mode = SelectedCellInputUtilizationView::UtilizationMode;

    void Show(GameEntity* cell) override {
        const EconomyNetworkNode* const node =
            cell && cell->hasBuilding() && cell->hasLevel() && cell->hasResourceConverter() ? GetEconomyNode(*cell).node
                                                                                            : nullptr;
        root_->SetActive(node && !cell->resourceConverter().ConsumptionPerSecond.IsEmpty());
        if (!root_->IsActiveSelf()) return;

        const ResourceList& inputs = cell->resourceConverter().ConsumptionPerSecond;
        button_->SetInteractable(inputs.Count() > 1);
        if (inputs.Count() == 1) {
            constexpr Mode kModes[] = {Mode::Percent, Mode::PerSecond, Mode::Stored};
            return views_.Show(kModes, [&](auto& view, Mode mode) { view.Show(*cell, *node, *inputs.begin(), mode); });
        }
        views_.Show(inputs, [&](auto& view, const auto& input) { view.Show(*cell, *node, input, lastMode_); });
    }

    engine::Ref<engine::SceneObject> root_{this, "inputs"};
    engine::Ref<engine::Button> button_{this, "inputs"};
    engine::Rows<SelectedCellInputUtilizationView> views_{this, "inputs/input"};
    Mode lastMode_ = Mode::Percent;
};
const engine::Registered<SelectedCellInputUtilizationViewModeSwitcher> kInputUtilizationViewModeSwitcher{
    "SelectedCellInputUtilizationViewModeSwitcher"};

}  // namespace game
