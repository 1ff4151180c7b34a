#pragma once
#include <functional>
#include <vector>

#include "engine/base/Event.h"
#include "engine/render/Renderer.h"

namespace engine {

/// Watches spheres in the world and reports each one that comes into the main camera's view or leaves it. At first all
/// count as unseen. The report may not destroy the group.
class CullingGroup {
public:
    struct Sphere {
        Vector3 center;
        float radius = 0;
    };
    using Report = std::function<void(int index, bool isVisible)>;

    CullingGroup(std::vector<Sphere> spheres, Report report);
    CullingGroup(const CullingGroup&) = delete;
    CullingGroup& operator=(const CullingGroup&) = delete;

    /// The indices of all spheres that are in view.
    std::vector<int> Visible() const;

private:
    void Look(const Frustum& frustum);

    std::vector<Sphere> spheres_;
    std::vector<bool> isVisible_;
    Report report_;
    Subscription looking_;
};

}  // namespace engine
