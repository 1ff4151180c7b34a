#pragma once
#include "engine/text/TextLayout.h"
#include "game/lib/Enums.h"
#include "game/view/signs/MapSign.h"

namespace game {

/// A good on its way through the air, above the amount that it stands for.
class ResourceTransferView final : public MapSign {
public:
    void SetData(ResourceType type, double amount);

protected:
    void Paint(engine::Painter& painter) override;

private:
    engine::TextLayout text_;
    ResourceType type_ = ResourceType::Count;
};

}  // namespace game
