#pragma once
#include <string_view>

#include "engine/ui/Label.h"

namespace game {

/// A row with a name and two values, before and after.
class StatOldNewElement final : public engine::View {
public:
    void SetData(double oldValue, double newValue, std::string_view label, bool isInteger);

private:
    engine::Ref<engine::Label> old_{this, "old"}, new_{this, "new"}, label_{this, "label"};
};

}  // namespace game
