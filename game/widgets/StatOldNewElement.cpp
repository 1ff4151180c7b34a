#include "game/widgets/StatOldNewElement.h"

#include "engine/ui/Registered.h"
#include "game/lib/NumberExt.h"
#include "game/lib/NumberFormat.h"

namespace game {

void StatOldNewElement::SetData(double oldValue, double newValue, std::string_view label, bool isInteger) {
    const auto text = [&](double value) { return isInteger ? FormatNumber(value, "G") : NumberExt::ToIdleNum(value); };
    old_->SetText(text(oldValue));
    new_->SetText(text(newValue));
    label_->SetText(label);
}

const engine::Registered<StatOldNewElement> kStatOldNewElement{"StatOldNewElement"};

}  // namespace game
