#pragma once
#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/PointerEvents.h"
#include "engine/ui/Toggle.h"
#include "game/entities/ViewModelContext.h"
#include "game/screens/quests/TutorialUiTarget.h"

namespace game {

class Contexts;
class GameEntity;

/// One building on offer: what it is, what it makes, what it costs or why it cannot stand here. A tap chooses it, two
/// taps or its button build it on the selected cell. In the tutorial two taps choose it as well.
class GlobalBuildListElement final : public engine::View, public engine::PointerListener, public engine::SizeListener {
public:
    void OnCreated() override;
    void OnClick(const engine::PointerEvent& event) override;
    void OnSizeChanged() override;
    void OnFrame() override;
    void OnDisabled() override;
    void SetBuildInfoEntity(const GlobalBuildInfo::Entry& entry);

    BuildingType Type() const { return entry_.Type; }
    engine::Toggle& Choice() const { return *toggle_; }

private:
    void ShowCost(const GlobalBuildInfo::Entry& before);
    void ShowPrice();
    /// Brings its build button in, or takes it away.
    void Slide(bool isOffered);
    void ShowName(IsBuildCommandExecutable_State state);
    void ShowProduct();
    /// Why it cannot be built here at all; empty when it can.
    std::string LockText(IsBuildCommandExecutable_State state) const;
    void Acknowledge();

    engine::Ref<engine::Box> card_{this};
    engine::Ref<engine::Toggle> toggle_{this};
    engine::Ref<engine::Picture> picture_{this, "picture"};
    engine::Ref<engine::Label> headline_{this, "label"}, provides_{this, "provides"}, product_{this, "product"};
    engine::Ref<engine::Label> cost_{this, "side/build/price"}, price_{this, "side/price"}, reason_{this, "reason"};
    engine::Ref<engine::SceneObject> lock_{this, "lock"}, made_{this, "made"}, side_{this, "side"};
    engine::Ref<engine::Button> build_{this, "side/build"}, acknowledge_{this, "new"};
    engine::Ref<TutorialUiTarget> tutorial_{this, {}, engine::kOptional};
    GlobalBuildInfo::Entry entry_{.Type = BuildingType::Count};
    ResourceList shownCost_;  // glides to a new price
    float glide_ = 1;         // how far it is, from 0 to 1
    double lastClick_ = -1;
    bool isOffered_ = false;
};

/// Asks for it to be built on the selected cell. False when that would be refused.
bool OrderBuilding(Contexts& contexts, BuildingType type);

/// The price of a building, with what is missing marked and the time until it is there.
std::string BuildCostText(Contexts& contexts, const ResourceList& cost);

}  // namespace game
