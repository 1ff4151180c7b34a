#pragma once
#include <string>
#include <vector>

#include "engine/render/WorldGraphic.h"

namespace engine {

/// Shows a picture of the interface in the world, one unit high or wide in its object's xy plane. Without a name it is
/// a plain square.
class SpriteRenderer final : public WorldGraphic {
public:
    const std::string& Picture() const { return picture_; }
    void SetPicture(std::string name);
    Color Tint() const { return tint_; }
    void SetTint(Color tint);

    void OnCreated() override { Paint(); }

protected:
    void AddTo(PaintBatch& batch, const Camera& camera) override;

private:
    void Paint();

    std::string picture_;
    Color tint_;
    std::vector<PaintVertex> vertices_;
    int atlasGeneration_ = -1;
};

}  // namespace engine
