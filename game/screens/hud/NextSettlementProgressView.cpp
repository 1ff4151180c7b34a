#include <cmath>

#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/Localisation.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/lib/TimeSpanExt.h"
#include "game/widgets/ProgressBarWithPreview.h"

namespace game {

/// What is missing for the next tile, and how near it is.
class NextSettlementProgressView final : public engine::View {
public:
    void OnStarted() override {
        Keep(Contexts::sharedInstance()
                 .viewModel->GetGroup(ViewModelMatcher::NextSettlementCost)
                 ->Listen(GroupEvent::Added, [this] { isDirty_ = true; }));
        Listen(Localisation::Main().onLanguageChanged, [this] {
            seen_.clear();
            isDirty_ = true;
        });
    }
    void OnFrame() override {
        if (!std::exchange(isDirty_, false)) return;
        const NextSettlementCost& next = Contexts::sharedInstance().viewModel->nextSettlementCost();
        if (HasNewText(next)) text_->SetText(Text(next));
        ShowShare(ShareOf(next));
    }

private:
    static constexpr double kPaidUpTo = 0.01;
    static constexpr float kLeastStep = 0.002f;

    static double Missing(ResourceType good, double amount) {
        return amount - Contexts::sharedInstance().viewModel->totalAvailableResources().NormalizedAmount[good];
    }

    /// Stocks change all the time, what is written of them does so far less often.
    bool HasNewText(const NextSettlementCost& next) {
        std::swap(seen_, seenBefore_);
        seen_.clear();
        for (const auto& [good, amount] : next.BuildCost) {
            const double missing = Missing(good, amount);
            seen_ += missing > kPaidUpTo ? NumberExt::ToIdleNum(missing) : std::to_string(next.BuyableLandAmount);
            seen_ += amount > 0 ? '|' : ' ';
        }
        if (std::isfinite(next.Eta)) seen_ += std::to_string(std::lrint(std::min(next.Eta, 1e9)));
        return seen_ != seenBefore_;
    }

    static std::string Text(const NextSettlementCost& next) {
        std::string text;
        for (const auto& [good, amount] : next.BuildCost) {
            if (amount <= 0) continue;
            if (!text.empty()) text += " | ";
            const double missing = Missing(good, amount);
            if (missing > kPaidUpTo) {
                text += T("Label/NextLand", NumberExt::ToIdleNum(missing));
                continue;
            }
            text += T("Label/NextLandNow");
            if (next.BuyableLandAmount > 1) text += " (+" + std::to_string(next.BuyableLandAmount) + ")";
        }
        if (std::isfinite(next.Eta) && next.Eta > 0) {
            text += "   ";
            TimeSpanExtension::AppendEtaString(text, std::nearbyint(next.Eta), true);
        }
        return text;
    }

    /// Below 0 when there is no price.
    static float ShareOf(const NextSettlementCost& next) {
        float sum = 0;
        int count = 0;
        for (const auto& [good, amount] : next.BuildCost) {
            if (amount == 0) continue;
            sum += static_cast<float>(std::min(1.0, next.AvailableResources[good] / amount));
            ++count;
        }
        return count > 0 ? sum / static_cast<float>(count) : -1;
    }

    void ShowShare(float share) {
        if (share < 0) return;
        // Stocks grow all the time; the bar needs some frames to follow each step.
        if (share == share_ || (std::abs(share - share_) < kLeastStep && share < 1)) return;
        share_ = share;
        progress_->SetData(share);
    }

    engine::Ref<engine::Label> text_{this, "text"};
    engine::Ref<ProgressBarWithPreview> progress_{this, "progress"};
    float share_ = -1;
    std::string seen_, seenBefore_;
    bool isDirty_ = false;
};
const engine::Registered<NextSettlementProgressView> kNextSettlementProgressView{"NextSettlementProgressView"};

}  // namespace game
