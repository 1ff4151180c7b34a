// What the next tier of the selected building brings, and what becomes of its product.
#include <cmath>

#include "engine/tween/Tween.h"
#include "engine/ui/Bars.h"
#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/content/LevelTierBoosts.h"
#include "game/entities/Contexts.h"
#include "game/lib/MathTools.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/rules/building/LevelTierBoostText.h"
#include "game/rules/economy/BoostedProduction.h"
#include "game/rules/economy/network/EconomyNetwork.h"
#include "game/screens/building/SelectedCellBuildInfoObserverView.h"
#include "game/screens/building/UpgradeTargets.h"
#include "game/widgets/Res.h"

namespace game {

using engine::Tween;

/// The way to the next tier. A tier that is passed under the player's eyes fills the bar, flashes and begins anew;
/// another building shows its own way at once.
class SelectedCellBuildInfoNextBoostView final : public SelectedCellBuildInfoObserverView {
private:
    void UpdateUi(const SelectedGridCellBuildInfo* info) override {
        if (!info) {
            Tween::Kill(bar_.Get());
            bar_->SetSize(0);
            text_->SetText("");
            count_->SetText("");
            return card_->SetVariant("");
        }
        ShowTexts(*info);
        card_->Object().SetActive(info->NextBoostLevel != kNever);

        const float share = ShareOf(*info);
        const bool isOther = lastCell_ != info->Pos;
        const bool passedTier = !isOther && info->NextBoostLevel > lastNextLevel_;
        if (!isOther && share == lastShare_) return;
        lastCell_ = info->Pos;
        lastNextLevel_ = info->NextBoostLevel;
        lastShare_ = share;
        Tween::Kill(bar_.Get());
        if (isOther) {
            bar_->SetSize(share);
            return EndFlash();
        }
        if (passedTier) {
            BeginAnew(share);
        } else {
            MoveBar(share, 0.5f);
        }
        card_->SetVariant(UpgradeTargets::ReachesTier(*info) ? "done" : "");
    }

    static constexpr int kNever = std::numeric_limits<int>::max();

    /// Full once the last tier has been reached.
    static float ShareOf(const SelectedGridCellBuildInfo& info) {
        if (!UpgradeTargets::HasNextTier(info)) return 1;
        return static_cast<float>(info.Level - info.LastBoostLevel) /
               static_cast<float>(info.NextBoostLevel - info.LastBoostLevel);
    }

    void ShowTexts(const SelectedGridCellBuildInfo& info) {
        const std::string level = std::to_string(info.NextBoostLevel);
        text_->SetText(info.NextBoostLevel == kNever
                           ? ""
                           : "<b>" + T("Label/Lvl") + " " + level + ":</b> " +
                                 LevelTierBoosts::GetLevelTierBoostText(info.Type, info.NextBoostLevel));
        count_->SetText(UpgradeTargets::HasNextTier(info) ? std::to_string(info.Level) + "/" + level : "");
    }

    Tween MoveBar(float share, float seconds) {
        return Tween::To(bar_.Get(), &engine::ScrollBar::Size, &engine::ScrollBar::SetSize, share, seconds);
    }

    void BeginAnew(float share) {
        MoveBar(1, 0.25f).OnComplete([this] { bar_->SetSize(0); });
        MoveBar(share, 0.25f).Delay(0.26f);

        EndFlash();
        engine::SceneObject& flash = flash_->Object();
        flash.SetActive(true);
        flash_->SetTint({1, 1, 1, 0.2f});
        Tween::Scale(&flash, {1.05f, 1.25f, 1}, 0.5f);
        Tween::Tint(flash_.Get(), {1, 1, 1, 1}, 0.5f).OnComplete([this] { EndFlash(); });
    }
    void EndFlash() {
        Tween::KillTree(flash_->Object());
        flash_->Object().SetLocalScale({1, 1, 1});
        flash_->Object().SetActive(false);
    }

