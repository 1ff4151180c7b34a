#include "engine/ui/AfterImage.h"

#include "engine/ui/Canvas.h"
#include "engine/ui/Layout.h"

namespace engine {

AfterImage* AfterImage::Of(RectTransform& part) {
    Canvas* canvas = part.FindCanvas();
    SceneObject* parent = part.Object().Parent();
    if (!canvas || !parent || !part.Object().IsActive()) return nullptr;

    SceneObject* object = SceneObject::Create(part.Object().Name() + " (going)", parent);
    object->SetAsFirstSibling();
    auto* rect = object->Add<RectTransform>();
    rect->SetPivot(part.Pivot());
    rect->SetAnchors(part.AnchorMin(), part.AnchorMax());
    rect->SetSizeDelta(part.SizeDelta());
    rect->SetAnchoredPosition(part.AnchoredPosition());
    object->SetLocalScale(part.Object().LocalScale());
    object->Add<LayoutElement>()->SetIgnored(true);
    object->Add<CanvasGroup>();
    auto* image = object->Add<AfterImage>();
    image->picture_ = canvas->PictureOf(part);
    return image;
}

/// Its letters and pictures lie in the atlas as it was; a second painting means that the atlas or the screen is
/// another.
void AfterImage::Paint(Painter& painter, Vector2) { painter.Copy(std::exchange(picture_, {})); }

}  // namespace engine
