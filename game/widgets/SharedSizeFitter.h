#pragma once
#include <limits>

#include "engine/ui/Layout.h"

namespace game {

/// Stands above fitters that are all as wide as the widest of them. It measures anew when its own size changes.
class SharedSizeFitterGroup final : public engine::View, public engine::SizeListener {
public:
    float MaxWidth = std::numeric_limits<float>::max();
    engine::Event<> Changed;  // the fitters look again

    float WidestElement() const { return widestElement_; }
    void SetWidestElement(float width);
    void OnChanged() const { Changed.Raise(); }

    void OnSizeChanged() override { SetWidestElement(0); }

private:
    float widestElement_ = 0;
};

/// As wide as its content, or as the widest fitter of its group.
class SharedSizeFitter final : public engine::ContentFitter {
public:
    void OnCreated() override;

private:
    float WidthFor(float content) override;

    engine::Handle<SharedSizeFitterGroup> group_;
};

}  // namespace game
