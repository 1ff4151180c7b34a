#pragma once
#include "engine/ui/Canvas.h"
#include "engine/ui/Layout.h"

namespace game {

/// Compares sizes along one axis on the outermost canvas, each frame.
class SizeFitter : public engine::View {
public:
    void OnCreated() override;

protected:
    explicit SizeFitter(engine::Axis axis) : axis_(axis) {}

    float CanvasSize() const;
    float SizeOf(const engine::RectTransform& rect) const;
    void Prefer(float length);
    void Limit(float length);

private:
    float Along(engine::Vector2 size) const { return axis_ == engine::Axis::Horizontal ? size.x : size.y; }

    const engine::Axis axis_;
    engine::Ref<engine::LayoutElement> ele_{this, {}, engine::kOptional};
};

/// Keeps its object below a share of the screen.
class SizeFitterMax : public SizeFitter {
public:
    float maxPercentSize = 0.8f;

    void OnEnabled() override { OnLateFrame(); }
    void OnLateFrame() override { Limit(CanvasSize() * maxPercentSize); }

protected:
    using SizeFitter::SizeFitter;
};

/// Makes its object as large as the one called "source" below it.
class GetPreferredSizeFromChild : public SizeFitter {
public:
    void OnEnabled() override { lastChildSize_ = lastCanvasSize_ = 0; }
    void OnLateFrame() override;

protected:
    using SizeFitter::SizeFitter;

private:
    engine::Ref<engine::RectTransform> source_{this, "source"};
    float lastChildSize_ = 0, lastCanvasSize_ = 0;
};

struct SizeFitterMaxHorz final : SizeFitterMax {
    SizeFitterMaxHorz() : SizeFitterMax(engine::Axis::Horizontal) {}
};
struct SizeFitterMaxVert final : SizeFitterMax {
    SizeFitterMaxVert() : SizeFitterMax(engine::Axis::Vertical) {}
};
struct GetPreferredWidthFromChild final : GetPreferredSizeFromChild {
    GetPreferredWidthFromChild() : GetPreferredSizeFromChild(engine::Axis::Horizontal) {}
};
struct GetPreferredHeightFromChild final : GetPreferredSizeFromChild {
    GetPreferredHeightFromChild() : GetPreferredSizeFromChild(engine::Axis::Vertical) {}
};

}  // namespace game
