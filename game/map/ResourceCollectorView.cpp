#include "game/map/ResourceCollectorView.h"

#include <cmath>
#include <numbers>

#include "engine/render/MeshLibrary.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"
#include "game/entities/GameContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/ResourceTools.h"
#include "game/widgets/Res.h"

namespace game {

using engine::Tween;
using engine::Vector3;

namespace {

constexpr Vector3 kMarkerPlace{0, 0.34f, -0.234f}, kMarkerStart{0, 2.78f, -0.234f};

/// Each good has a look of its own, and the mule wears the colour of its category.
std::string MeshOf(ResourceType type) {
    if (type == ResourceType::Count) return "emptycart/civic";
    const ResourceType category = ResourceTools::GetCategory(type);
    const std::string_view colours = category == ResourceType::Food      ? "food"
                                     : category == ResourceType::Wood    ? "material"
                                     : category == ResourceType::Science ? "science"
                                                                         : "civic";
    return "cart" + std::string(NameOf(type)) + "/" + std::string(colours);
}

}  // namespace

ResourceCollectorView* ResourceCollectorView::Of(const GameEntity& cart) {
    return cart.hasView() && cart.view().Go ? cart.view().Go->Get<ResourceCollectorView>() : nullptr;
}

void ResourceCollectorView::OnCreated() {
    SetResourceType(ResourceType::Count);
    Listen(load_->visibilityChanged, [this](bool visible) { VisibilityChanged(visible); });
}

void ResourceCollectorView::Reset() {
    Tween::KillTree(Object());
    highlighter_->SetActive(false);
    amount_->Vanish();
    isHighlighted_ = false;
    way_ = {};
    resources_.Clear();
    UpdateResourceDisplay();
}

void ResourceCollectorView::SetResources(const ResourceList& cargo) {
    if (cargo.IsEmpty() && resources_.IsEmpty()) return;
    resources_.CopyFrom(cargo);
    if (isVisible_) UpdateResourceDisplay();
}

void ResourceCollectorView::VisibilityChanged(bool visible) {
    isVisible_ = visible;
    if (visible) UpdateResourceDisplay();
}

void ResourceCollectorView::UpdateResourceDisplay() {
    const ResourceList::Rse most = resources_.MaxVal();
    const bool isLoaded = most.V > 0;
    SetResourceType(isLoaded ? most.T : ResourceType::Count);
    amount_->Object().SetActive(isLoaded);
    if (!isLoaded) return;

    std::string text;
    for (const auto& [type, amount] : resources_) {
        if (!(amount > 0)) continue;
        if (!text.empty()) text += '\n';
        text += Res::ResTypeToRichText(type) + NumberExt::ToIdleNumShort(amount);
    }
    amount_->SetText(text);
}

void ResourceCollectorView::SetResourceType(ResourceType type) {
    if (type == shown_) return;
    shown_ = type;
    load_->SetMesh(engine::MeshLibrary::Find(MeshOf(type)));
}

void ResourceCollectorView::SetHighlighted(bool highlighted, bool anew) {
    if (highlighted == isHighlighted_ && !(highlighted && anew)) return;
    isHighlighted_ = highlighted;
    engine::SceneObject* marker = highlighter_.Get();
    Tween::Kill(marker);
    if (highlighted) {
        marker->SetActive(true);
        marker->SetLocalScale({});
        marker->SetLocalPosition(kMarkerStart);
        Tween::Scale(marker, {1, 1, 1}, 0.5f).Ease(engine::Ease::OutBounce);
        Tween::MoveLocal(marker, kMarkerPlace, 0.35f);
    } else {
        Tween::Scale(marker, {}, 0.5f).Ease(engine::Ease::OutCubic).OnComplete([marker] { marker->SetActive(false); });
    }
}

void ResourceCollectorView::TurnTowards(Vector3 way) {
    if (way.x * way.x + way.z * way.z < 1e-6f) return;
    way_ = way;
    const float degrees = std::atan2(-way.z, way.x) * 180 / std::numbers::pi_v<float>;
    Tween::Kill(mesh_.Get());
    Tween::Rotate(mesh_.Get(), engine::Quaternion::AroundAxis({0, 1, 0}, degrees), 0.5f);
}

void ResourceCollectorView::TurnAlongTheEdge() {
    if (way_.z != 0) TurnTowards({way_.x < 0 ? -1.0f : 1.0f, 0, 0});
}

void ResourceCollectorView::FinishTurning() { Tween::Kill(mesh_.Get(), Tween::Leave::AtItsEnd); }

const engine::Registered<ResourceCollectorView> kResourceCollectorView{"ResourceCollectorView"};

}  // namespace game
