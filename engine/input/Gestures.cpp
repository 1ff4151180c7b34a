#include "engine/input/Gestures.h"

#include <algorithm>
#include <cmath>

#include "engine/scene/SceneObject.h"
#include "engine/time/Clock.h"

namespace engine {
namespace {

constexpr double kFlickTime = 0.1;
constexpr float kScalePerNotch = 0.15f;
constexpr float kWheelSpeed = 14;  // the share of the rest that a second brings

}  // namespace

void Gesture::OnEnabled() {
    whileEnabled_.push_back(Input::PointerDown().Subscribe([this](const Pointer& pointer) { Press(pointer); }));
    whileEnabled_.push_back(Input::PointerMoved().Subscribe([this](const Pointer& pointer) { Move(pointer); }));
    whileEnabled_.push_back(
        Input::PointerUp().Subscribe([this](const Pointer& pointer, bool cancelled) { Release(pointer, cancelled); }));
}

void Gesture::OnDisabled() {
    whileEnabled_.clear();
    while (!held_.empty()) Release(Pointer(held_.back()), true);
}

void Gesture::Press(const Pointer& pointer) {
    const bool isMine =
        surface_ == Surface::Map ? pointer.isOnMap : pointer.target && pointer.target->IsAtOrBelow(Object());
    if (!isMine) return;
    held_.push_back(pointer);
    OnPress(pointer);
}

void Gesture::Move(const Pointer& pointer) {
    for (Pointer& held : held_) {
        if (held.id != pointer.id) continue;
        held = pointer;
        return OnMove(pointer);
    }
}

void Gesture::Release(const Pointer& pointer, bool cancelled) {
    if (std::erase_if(held_, [&](const Pointer& held) { return held.id == pointer.id; }) > 0)
        OnRelease(pointer, cancelled);
}

void TapGesture::OnPress(const Pointer&) { isAlone_ = Held().size() == 1; }

void TapGesture::OnRelease(const Pointer& pointer, bool cancelled) {
    const double time = Clock::Main().RealTimeSinceStart() - pointer.pressTime;
    if (cancelled || !isAlone_ || pointer.id < Pointer::kMouse || time > timeLimit) return;
    if (Input::Centimetres(pointer.travelled) <= distanceLimit) tapped.Raise(pointer);
}

void LongPressGesture::OnPress(const Pointer&) { isTold_ = false; }

void LongPressGesture::OnFrame() {
    if (isTold_ || Held().size() != 1) return;
    const Pointer& pointer = Held().front();
    if (Clock::Main().RealTimeSinceStart() - pointer.pressTime < timeToPress) return;
    isTold_ = true;
    if (Input::Centimetres(pointer.travelled) <= distanceLimit) pressed.Raise(Vector2(pointer.position));
}

void FlickGesture::OnPress(const Pointer& pointer) { trail_ = {{pointer.pressTime, pointer.position}}; }

void FlickGesture::OnMove(const Pointer& pointer) {
    const double now = Clock::Main().RealTimeSinceStart();
    trail_.emplace_back(now, pointer.position);
    // The first place stays that is old enough to measure from.
    while (trail_.size() > 1 && trail_[1].first <= now - kFlickTime) trail_.erase(trail_.begin());
}

void FlickGesture::OnRelease(const Pointer& pointer, bool cancelled) {
    OnMove(pointer);
    const Vector2 stroke = pointer.position - trail_.front().second;
    const float x = std::abs(stroke.x), y = std::abs(stroke.y);
    const float length = direction == Direction::Horizontal ? x
                         : direction == Direction::Vertical ? y
                                                            : stroke.Length();
    const bool isAcross = (direction == Direction::Horizontal && y > x) || (direction == Direction::Vertical && x > y);
    if (!cancelled && !isAcross && Held().empty() && Input::Centimetres(length) >= minimumDistance)
        flicked.Raise(stroke);
}

void TransformGesture::OnEnabled() {
    Gesture::OnEnabled();
    if (WatchedSurface() == Surface::Map)
        whileEnabled_.push_back(Input::Wheel().Subscribe([this](Vector2 position, float notches) {
            wheelLeft_ += notches * kScalePerNotch;
            changedAt_ = position;
        }));
}

void TransformGesture::OnPress(const Pointer&) { TakeHold(); }

void TransformGesture::OnRelease(const Pointer&, bool) {
    isDragging_ = isDragging_ && HoldsEnough();
    TakeHold();
}

bool TransformGesture::HoldsEnough() const {
    const int fingers = static_cast<int>(Held().size());
    return fingers >= fingersToDrag || (fingers > 0 && !Held().front().IsFinger());
}

/// Changes count from where the fingers are now.
void TransformGesture::TakeHold() {
    center_ = {};
    for (const Pointer& pointer : Held()) center_ += pointer.position / static_cast<float>(Held().size());
    spread_ = 0;
    for (const Pointer& pointer : Held()) spread_ += (pointer.position - center_).Length();
}

Vector3 TransformGesture::OnPlane(Vector2 pixel) const {
    return plane ? plane(pixel) : Vector3{Input::Centimetres(pixel.x), Input::Centimetres(pixel.y), 0};
}

void TransformGesture::OnMove(const Pointer& pointer) {
    isDragging_ = isDragging_ || (HoldsEnough() && Input::Centimetres(pointer.travelled) > kTremor);
    if (!isDragging_) return;
    const Vector2 center = center_;
    const float spread = spread_;
    TakeHold();
    if (center_ == center && spread_ == spread) return;
    changedAt_ = center_;
    change_.position += OnPlane(center_) - OnPlane(center);
    if (Held().size() > 1 && spread > 1 && spread_ > 1) change_.scale *= spread_ / spread;
}

void TransformGesture::OnFrame() {
    const float turn = wheelLeft_ * std::min(1.0f, kWheelSpeed * Clock::Main().UnscaledDelta());
    wheelLeft_ = std::abs(wheelLeft_ - turn) < 0.001f ? 0 : wheelLeft_ - turn;
    change_.scale *= std::exp(turn);
    if (change_.position == Vector3{} && change_.scale == 1) return;
    change_.center = changedAt_;
    transformed.Raise(std::exchange(change_, {}));
}

}  // namespace engine
