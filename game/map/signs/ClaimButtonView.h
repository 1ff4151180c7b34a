#pragma once
#include <string>

#include "engine/text/TextLayout.h"
#include "engine/ui/Caption.h"
#include "game/lib/ResourceList.h"
#include "game/map/signs/MapSign.h"

namespace game {

struct ActionableCellInfo;

/// Points at land that could be claimed, and tells its price. It is bright where the player can pay. Elsewhere it tells
/// how long that will take, and only near the middle of the view.
class ClaimButtonView final : public MapSign {
public:
    /// The player may switch prices off; the signs on land that he can claim stay.
    static bool HideEtaAndPrice;

    void SetData(const ActionableCellInfo& info);
    void OnFrame() override;

protected:
    float AlphaFor(const engine::Camera& camera) const override;
    void Paint(engine::Painter& painter) override;

private:
    enum class Kind { TooDear, Payable, Bandits };

    void EstimateEta();
    void ShowText();

    Kind kind_ = Kind::TooDear;
    std::string sign_, price_;
    engine::TextLayout text_;
    ResourceList cost_;
    double targetEta_ = 0, eta_ = 0, shownEta_ = -1;
    int framesToEstimate_ = 0;
    bool isFree_ = false, hidesPrice_ = false;
    engine::Subscription languageChange_ = engine::Caption::Changed().Subscribe([this] { shownEta_ = -1; });
};

}  // namespace game
