#include "game/widgets/SharedSizeFitter.h"

#include <algorithm>
#include <utility>

#include "engine/ui/Registered.h"

namespace game {

void SharedSizeFitterGroup::SetWidestElement(float width) {
    const float allowed = std::min(width, MaxWidth);
    if (allowed != std::exchange(widestElement_, allowed)) OnChanged();
}

void SharedSizeFitter::OnCreated() {
    group_ = Object().GetInParents<SharedSizeFitterGroup>();
    if (group_) Listen(group_->Changed, [this] { engine::Layout::MarkDirty(Transform()); });
}

float SharedSizeFitter::WidthFor(float content) {
    if (!group_) return content;
    if (content > group_->WidestElement()) group_->SetWidestElement(content);
    return group_->WidestElement();
}

const engine::Registered<SharedSizeFitterGroup> kSharedSizeFitterGroup{"SharedSizeFitterGroup",
                                                                       {{"most", &SharedSizeFitterGroup::MaxWidth}}};
const engine::Registered<SharedSizeFitter> kSharedSizeFitter{"SharedSizeFitter"};

}  // namespace game
