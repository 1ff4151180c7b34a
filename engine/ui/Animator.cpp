#include "engine/ui/Animator.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Log.h"
#include "engine/time/Clock.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Registered.h"

namespace engine {

void Animator::Begin(const std::string& state) {
    if (state.empty()) return;
    animation_ = Animation::Find(state);
    if (!animation_) Log::Error("There is no animation \"" + state + "\" for " + Object().Path());
    state_ = state;
    time_ = 0;
}

void Animator::Play(std::string_view state) {
    Rest();
    Begin(std::string(state));
    if (animation_) Pose(0);
}

void Animator::ResetTrigger(std::string_view name) {
    if (trigger_ == name) trigger_.clear();
}

void Animator::SetBool(std::string_view name, bool on) {
    const auto found = std::ranges::find(switches_, name);
    if (on && found == switches_.end()) switches_.emplace_back(name);
    if (on || found == switches_.end()) return;
    switches_.erase(found);
    if (IsPlaying(name)) Rest();
}

void Animator::OnFrame() {
    if (!trigger_.empty()) Play(std::exchange(trigger_, {}));
    if (!animation_) Begin(switches_.empty() ? idle_ : switches_.front());
    if (!animation_) return;

    time_ += Clock::Main().Delta();
    const bool goesOn = animation_->loops || std::ranges::find(switches_, state_) != switches_.end();
    if (time_ >= animation_->length && !goesOn) return Rest();
    Pose(goesOn && animation_->length > 0 ? std::fmod(time_, animation_->length) : time_);
}

void Animator::Pose(float time) {
    Vector2 move;
    float scale = 1, turn = 0;
    for (const Animation::Track& track : animation_->tracks) {
        const float value = track.At(time);
        switch (track.property) {
            case Animation::Property::X:
                move.x = value;
                break;
            case Animation::Property::Y:
                move.y = value;
                break;
            case Animation::Property::Scale:
                scale = value;
                break;
            case Animation::Property::Turn:
                turn = value;
                break;
            case Animation::Property::Alpha:
                if (auto* group = Object().Get<CanvasGroup>()) group->SetAlpha(value);
                break;
        }
    }

    // Whoever has moved the object since has given it a new place to move around.
    const Vector2 now = Transform().AnchoredPosition();
    const Vector2 place = now == posedAt_ ? now - moved_ : now;
    Transform().SetAnchoredPosition(place + move);
    posedAt_ = Transform().AnchoredPosition();
    moved_ = move;
    Object().SetLocalScale(Object().LocalScale() * (std::max(scale, 0.001f) / scaled_));
    Object().SetLocalRotation(Object().LocalRotation() * Quaternion::AroundAxis({0, 0, 1}, turn - turned_));
    scaled_ = std::max(scale, 0.001f);
    turned_ = turn;
}

void Animator::Rest() {
    if (!animation_) return;
    static const Animation kNone;
    animation_ = &kNone;
    Pose(0);
    animation_ = nullptr;
    state_.clear();
}

void Animator::OnDisabled() { Rest(); }

const Registered<Animator> kAnimator{"Animator", {{"idle", &Animator::SetIdle}}};

}  // namespace engine
