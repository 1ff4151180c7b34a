#pragma once
#include <vector>

#include "engine/paint/Painter.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/Values.h"
#include "engine/ui/View.h"

namespace engine {

class Box;
class Canvas;
class CanvasWalk;

/// A component that its canvas must know: it is painted, is touched, or changes how everything below it is shown.
class CanvasPart : public View {
public:
    /// Whether a touch on it stays in the interface.
    virtual bool TakesTouches() const { return false; }
    /// Whether it takes touches from around itself when it is smaller than a fingertip.
    virtual bool ReachesOut() const { return false; }

    /// When it was last shown, in real seconds since the start.
    double ShownAt() const { return shownAt_; }
    /// As if it came only now: a press on it means something else than before.
    void ShowAnew();

    void OnEnabled() override;
    void OnDisabled() override;

protected:
    /// Whether it holds for everything on its object, wherever it stands there.
    virtual bool ComesFirst() const { return false; }
    /// The canvas has come to this part in painting order.
    virtual void Join(CanvasWalk& walk) = 0;
    /// The canvas goes through its whole tree again.
    void MarkTreeChanged() const;
    /// The canvas puts what it has kept together again.
    void MarkMoved() const;

private:
    friend class Canvas;
    friend class CanvasWalk;
    /// Of one object, in the order in which they join.
    static const std::vector<CanvasPart*>& PartsOf(RectTransform& rect);

    double shownAt_ = 0;
};

/// Something painted. What it paints is kept until it says that it looks different.
class Graphic : public CanvasPart, public SizeListener {
public:
    Color Tint() const { return tint_; }
    void SetTint(Color tint);

    /// Boxes take touches by themselves, pictures and texts do not.
    bool TakesTouches() const override { return takesTouches_; }
    void SetTakesTouches(bool takes) { takesTouches_ = takes; }

    /// The box that it stands on, or none.
    const Box* Ground() const { return ground_; }

    /// Looks different from now on.
    void Repaint();
    void OnSizeChanged() override { Repaint(); }
    void OnEnabled() override;

protected:
    explicit Graphic(bool takesTouches = false);
    ~Graphic() override;

    /// The origin is the lower left corner of the rectangle.
    virtual void Paint(Painter& painter, Vector2 size) = 0;
    void Join(CanvasWalk& walk) override;

    Color tint_;

private:
    friend class Canvas;
    friend class CanvasWalk;
    void PaintIfStale(float pixelsPerUnit);

    std::vector<PaintVertex> vertices_;
    const Box* ground_ = nullptr;
    bool stale_ = true;
    bool takesTouches_;
};

}  // namespace engine
