#pragma once
#include <string>
#include <string_view>

#include "engine/ui/Graphic.h"
#include "engine/ui/Layout.h"

namespace engine {

/// A picture by its name in `assets/sprites`; without a name there is nothing to see.
class Picture : public Graphic, public LayoutItem {
public:
    const std::string& Sprite() const { return sprite_; }
    void SetSprite(std::string_view name);

    /// The part that is shown, from 0 to 1, counted from an edge.
    float FillAmount() const { return fill_; }
    void SetFillAmount(float share);
    void SetFillFrom(Edge edge);

    /// Without colours, as things look that are locked.
    void SetGrey(bool grey);
    /// A sign takes the colour of texts where it stands on something bright, unless it has many colours of its own.
    void SetSign(bool sign);
    /// Fills the rectangle without regard to the picture's proportions.
    void SetStretched(bool stretched);

    void OnEnabled() override;
    void OnDisabled() override;
    Extent Measure(Axis axis, float width) const override;

protected:
    void Paint(Painter& painter, Vector2 size) override;
    PictureStyle Style() const;

private:
    template <class Value>
    void Change(Value& member, const std::type_identity_t<Value>& value);

    std::string sprite_;
    float fill_ = 1;
    Edge fillFrom_ = Edge::Left;
    bool grey_ = false, sign_ = false, stretched_ = false;
};
bool FromText(std::string_view text, Edge& edge);

}  // namespace engine
