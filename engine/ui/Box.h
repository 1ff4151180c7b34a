#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "engine/ui/Graphic.h"
#include "engine/ui/Skin.h"

namespace engine {

/// A block in one of the skins. Texts and signs that stand on it take its colours, and sink with it.
class Box final : public Graphic {
public:
    Box() : Graphic(true) {}

    void SetSkin(std::string_view name);
    /// Another state of the same skin: "selected", "off"; empty for the plain one.
    const std::string& Variant() const { return variant_; }
    void SetVariant(std::string_view variant);
    /// Takes the place of the skin's own colour; none gives it back.
    void SetFace(std::optional<Color> face);
    const Skin& Looks() const { return looks_; }
    /// The colour of headers, chosen tabs and the like on this box.
    void SetAccent(std::optional<Color> accent);
    /// The colour of the face as it is seen.
    Color Face() const;

    /// How far the face is pressed into its lip.
    float Sink() const { return sink_; }
    void SetSink(float sink);

private:
    void Paint(Painter& painter, Vector2 size) override;
    void Join(CanvasWalk& walk) override;
    void Change();

    std::string skin_, variant_;
    std::optional<Color> face_, accent_;
    Skin looks_;
    float sink_ = 0;
};

}  // namespace engine