    engine::Ref<engine::Box> card_{this, "milestone"}, flash_{this, "milestone/flash"};
    engine::Ref<engine::ScrollBar> bar_{this, "milestone/bar"};
    engine::Ref<engine::Label> text_{this, "milestone/text"}, count_{this, "milestone/count"};
    HexCoord lastCell_ = HexCoord::Invalid;
    int lastNextLevel_ = 0;
    float lastShare_ = 0;
};
const engine::Registered<SelectedCellBuildInfoNextBoostView> kSelectedCellBuildInfoNextBoostView{
    "SelectedCellBuildInfoNextBoostView"};

/// How the product comes about, how much of it lies here, and how much the carts fetch. Marked where they fetch less
/// than is made.
class SelectedCellBuildInfoProducerDetailInfoTextView final : public SelectedCellBuildInfoObserverView {
private:
    void UpdateUi(const SelectedGridCellBuildInfo* info) override {
        const ResourceType good = info ? BalanceTools::ProducedResource(info->Type) : ResourceType::Count;
        card_->SetActive(good != ResourceType::Count);
        if (good == ResourceType::Count) return;

        constexpr double kAllButAll = 0.99;
        Contexts& contexts = Contexts::sharedInstance();
        const GameEntity& cell = *SelectedCell();
        const std::string sign = Res::ResTypeToRichText(good), perSecond = T("Label/PerSecond");
        const double made = info->ProductionBoostOld[good];
        const EconomyNetworkNode* node = EconomyNetworkNodeExtension::GetNode(cell, contexts);
        const double fetched = node ? node->GetEgressForResource(good) : 0;
        const bool isShort = fetched < kAllButAll * made;
        const std::string mark = isShort ? "<style=missingresource>" : "";

        production_->SetText(Explain(contexts, *info, good));
        storage_->SetText(
            cell.hasResourceTable() ? sign + mark + NumberExt::ToIdleNumShort(cell.resourceTable().Amount[good]) : "");
        const double rest = std::abs(made - fetched);
        const bool isBalanced = fetched == kAllButAll * made || rest < 1e-6 * made;
        storageDelta_->SetText(
            isBalanced ? "" : sign + mark + (isShort ? "+" : "-") + NumberExt::ToIdleNumShort(rest) + perSecond);
        transport_->SetText(sign + mark + NumberExt::ToIdleNum(fetched) + perSecond);
        warning_->SetActive(isShort);
    }

    /// What the level makes, this tier's factor, the next one's, and the result with everything that helps.
    static std::string Explain(Contexts& contexts, const SelectedGridCellBuildInfo& info, ResourceType good) {
        const std::string& sign = Res::ResTypeToRichText(good);
        const std::string perSecond = T("Label/PerSecond");
        ResourceList base = BalanceTools::BuildingProductionPerSecondBase(info.ExistingType, info.Level).Copy();
        BalanceTools::AdjustCellProductionWithGlobalBoosts(contexts, info.ExistingType, base);
        const auto factor = [&info](int tierLevel) {
            const int tiers = LevelTierBoosts::GetNumberOfLevelTierBoosts(info.ExistingType, tierLevel);
            return Format("x{0}", MathTools::Pow(2, tiers));
        };
        return sign + NumberExt::ToIdleNum(base[good]) + perSecond + "\n" + factor(info.LastBoostLevel) + "\n" +
               factor(info.NextBoostLevel) + " [" + T("Label/Lvl") + " " + std::to_string(info.NextBoostLevel) + "]\n" +
               sign + NumberExt::ToIdleNum(info.ProductionBoostOld[good]) + perSecond;
    }

    engine::Ref<engine::SceneObject> card_{this, "product"}, warning_{this, "product/warning"};
    engine::Ref<engine::Label> production_{this, "product/production"}, storage_{this, "product/storage"},
        storageDelta_{this, "product/storageDelta"}, transport_{this, "product/transport"};
};
const engine::Registered<SelectedCellBuildInfoProducerDetailInfoTextView>
    kSelectedCellBuildInfoProducerDetailInfoTextView{"SelectedCellBuildInfoProducerDetailInfoTextView"};

}  // namespace game
