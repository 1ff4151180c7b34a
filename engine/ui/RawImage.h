#pragma once
#include "engine/render/Parameters.h"
#include "engine/ui/Picture.h"

namespace engine {

/// A picture that moves by itself, as the values of its own material say: "_RotationSpeed" in turns a second, and
/// "_ScrollSpeed" in widths a second, by which it runs through its rectangle in an endless row.
class RawImage final : public Picture {
public:
    float pace = 1;  // both speeds are so many times as high

    const ParameterBlock& Material() const { return material_; }
    bool HasProperty(std::string_view name) const;
    void SetFloat(std::string_view name, float value);

    void OnFrame() override;

private:
    void Paint(Painter& painter, Vector2 size) override;

    ParameterBlock material_;
    float scrolled_ = 0;
};

}  // namespace engine
