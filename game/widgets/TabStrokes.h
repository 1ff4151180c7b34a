#pragma once
#include <vector>

#include "engine/scene/Component.h"
#include "engine/ui/Toggle.h"

namespace game {

/// A quick stroke over the object opens the tab beside the open one, as a tap on that tab would. So it does nothing
/// while the tutorial points at something on the open page.
class TabStrokes final : public engine::Component {
public:
    explicit TabStrokes(std::vector<engine::Handle<engine::Toggle>> tabs) : tabs_(std::move(tabs)) {}

    void OnCreated() override;

private:
    void Turn(int way);

    std::vector<engine::Handle<engine::Toggle>> tabs_;
};

}  // namespace game
