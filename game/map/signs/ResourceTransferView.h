#pragma once
#include "engine/text/TextLayout.h"
#include "game/lib/Enums.h"
#include "game/map/signs/MapSign.h"

namespace game {

/// A good on its way through the air, above the amount that it stands for. It is seen beside panels too: there the
/// player collects and pays.
class ResourceTransferView final : public MapSign {
public:
    void SetData(ResourceType type, double amount);

protected:
    float AlphaFor(const engine::Camera&) const override { return 1; }
    void Paint(engine::Painter& painter) override;

private:
    engine::TextLayout text_;
    ResourceType type_ = ResourceType::Count;
};

}  // namespace game
