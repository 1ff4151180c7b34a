#pragma once
#include <optional>
#include <vector>

#include "engine/paint/PaintBatch.h"
#include "engine/ui/Graphic.h"

namespace engine {

class CanvasGroup;

/// Shows what is painted below it. A canvas over the screen fills it: its units are those of the reference size, scaled
/// to the screen, and its world places are pixels. One in the world stands where its object stands, and is drawn over
/// the world. A canvas inside another one is a part of it, unless it has a sorting order of its own.
class Canvas final : public View {
public:
    enum class Space { Screen, World };
    Space WhereIsIt() const { return Root().space_; }
    void SetSpace(Space space);

    /// The reference size fits the screen's width (match 0), its height (1), or something between.
    void SetReferenceSize(Vector2 size);
    float Match() const { return match_; }
    void SetMatch(float match);
    /// Pixels a unit. In the world it only says how finely texts and pictures are drawn, and is set by hand.
    float Scale() const { return Root().scale_; }
    void SetScale(float scale);

    /// Whether it reaches out of the lists that it stands in, as a menu does. For one with an order of its own.
    void SetReachesOut(bool reaches) { reachesOut_ = reaches; }

    /// Canvases with a higher order are drawn later. Without an own one a canvas belongs to the one above.
    int SortingOrder() const;
    void SetSortingOrder(std::optional<int> order);

    Canvas* Above() const;
    /// The outermost canvas.
    const Canvas& Root() const;
    Canvas& Root() { return const_cast<Canvas&>(std::as_const(*this).Root()); }

    /// Where a pixel lies in the plane of this object, in its own space; none when the plane is seen from its edge.
    std::optional<Vector2> PixelToLocal(const SceneObject& object, Vector2 pixel) const;
    /// The size as it comes out in whole pixels, in units.
    Vector2 PixelAdjustedSize(const RectTransform& rect) const;

    void OnEnabled() override;
    void OnDisabled() override;
    void OnParentChanged() override;

    /// Everything that is seen of the rectangle's object and of what stands below it, from its lower left corner.
    std::vector<PaintVertex> PictureOf(const RectTransform& rect);

    // Told by what stands on the canvas.
    void MarkTreeChanged();
    void MarkMoved() { moved_ = true; }
    /// Texts and signs on that box look different.
    void RepaintOn(const Box& box);

private:
    friend class CanvasWalk;
    friend class Interface;

    /// Something painted or touchable, in painting order.
    struct Entry {
        CanvasPart* part;
        Graphic* graphic;  // none when it can only be touched
        int group, clip;   // what holds for it, or -1
        uint32_t placement;
    };
    struct Group {
        const CanvasGroup* group;
        int above;
        float alpha;  // with those above
    };
    struct Clip {
        const RectTransform* rect;
        float sides;
        int above;
        uint32_t placement;
    };

    /// Whether it is drawn by itself, and not as a part of the one above.
    bool IsOwnLayer() const { return order_ || !Above(); }
    void FitScreen(Vector2 pixels);
    /// Brings everything up to date and answers whether the batch has changed.
    /// `detail` below 1 draws texts and pictures coarser.
    bool Update(int atlasGeneration, float detail);
    void Collect();
    void Forget();
    bool UpdateGroups();
    bool UpdatePlaces();
    /// Only what is not above the given object, if any.
    void AddTo(PaintBatch& batch, const SceneObject* top = nullptr);
    std::optional<Rect> ClipOf(int clip) const;
    /// Whether touches go through what belongs to the group.
    bool IsOpen(int group) const;
    /// The topmost part there that takes touches.
    CanvasPart* Hit(Vector2 pixel) const;

    Space space_ = Space::Screen;
    Vector2 referenceSize_{720, 1280};
    float match_ = 0.5f, scale_ = 1;
    std::optional<int> order_;

    std::vector<Entry> entries_;
    std::vector<Group> groups_;
    std::vector<Clip> clips_;
    PaintBatch batch_;
    bool treeChanged_ = true, moved_ = true, reachesOut_ = false;
    int atlasGeneration_ = -1;
    float detail_ = 1;
};
bool FromText(std::string_view text, Canvas::Space& space);

/// Fades everything below it, and says whether that can be touched.
class CanvasGroup final : public CanvasPart {
public:
    float Alpha() const { return alpha_; }
    void SetAlpha(float alpha) { alpha_ = alpha; }
    /// Whether buttons and the like below it work.
    bool IsInteractable() const { return interactable_; }
    void SetInteractable(bool interactable);
    /// Without it touches go through to what lies behind.
    bool BlocksTouches() const { return blocksTouches_; }
    void SetBlocksTouches(bool blocks) { blocksTouches_ = blocks; }
    /// What the groups above say does not hold here.
    bool IgnoresParents() const { return ignoresParents_; }
    void SetIgnoresParents(bool ignores);

private:
    bool ComesFirst() const override { return true; }
    void Join(CanvasWalk& walk) override;
    void TellSelectables() const;

    float alpha_ = 1;
    bool interactable_ = true, blocksTouches_ = true, ignoresParents_ = false;
};

/// Cuts everything below it off at its rectangle, or this far to the left and right of it.
class Mask final : public CanvasPart, public SizeListener {
public:
    float sides = 0;

    void OnSizeChanged() override { MarkMoved(); }

private:
    bool ComesFirst() const override { return true; }
    void Join(CanvasWalk& walk) override;
};

}  // namespace engine
