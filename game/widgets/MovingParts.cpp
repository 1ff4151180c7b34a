/*
 * Small effects that run by themselves, each on its own object or a part of it. Flashes, pops and
 * toggled turns are tweens; the flip-book and the object cycle live on repeated calls that end
 * when they are disabled; Rotate adds to its rotation every frame. They share no state with one
 * another.
 */
#include "game/widgets/MovingParts.h"

#include "engine/base/Random.h"
#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"

namespace game {

using engine::Picture;
using engine::Quaternion;
using engine::Random;
using engine::SceneObject;
using engine::Tween;
using engine::Vector3;

// Ends a running flash first, so that Tint gives the part's own colour and not one in mid-flash;
// the tween then leads from flashColor back to it.
template <class T>
engine::Tween FlashOnEnable::Flash(T* part) {
    Tween::Kill(part, Tween::Leave::AtItsEnd);
    const engine::Color own = part->Tint();
    part->SetTint(flashColor);
    return Tween::Tint(part, own, flashTime).Ease(engine::Ease::Flash);
}

void FlashOnEnable::OnEnabled() {
    if (image_) Flash(image_.Get());
    // A text without a colour of its own goes back to what its ground has for it.
    if (!text_) return Pop();
    const std::optional<engine::Color> own = text_->OwnColor();
    textFlash_ = Flash(text_.Get()).OnComplete([this, own] { text_->SetColor(own); });
    Pop();
}

void FlashOnEnable::Pop() {
    SceneObject* object = &Object();
    object->SetLocalScale({1, 1, 1});
    // The three steps take 0.65 s after a random wait of up to 0.15 s, so objects enabled together
    // do not pop in step.
    pop_ = engine::Sequence(this)
               .Append(Tween::Scale(object, {2, 2, 2}, 0.15f))
               .Append(Tween::Scale(object, {1, 1, 1}, 0.15f))
               .Append(Tween::PunchScale(object, {0.3f, -0.3f, 0}, 0.35f));
    pop_.Delay(Random::Main().Between(0, 0.15f));
}

void FlashOnEnable::OnDisabled() {
    // Brings both to their end, so that no odd scale is left behind and no flash colour that the
    // next OnEnabled would take for the text's own.
    pop_.Complete();
    textFlash_.Complete();
}

void ImageAnimator::OnEnabled() {
    target_->SetEnabled(false);
    // With the defaults, the picture it already has appears after 1 s and the first one from the
    // sequence after 1.5 s.
    CallLater(startDelay, [this] {
        target_->SetEnabled(!target_->Sprite().empty());
        CallRepeatedly(delay, delay, [this] { ShowNext(); });
    });
}

void ImageAnimator::ShowNext() {
    if (sequence.names.empty()) return;
    const std::string& sprite = sequence.names[current_];
    target_->SetSprite(sprite);
    target_->SetEnabled(!sprite.empty());
    current_ = (current_ + 1) % sequence.names.size();
}

void RandomImage::OnEnabled() {
    if (images.names.empty()) return;
    target_->SetSprite(images.names[static_cast<size_t>(Random::Main().Below(static_cast<int>(images.names.size())))]);
}

void CycleThroughSceneObjects::OnEnabled() {
    active_ = 0;
    for (int i = 0; i < Object().ChildCount(); ++i) Object().Child(i)->SetActive(i == 0);
    ShowNext();
    CallRepeatedly(interval, interval, [this] { ShowNext(); });
}

void CycleThroughSceneObjects::ShowNext() {
    const int count = Object().ChildCount();
    if (count == 0) return;
    // The children are counted anew on each call, so active_ may lie past the last one. With three
    // children the order is 1, 2, 0; a single one is switched off and on again.
    if (active_ < count) Object().Child(active_)->SetActive(false);
    active_ = (active_ + 1) % count;
    Object().Child(active_)->SetActive(true);
}

void Rotate::OnFrame() {
    // The vector serves as the axis and its length as the angle: {0, 0, 90} over 0.02 s turns 1.8
    // degrees about z.
    const Vector3 turn = angle * engine::Clock::Main().Delta();
    Object().SetLocalRotation(Object().LocalRotation() * Quaternion::AroundAxis(turn, turn.Length()));
}

Quaternion RotateOnToggle::Goal() const {
    return Quaternion::AroundAxis({0, 0, 1}, toggle_->IsOn() ? onAngle : offAngle);
}

void RotateOnToggle::OnCreated() {
    Listen(toggle_->Changed(), [this](bool) {
        Tween::Kill(target_.Get());
        Tween::Rotate(target_.Get(), Goal(), 0.45f).Ease(engine::Ease::OutCirc);
    });
}

// Goes straight to the angle; only a change of the toggle is animated.
void RotateOnToggle::OnEnabled() { target_->SetLocalRotation(Goal()); }

// From makes zero the start and the present scale the goal.
void PrimeTweening::OnStarted() { Tween::Scale(&Object(), {}, 0.25f).From(); }

const engine::Registered<FlashOnEnable> kFlashOnEnable{
    "FlashOnEnable", {{"flash", &FlashOnEnable::flashColor}, {"time", &FlashOnEnable::flashTime}}};
const engine::Registered<ImageAnimator> kImageAnimator{
    "ImageAnimator",
    {{"sequence", &ImageAnimator::sequence}, {"every", &ImageAnimator::delay}, {"after", &ImageAnimator::startDelay}}};
const engine::Registered<RandomImage> kRandomImage{"RandomImage", {{"images", &RandomImage::images}}};
const engine::Registered<CycleThroughSceneObjects> kCycle{"CycleThroughSceneObjects",
                                                          {{"every", &CycleThroughSceneObjects::interval}}};
const engine::Registered<Rotate> kRotate{"Rotate", {{"by", &Rotate::angle}}};
const engine::Registered<RotateOnToggle> kRotateOnToggle{
    "RotateOnToggle", {{"from", &RotateOnToggle::offAngle}, {"to", &RotateOnToggle::onAngle}}};
const engine::Registered<PrimeTweening> kPrimeTweening{"PrimeTweening"};

}  // namespace game
