#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "engine/text/TextLayout.h"
#include "engine/ui/Caption.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Layout.h"

namespace engine {

/// A text with tags. Its colour is that of the box it stands on until it is given one.
class Label final : public Graphic, public LayoutItem {
public:
    const std::string& Text() const { return layout_.Text(); }
    void SetText(std::string_view text);
    /// Follows the player's language from here on, until it gets another text.
    void SetCaption(const Caption& caption);

    const TextStyle& Style() const { return style_; }
    void SetStyle(const TextStyle& style);

    /// Without one the text takes the colour that its ground has for it.
    void SetColor(std::optional<Color> color);
    std::optional<Color> OwnColor() const { return color_; }
    Color Tint() const;
    void SetTint(Color color) { SetColor(color); }
    float Alpha() const { return alpha_; }
    void SetAlpha(float alpha);
    void SetOutline(float width);
    void SetOutlineColor(Color color);
    void SetShadow(bool shadow);

    /// The width of the text on one line.
    float PreferredWidth() const { return layout_.PreferredSize().x; }
    float PreferredHeight() const { return layout_.PreferredSize(Transform().Width()).y; }

    /// The size of the text as it stands in its rectangle.
    Vector2 TextSize();

    /// The id of the link under a pixel, or none.
    std::optional<std::string_view> LinkAt(Vector2 pixel) const;
    /// For the caret of a text input: the byte nearest to a pixel, and where a byte begins, from the left edge.
    size_t ByteAt(Vector2 pixel) const;
    float LeftOf(size_t byte);

    void OnEnabled() override;
    void OnDisabled() override;
    Extent Measure(Axis axis, float width) const override;

private:
    std::optional<Vector2> PlaceOf(Vector2 pixel) const;
    void Paint(Painter& painter, Vector2 size) override;
    void Write(std::string_view text);
    void MarkRoomChanged();

    TextLayout layout_;
    Subscription languageChange_;
    TextStyle style_;
    std::optional<Color> color_;
    float alpha_ = 1, outline_ = 0;
    std::optional<Color> outlineColor_;
    bool shadow_ = false;
};

}  // namespace engine
