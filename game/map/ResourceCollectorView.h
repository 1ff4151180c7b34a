#pragma once
#include "engine/render/MeshRenderer.h"
#include "engine/ui/View.h"
#include "game/lib/ResourceList.h"
#include "game/map/signs/SignText.h"

namespace game {

class GameEntity;

/// A cart as the player sees it: how it is loaded, and whether it serves the selected building.
class ResourceCollectorView final : public engine::View {
public:
    /// None for one that is out of sight.
    static ResourceCollectorView* Of(const GameEntity& cart);

    /// The goods on the cart, listed above it. Works only while somebody sees the cart.
    void SetResources(const ResourceList& cargo);
    /// What lies on the wagon; Count for nothing.
    void SetResourceType(ResourceType type);
    /// The amounts over the cart; none when there are none to show.
    SignText* Amounts() const { return amount_->Object().IsActive() ? amount_.Get() : nullptr; }
    /// With `anew` the mark drops down also where there is one.
    void SetHighlighted(bool highlighted, bool anew = false);
    void TurnTowards(engine::Vector3 way);
    /// Carts stop at the southern edge of a tile: there the horse must not stand over the cliff.
    void TurnAlongTheEdge();
    void FinishTurning();
    /// Nothing moves or shows of what the object was before.
    void Reset();

    void OnCreated() override;

private:
    void VisibilityChanged(bool visible);
    void UpdateResourceDisplay();

    engine::Ref<SignText> amount_{this, "amount"};
    engine::Ref<engine::SceneObject> mesh_{this, "mesh"};
    engine::Ref<engine::MeshRenderer> load_{this, "mesh/load"};
    engine::Ref<engine::SceneObject> highlighter_{this, "highlighter"};

    ResourceList resources_;
    ResourceType shown_ = ResourceType::Count;
    engine::Vector3 way_;
    bool isVisible_ = false, isHighlighted_ = false;
};

}  // namespace game
