#pragma once
#include <string>

#include "engine/render/PaintedGraphic.h"

namespace engine {

/// Shows a picture of the interface in the world, one unit high or wide. Without a name it is a plain square.
class SpriteRenderer final : public PaintedGraphic {
public:
    SpriteRenderer() : PaintedGraphic(96) {}

    const std::string& Picture() const { return picture_; }
    void SetPicture(std::string name);
    Color Tint() const { return tint_; }
    void SetTint(Color tint);

protected:
    void Paint(Painter& painter) override;

private:
    std::string picture_;
    Color tint_;
};

}  // namespace engine
