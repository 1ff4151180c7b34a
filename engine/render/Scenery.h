#pragma once
#include <utility>
#include <vector>

#include "engine/render/Frustum.h"
#include "engine/render/MeshList.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/ShadowMap.h"

namespace engine {

/// The mesh renderers of all active objects. Only the renderer uses it.
class Scenery {
public:
    static Scenery& Main();

    void Add(MeshRenderer& renderer) {
        renderers_.push_back(&renderer);
        hasChanged_ = true;
    }
    void Remove(MeshRenderer& renderer);

    /// Finds who is in view and tells those for whom that changed. Without a camera nobody is.
    void Look(const Frustum* frustum);
    /// Lists who is in view and who throws shadows into it.
    void List(const ShadowBox& shadows, MeshList& list) const;
    /// Whether any has come, gone, moved or changed its looks since the last call.
    bool TakeChange() { return std::exchange(hasChanged_, false); }

private:
    struct Change {
        Handle<MeshRenderer> renderer;
        bool isVisible;
    };
    std::vector<MeshRenderer*> renderers_;
    std::vector<Change> changes_;
    bool hasChanged_ = false;
};

}  // namespace engine
