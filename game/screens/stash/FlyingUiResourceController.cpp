/*
 * Plays a short show of icons that burst out of one widget and then fly to a counter, with a sound
 * as each lands. The two public calls find the counter in the resource panel and leave the rest to
 * one shared method, which borrows icons from a pool. Each icon goes back to the pool at the end
 * of its own way. The pool is made in OnCreated, so that has to run before anything flies. No
 * amounts are changed here.
 */
#include "game/screens/stash/FlyingUiResourceController.h"

#include <cmath>
#include <numbers>

#include "engine/audio/Audio.h"
#include "engine/base/Random.h"
#include "engine/scene/Scenes.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"
#include "game/lib/ResourceTools.h"
#include "game/screens/hud/ResourceView.h"
#include "game/widgets/Res.h"
#include "game/widgets/ScrollViewExt.h"

namespace game {

using engine::Ease;
using engine::SceneObject;
using engine::Tween;
using engine::Vector3;

FlyingUiResourceController* FlyingUiResourceController::Find() {
    return engine::Scenes::FindFirst<FlyingUiResourceController>();
}

void FlyingUiResourceController::OnCreated() {
    // Enough for three flights of ten icons at once.
    constexpr size_t kPrepared = 30;
    resourceImagePool_.emplace(*icon_, Object());
    resourceImagePool_->Preallocate(kPrepared);
}

void FlyingUiResourceController::FlyResources(ResourceType type, const engine::RectTransform& source) {
    const auto* const counters = engine::Scenes::FindFirst<ResourcePanel>();
    if (!counters) return;
    counters->Object().ForEachInChildren<ResourceView>([&](const ResourceView& counter) {
        // The counter is chosen by category, but the icon keeps the sprite of the type itself.
        if (counter.Type == ResourceTools::GetCategory(type)) MakeThemFly(Res::ResTypeToSprite(type), source, counter.Object());
    });
}

void FlyingUiResourceController::FlyGems(const engine::RectTransform& source) {
    const auto* const counters = engine::Scenes::FindFirst<ResourcePanel>();
    const SceneObject* const gems = counters ? counters->Object().Find("gems") : nullptr;
    if (gems) MakeThemFly("premium", source, *gems);
}

void FlyingUiResourceController::MakeThemFly(std::string_view sprite, const engine::RectTransform& source,
                                             const SceneObject& target) {
    constexpr int kFlyAmount = 10;
    constexpr float kBurst = 60, kLatestStart = 0.75f;
    engine::Random& random = engine::Random::Main();
    // Taken once for all icons: a counter that moves meanwhile is not followed.
    const Vector3 goal = ScrollViewExt::GetWidgetWorldPoint(*target.Get<engine::RectTransform>());
    for (int i = 0; i < kFlyAmount; ++i) {
        SceneObject* const icon = resourceImagePool_->Get();
        icon->Get<engine::Picture>()->SetSprite(sprite);
        icon->SetPosition(ScrollViewExt::GetWidgetWorldPoint(source));
        // Shown only after sprite and place are set, so an icon from the pool does not flash up
        // where its last flight ended.
        icon->SetActive(true);

        // The root spreads the icons evenly over the disc; without it they would crowd in the
        // middle. A draw of 0.25 gives half of kBurst, 30.
        const float angle = random.Between(0, 2 * std::numbers::pi_v<float>),
                    far = kBurst * std::sqrt(random.Between(0, 1));
        engine::Sequence way(icon);
        way.Append(Tween::MoveLocal(icon, {far * std::cos(angle), far * std::sin(angle), 0}, 0.55f)
                       .Relative()
                       .Ease(Ease::OutCirc))
            .Append(Tween::Move(icon, goal, 0.4f).Ease(Ease::Linear));
        // With the latest start an icon is back after 0.75 + 0.55 + 0.4 = 1.7 seconds.
        way.Delay(random.Between(0, kLatestStart)).OnComplete([icon] {
            icon->Get<PoolObject>()->Release();
            engine::Audio::Play("gem_added");
        });
    }
}

const engine::Registered<FlyingUiResourceController> kFlying{"FlyingUiResourceController"};

}  // namespace game
