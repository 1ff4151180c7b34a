/*
 * Holds the active mesh renderers, finds in each Look which of them are in view, and lists them
 * for drawing together with those that only throw shadows. List relies on the bounds, instances
 * and visibility that Look has brought up to date.
 */
#include "engine/render/Scenery.h"

#include <algorithm>

#include "engine/base/Guard.h"
#include "engine/scene/SceneObject.h"

namespace engine {

Scenery& Scenery::Main() {
    static Scenery scenery;
    return scenery;
}

void Scenery::Remove(MeshRenderer& renderer) {
    const auto place = std::find(renderers_.begin(), renderers_.end(), &renderer);
    if (place == renderers_.end()) return;
    *place = renderers_.back();
    // The last one has filled the gap, so the order of renderers is not kept.
    renderers_.pop_back();
    hasChanged_ = true;
    // Only queued here; the loop in Look tells the listeners, in the same round if it is running.
    if (std::exchange(renderer.isVisible_, false)) changes_.push_back({&renderer, false});
}

void Scenery::Look(const Frustum* frustum) {
    for (MeshRenderer* renderer : renderers_) {
        const bool wasPlaced = renderer->isPlaced_;
        const uint32_t placement = renderer->placementVersion_;
        renderer->FollowObject();
        hasChanged_ |= !wasPlaced || placement != renderer->placementVersion_;
        const bool isVisible = frustum && renderer->mesh_ && frustum->Sees(renderer->bounds_);
        if (isVisible == renderer->isVisible_) continue;
        renderer->isVisible_ = isVisible;
        changes_.push_back({renderer, isVisible});
    }

    // Listeners may switch renderers on and off, which adds changes.
    for (size_t i = 0; i < changes_.size(); ++i) {
        // A copy, since a listener may add changes and so move the vector's elements.
        const auto [renderer, isVisible] = changes_[i];
        if (renderer) Guarded("a renderer's visibilityChanged", [&] { renderer->visibilityChanged.Raise(isVisible); });
    }
    changes_.clear();
}

void Scenery::List(const ShadowBox& shadows, MeshList& list) const {
    for (const MeshRenderer* renderer : renderers_) {
        const bool castsShadow = renderer->mesh_ && shadows.Touches(renderer->bounds_);
        if (renderer->isVisible_ || castsShadow)
            list.Add(*renderer->mesh_, renderer->instance_, renderer->isVisible_, castsShadow);
    }
}

}  // namespace engine
