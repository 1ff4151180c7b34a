#include "engine/ui/Canvas.h"

#include <cmath>

#include "engine/render/Camera.h"
#include "engine/ui/Box.h"
#include "engine/ui/CanvasWalk.h"
#include "engine/ui/Interface.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"

namespace engine {
namespace {

/// What is smaller than a fingertip takes touches from around itself, up to this size.
constexpr float kFingertip = 88;
/// Shadows and outlines reach this far out of their rectangle at most.
constexpr float kOverhang = 48;

Rect Overlap(const Rect& a, const Rect& b) {
    const float x = std::max(a.x, b.x), y = std::max(a.y, b.y);
    return {x, y, std::max(0.0f, std::min(a.Right(), b.Right()) - x), std::max(0.0f, std::min(a.Top(), b.Top()) - y)};
}

Rect Widened(const Rect& rect) {
    const float x = std::max(0.0f, kFingertip - rect.width) / 2, y = std::max(0.0f, kFingertip - rect.height) / 2;
    return {rect.x - x, rect.y - y, rect.width + 2 * x, rect.height + 2 * y};
}

Vector3 Column(const Matrix4& matrix, size_t index) {
    return {matrix.m[4 * index], matrix.m[4 * index + 1], matrix.m[4 * index + 2]};
}

/// Where the lower left corner of what a graphic has painted lies, and where its axes point.
PaintPlace PlaceOf(const Graphic& graphic, bool onWholePixels) {
    const Matrix4& matrix = graphic.Object().LocalToWorld();
    const Rect rect = graphic.Transform().LocalRect();
    PaintPlace place{matrix.TransformPoint({rect.x, rect.y, 0}), Column(matrix, 0), Column(matrix, 1)};
    for (const Box* box = graphic.Ground(); box; box = box->Ground())
        if (box->Sink() != 0) place.origin -= place.up * box->Sink();
    if (onWholePixels && place.right.y == 0 && place.up.x == 0) {
        place.origin.x = std::round(place.origin.x);
        place.origin.y = std::round(place.origin.y);
    }
    return place;
}

bool IsOutside(const RectTransform& rect, const PaintPlace& place, const Rect& clip) {
    if (place.right.y != 0 || place.up.x != 0) return false;
    const float x = place.origin.x, y = place.origin.y;
    return x - kOverhang > clip.Right() || y - kOverhang > clip.Top() ||
           x + rect.Width() * place.right.x + kOverhang < clip.x || y + rect.Height() * place.up.y + kOverhang < clip.y;
}

/// Also while the outer canvas is still to be enabled.
bool IsInsideAnother(const Canvas& canvas) {
    const SceneObject* parent = canvas.Object().Parent();
    return parent && parent->GetInParents<Canvas>();
}

}  // namespace

bool FromText(std::string_view text, Canvas::Space& space) {
    space = text == "world" ? Canvas::Space::World : Canvas::Space::Screen;
    return text == "world" || text == "screen";
}

// Its place among the others

void Canvas::OnEnabled() {
    Transform().canvas_ = this;
    treeChanged_ = true;
    if (Canvas* above = Above()) above->MarkTreeChanged();
    Interface::Enter(*this);
    FitScreen(Interface::ScreenSize());
}

void Canvas::OnDisabled() {
    Transform().canvas_ = nullptr;
    Forget();  // what goes while it is off does not find it any more
    Interface::Leave(*this);
    if (Canvas* above = Above()) above->MarkTreeChanged();
}

void Canvas::OnParentChanged() {
    treeChanged_ = true;
    Interface::Sort();
}

Canvas* Canvas::Above() const {
    const SceneObject* parent = Object().Parent();
    const RectTransform* rect = nullptr;
    while (parent && !(rect = parent->Get<RectTransform>())) parent = parent->Parent();
    return rect ? rect->FindCanvas() : nullptr;
}

const Canvas& Canvas::Root() const {
    const Canvas* root = this;
    while (const Canvas* above = root->Above()) root = above;
    return *root;
}

int Canvas::SortingOrder() const {
    if (order_) return *order_;
    const Canvas* above = Above();
    return above ? above->SortingOrder() : 0;
}

void Canvas::SetSortingOrder(std::optional<int> order) {
    if (order == order_) return;
    order_ = order;
    treeChanged_ = true;
    if (!IsActiveAndEnabled()) return;
    if (Canvas* above = Above()) above->MarkTreeChanged();
    Interface::Sort();
}

// Its size

void Canvas::SetSpace(Space space) {
    space_ = space;
    if (IsActiveAndEnabled()) FitScreen(Interface::ScreenSize());
}
void Canvas::SetReferenceSize(Vector2 size) {
    referenceSize_ = size;
    if (IsActiveAndEnabled()) FitScreen(Interface::ScreenSize());
}
void Canvas::SetMatch(float match) {
    match_ = match;
    if (IsActiveAndEnabled()) FitScreen(Interface::ScreenSize());
}

void Canvas::SetScale(float scale) {
    if (scale == scale_) return;
    scale_ = scale;
    atlasGeneration_ = -1;  // everything is painted in another size
}

void Canvas::FitScreen(Vector2 pixels) {
    if (space_ != Space::Screen || IsInsideAnother(*this) || pixels.x <= 0 || pixels.y <= 0) return;
    const float byWidth = std::log2(pixels.x / referenceSize_.x), byHeight = std::log2(pixels.y / referenceSize_.y);
    SetScale(std::exp2(Lerp(byWidth, byHeight, match_)));
    Object().SetLocalScale({scale_, scale_, scale_});
    Transform().SetAnchors({0, 0}, {0, 0});
    Transform().SetSize(pixels / scale_);
    Transform().SetAnchoredPosition(pixels * Transform().Pivot());
}

std::optional<Vector2> Canvas::PixelToLocal(const SceneObject& object, Vector2 pixel) const {
    const Matrix4& toWorld = object.LocalToWorld();
    if (WhereIsIt() == Space::Screen) {  // as seen from straight ahead
        const Vector3 right = Column(toWorld, 0), up = Column(toWorld, 1), origin = Column(toWorld, 3);
        const float x = pixel.x - origin.x, y = pixel.y - origin.y, area = right.x * up.y - right.y * up.x;
        if (area == 0) return {};
        return Vector2{(x * up.y - y * up.x) / area, (right.x * y - right.y * x) / area};
    }
    const Camera* camera = Camera::Main();
    if (!camera) return {};
    const Matrix4 toLocal = toWorld.Inverse();
    const Ray ray = camera->ScreenRay(pixel);
    const Vector3 origin = toLocal.TransformPoint(ray.origin), direction = toLocal.TransformDirection(ray.direction);
    if (std::abs(direction.z) < 1e-6f) return {};
    const Vector3 place = origin + direction * (-origin.z / direction.z);
    return Vector2{place.x, place.y};
}

Vector2 Canvas::PixelAdjustedSize(const RectTransform& rect) const {
    const float scale = Scale();
    return {std::round(rect.Width() * scale) / scale, std::round(rect.Height() * scale) / scale};
}

// What is on it

void CanvasWalk::Add(CanvasPart& part, Graphic* graphic) {
    if (graphic && graphic->ground_ != ground_) {
        graphic->ground_ = ground_;
        graphic->stale_ = true;
    }
    canvas_.entries_.push_back({&part, graphic, group_, clip_, part.Object().PlacementVersion() - 1});
}
void CanvasWalk::Enter(const CanvasGroup& group) {
    canvas_.groups_.push_back({&group, group_, -1});
    group_ = static_cast<int>(canvas_.groups_.size()) - 1;
}
void CanvasWalk::Enter(const Mask& mask) {
    canvas_.clips_.push_back({&mask.Transform(), mask.sides, clip_, mask.Object().PlacementVersion() - 1});
    clip_ = static_cast<int>(canvas_.clips_.size()) - 1;
}

void CanvasWalk::Visit(SceneObject& object) {
    if (!object.IsActive()) return;
    if (auto* rect = object.Get<RectTransform>()) {
        const Canvas* inner = rect->canvas_;
        if (inner && inner != &canvas_ && inner->IsOwnLayer()) return;
        for (CanvasPart* part : CanvasPart::PartsOf(*rect)) part->Join(*this);
    }
    for (int i = 0; i < object.ChildCount(); ++i) CanvasWalk(*this).Visit(*object.Child(i));
}

void CanvasWalk::VisitAbove(RectTransform& rect) {
    for (CanvasPart* part : CanvasPart::PartsOf(rect))
        if (part->ComesFirst()) part->Join(*this);
}

void Canvas::MarkTreeChanged() {
    treeChanged_ = true;
    if (!IsOwnLayer()) Above()->MarkTreeChanged();  // it holds what stands here
}

void Canvas::Forget() {
    entries_.clear();
    groups_.clear();
    clips_.clear();
}

void Canvas::Collect() {
    Forget();
    std::vector<RectTransform*> above;
    for (RectTransform* rect = Transform().Parent(); rect; rect = rect->Parent()) above.push_back(rect);
    CanvasWalk walk(*this);
    for (auto rect = above.rbegin(); rect != above.rend(); ++rect) walk.VisitAbove(**rect);
    if (reachesOut_) walk.LeaveMasks();
    walk.Visit(Object());
}

void Canvas::RepaintOn(const Box& box) {
    if (treeChanged_) {  // what stands on it may have gone or come since the last walk
        return box.Object().ForEachInChildren<Graphic>([](Graphic& graphic) { graphic.Repaint(); });
    }
    const auto standsOnIt = [&](const Graphic& graphic) {
        const Box* ground = graphic.Ground();
        while (ground && ground != &box) ground = ground->Ground();
        return ground != nullptr;
    };
    for (const Entry& entry : entries_)
        if (entry.graphic && standsOnIt(*entry.graphic)) entry.graphic->Repaint();
}

// A frame

bool Canvas::Update(int atlasGeneration, float detail) {
    const bool hasOtherDetail = std::exchange(detail_, detail) != detail;
    const bool repaintAll = std::exchange(atlasGeneration_, atlasGeneration) != atlasGeneration || hasOtherDetail;
    bool changed = std::exchange(moved_, false) || repaintAll;
    if (std::exchange(treeChanged_, false)) {
        Collect();
        changed = true;
    }
    changed |= UpdateGroups();
    changed |= UpdatePlaces();
    if (!changed) return false;
    if (repaintAll)
        for (const Entry& entry : entries_)
            if (entry.graphic) entry.graphic->stale_ = true;
    batch_.Clear();
    AddTo(batch_);
    return true;
}

bool Canvas::UpdateGroups() {
    bool changed = false;
    for (Group& group : groups_) {
        const bool alone = group.above < 0 || group.group->IgnoresParents();
        const float above = alone ? 1 : groups_[static_cast<size_t>(group.above)].alpha;
        const float alpha = above * group.group->Alpha();
        changed |= alpha != std::exchange(group.alpha, alpha);
    }
    return changed;
}

bool Canvas::UpdatePlaces() {
    // The placement is read after each change, or the next one would not raise the number.
    const auto hasMoved = [](const SceneObject& object, uint32_t& placement) {
        if (placement == object.PlacementVersion()) return false;
        placement = object.PlacementVersion();
        object.LocalToWorld();
        return true;
    };
    bool changed = false;
    for (Entry& entry : entries_) changed |= hasMoved(entry.part->Object(), entry.placement);
    for (Clip& clip : clips_) changed |= hasMoved(clip.rect->Object(), clip.placement);
    return changed;
}

std::optional<Rect> Canvas::ClipOf(int clip) const {
    if (clip < 0) return {};
    const Clip& own = clips_[static_cast<size_t>(clip)];
    const auto corners = own.rect->WorldCorners();
    const float sides = own.sides * own.rect->Object().WorldScale().x;
    Rect rect{corners[0].x - sides, corners[0].y, corners[2].x - corners[0].x + 2 * sides, corners[2].y - corners[0].y};
    const std::optional<Rect> above = ClipOf(own.above);
    return above ? Overlap(rect, *above) : rect;
}

void Canvas::AddTo(PaintBatch& batch, const SceneObject* top) {
    const bool onScreen = WhereIsIt() == Space::Screen;
    const float scale = Scale() * detail_;
    int lastClip = -1;
    std::optional<Rect> clip;
    for (const Entry& entry : entries_) {
        if (!entry.graphic || (top && !entry.part->Object().IsAtOrBelow(*top))) continue;
        Graphic& graphic = *entry.graphic;
        const float alpha = entry.group < 0 ? 1 : groups_[static_cast<size_t>(entry.group)].alpha;
        if (alpha <= 0) continue;

        PaintPlace place = PlaceOf(graphic, onScreen);
        place.alpha = alpha;
        if (entry.clip != std::exchange(lastClip, entry.clip)) clip = ClipOf(entry.clip);
        if (clip && IsOutside(graphic.Transform(), place, *clip)) continue;
        graphic.PaintIfStale(scale);
        batch.Add(graphic.vertices_, place, clip);
    }
}

std::vector<PaintVertex> Canvas::PictureOf(const RectTransform& rect) {
    if (treeChanged_) Collect();  // and once more at the next update, which compares with what it has seen itself
    UpdateGroups();
    PaintBatch batch;
    AddTo(batch, &rect.Object());

    const Matrix4 toLocal = rect.Object().LocalToWorld().Inverse();
    const Rect own = rect.LocalRect();
    std::vector<PaintVertex> picture(batch.Vertices().begin(), batch.Vertices().end());
    for (PaintVertex& vertex : picture)
        vertex.position = toLocal.TransformPoint(vertex.position) - Vector3{own.x, own.y, 0};
    return picture;
}

CanvasPart* Canvas::Hit(Vector2 pixel) const {
    CanvasPart* near = nullptr;
    for (auto entry = entries_.rbegin(); entry != entries_.rend(); ++entry) {
        CanvasPart& part = *entry->part;
        if (!part.TakesTouches() || !part.IsActiveAndEnabled() || IsOpen(entry->group)) continue;
        const std::optional<Vector2> place = PixelToLocal(part.Object(), pixel);
        if (!place) continue;
        const Rect rect = part.Transform().LocalRect();
        const bool isInside = rect.Contains(*place);
        if (!isInside && (near || !part.ReachesOut() || !Widened(rect).Contains(*place))) continue;
        if (const std::optional<Rect> clip = ClipOf(entry->clip); clip && !clip->Contains(pixel)) continue;
        if (isInside) return near && !part.ReachesOut() ? near : &part;
        near = &part;
    }
    return near;
}

bool Canvas::IsOpen(int group) const {
    for (; group >= 0; group = groups_[static_cast<size_t>(group)].above) {
        const CanvasGroup& one = *groups_[static_cast<size_t>(group)].group;
        if (!one.BlocksTouches()) return true;
        if (one.IgnoresParents()) return false;
    }
    return false;
}

// Groups and masks

void CanvasGroup::Join(CanvasWalk& walk) { walk.Enter(*this); }
void Mask::Join(CanvasWalk& walk) { walk.Enter(*this); }

void CanvasGroup::SetInteractable(bool interactable) {
    if (interactable == interactable_) return;
    interactable_ = interactable;
    TellSelectables();
}

void CanvasGroup::SetIgnoresParents(bool ignores) {
    ignoresParents_ = ignores;
    TellSelectables();
}

void CanvasGroup::TellSelectables() const {
    if (!IsActiveAndEnabled()) return;
    Object().ForEachInChildren<Selectable>([](Selectable& selectable) { selectable.UpdateState(); });
}

// In templates

const Registered<Canvas> kCanvas{"Canvas",
                                 {{"space", &Canvas::SetSpace},
                                  {"reference", &Canvas::SetReferenceSize},
                                  {"match", &Canvas::SetMatch},
                                  {"scale", &Canvas::SetScale},
                                  {"reachesOut", &Canvas::SetReachesOut},
                                  {"order", [](Canvas& canvas, int order) { canvas.SetSortingOrder(order); }}}};
const Registered<CanvasGroup> kCanvasGroup{"CanvasGroup",
                                           {{"alpha", &CanvasGroup::SetAlpha},
                                            {"interactable", &CanvasGroup::SetInteractable},
                                            {"blocks", &CanvasGroup::SetBlocksTouches},
                                            {"ignoresParents", &CanvasGroup::SetIgnoresParents}}};
const Registered<Mask> kMask{"Mask", {{"sides", &Mask::sides}}};

}  // namespace engine
