#pragma once
#include <optional>

#include "engine/ui/Bars.h"
#include "engine/ui/Label.h"
#include "engine/ui/View.h"
#include "game/lib/Enums.h"

namespace game {

struct PrestigeResourceTiers;

/// How far something has come on its way to the next factor of prestige. It counts up to what there is.
class PrestigeTierView : public engine::View {
public:
    void SetCurrent(double amount);
    void SetNewValue(double amount) { target_ = amount; }
    void OnFrame() override;

protected:
    /// Where an amount stands among the thresholds.
    struct Step {
        double amount;  // at most the next threshold
        double next;
    };
    Step ShowFactors(const PrestigeResourceTiers& tiers, double amount);
    virtual void Draw(double amount) = 0;

    engine::Ref<engine::Label> amount_{this, "amount"}, eta_{this, "eta"};
    engine::Ref<engine::Label> currentFactor_{this, "factors/current"}, nextFactor_{this, "factors/next"};
    engine::Ref<engine::ScrollBar> bar_{this, "bar"};

private:
    double shown_ = 0, target_ = 0;
};

/// What the stores took in of a category.
class PrestigeResourceTierView final : public PrestigeTierView {
public:
    void SetCurrent(ResourceType category, double amount);

private:
    void Draw(double amount) override;
    ResourceType category_ = ResourceType::Food;
};

class PrestigeLandTierView final : public PrestigeTierView {
    void Draw(double amount) override;
};

}  // namespace game
