#include "game/lib/ObjectPoolGo.h"

#include <algorithm>

#include "engine/tween/Tween.h"
#include "engine/ui/Template.h"

namespace game {

using engine::SceneObject;

ObjectPoolGo::ObjectPoolGo(SceneObject& templateObject, SceneObject& root) : template_(&templateObject), root_(&root) {
    templateObject.SetActive(false);
}

void ObjectPoolGo::AddCopy() {
    SceneObject* copy = engine::Template::Copy(*template_, root_.Get());
    copy->SetLocalPosition({});
    copy->SetLocalScale(template_->LocalScale());
    copy->SetLocalRotation({});
    copy->Add<PoolObject>(this);
    pool_.emplace_back(copy);
}

void ObjectPoolGo::Preallocate(size_t amount) {
    while (pool_.size() < amount) AddCopy();
}

SceneObject* ObjectPoolGo::Get() {
    while (!pool_.empty() && !pool_.front()) pool_.pop_front();
    if (pool_.empty()) AddCopy();
    SceneObject* object = pool_.front().Get();
    pool_.pop_front();
    return object;
}

void ObjectPoolGo::Return(SceneObject* object, bool reparent) {
    if (!object || object->IsDestroyed()) return;
    engine::Tween::KillTree(*object);
    object->SetActive(false);
    if (reparent && root_) object->SetParent(root_.Get());
    pool_.emplace_back(object);
}

bool ObjectPoolGo::Contains(const SceneObject* object) const {
    return std::ranges::any_of(pool_, [&](const auto& pooled) { return pooled == object; });
}

}  // namespace game
