#include "engine/render/CullingGroup.h"

namespace engine {

CullingGroup::CullingGroup(std::vector<Sphere> spheres, Report report)
    : spheres_(std::move(spheres)), isVisible_(spheres_.size()), report_(std::move(report)) {
    looking_ = Renderer::Looked().Subscribe([this](const Frustum& frustum) { Look(frustum); });
}

std::vector<int> CullingGroup::Visible() const {
    std::vector<int> indices;
    for (size_t i = 0; i < isVisible_.size(); ++i)
        if (isVisible_[i]) indices.push_back(static_cast<int>(i));
    return indices;
}

void CullingGroup::Look(const Frustum& frustum) {
    for (size_t i = 0; i < spheres_.size(); ++i) {
        const bool isVisible = frustum.Sees(spheres_[i].center, spheres_[i].radius);
        if (isVisible == isVisible_[i]) continue;
        isVisible_[i] = isVisible;
        report_(static_cast<int>(i), isVisible);
    }
}

}  // namespace engine
