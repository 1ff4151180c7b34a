#pragma once
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "game/lib/Enums.h"

namespace game {

/// How much of a resource the player has, and how fast that changes. Refined goods count for their category.
class ResourceView final : public engine::View {
public:
    ResourceType Type = ResourceType::Food;

    void OnStarted() override;
    void OnFrame() override;

private:
    void Refresh();

    engine::Ref<engine::Label> text_{this, "text"};
    engine::Ref<engine::Picture> icon_{this, "icon"};
    std::string written_;  // keeps its memory from one refresh to the next
    bool isDirty_ = false;
};

/// Marks the panel with the counters of the main screen.
class ResourcePanel final : public engine::Component {};

}  // namespace game
