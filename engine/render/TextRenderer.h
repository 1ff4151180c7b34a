#pragma once
#include <string_view>
#include <vector>

#include "engine/render/WorldGraphic.h"
#include "engine/text/TextLayout.h"

namespace engine {

/// Shows lines of text in the world, white with a dark edge, in the middle of its object's xy plane. Its sizes are
/// those of the interface, so the object's scale says how large they come out.
class TextRenderer final : public WorldGraphic {
public:
    void SetText(std::string_view text);

protected:
    void AddTo(PaintBatch& batch, const Camera& camera) override;

private:
    void Paint();

    TextLayout layout_;
    std::vector<PaintVertex> vertices_;
    int atlasGeneration_ = -1;
};

}  // namespace engine
