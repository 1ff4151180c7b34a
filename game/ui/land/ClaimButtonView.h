#pragma once
#include "engine/render/SpriteRenderer.h"
#include "engine/render/TextRenderer.h"
#include "engine/ui/View.h"
#include "game/lib/ResourceList.h"

namespace game {

struct ActionableCellInfo;

/// Stands over land that could be claimed: a sign of what would happen, the price, and how long it takes to earn it.
class ClaimButtonView final : public engine::View {
public:
    /// The player may switch prices off; the signs stay.
    static bool HideEtaAndPrice;

    void SetData(const ActionableCellInfo& info);
    void OnFrame() override;

private:
    void EstimateEta();
    void ShowText();

    engine::Ref<engine::SpriteRenderer> sign_{this, "sign"};
    engine::Ref<engine::TextRenderer> price_{this, "price"};
    ResourceList cost_;
    std::string text_;
    double targetEta_ = 0, eta_ = 0, shownEta_ = -1;
    int framesToEstimate_ = 0;
    bool isFree_ = false, hidesPrice_ = false;
};

}  // namespace game
