#pragma once
#include "engine/tween/Tween.h"
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Toggle.h"
#include "game/widgets/NameList.h"

// What flashes, turns or changes its picture by itself.

namespace game {

/// Flashes and pops each time it is enabled.
class FlashOnEnable final : public engine::View {
public:
    engine::Color flashColor;
    float flashTime = 0.5f;

    void OnEnabled() override;
    void OnDisabled() override;

private:
    template <class T>
    engine::Tween Flash(T* part);
    void Pop();

    engine::Ref<engine::Picture> image_{this, {}, engine::kOptional};
    engine::Ref<engine::Label> text_{this, {}, engine::kOptional};
    engine::Sequence pop_;
    engine::Tween textFlash_;
};

/// A flip-book: hidden at first, then a picture after another. It goes on where it stopped when it was disabled.
class ImageAnimator final : public engine::View {
public:
    NameList sequence;  // an empty name hides the picture for its time
    float startDelay = 1, delay = 0.5f;

    void OnEnabled() override;
    void OnDisabled() override { CancelCalls(); }

private:
    void ShowNext();

    engine::Ref<engine::Picture> target_{this};
    size_t current_ = 0;
};

/// Shows one of its pictures, another one each time it is enabled.
class RandomImage final : public engine::View {
public:
    NameList images;
    void OnEnabled() override;

private:
    engine::Ref<engine::Picture> target_{this};
};

/// Shows the objects below it one at a time. It begins with the second one.
class CycleThroughSceneObjects final : public engine::View {
public:
    float interval = 2;  // seconds

    void OnEnabled() override;
    void OnDisabled() override { CancelCalls(); }

private:
    void ShowNext();

    int active_ = 0;
};

/// Turns all the time.
class Rotate final : public engine::Component {
public:
    engine::Vector3 angle;  // degrees a second about each axis
    void OnFrame() override;
};

/// Turns "target" when the toggle changes: an arrow that points down while a section is open.
class RotateOnToggle final : public engine::View {
public:
    float offAngle = 0, onAngle = 90;  // degrees

    void OnCreated() override;
    void OnEnabled() override;

private:
    engine::Quaternion Goal() const;

    engine::Ref<engine::Toggle> toggle_{this};
    engine::Ref<engine::SceneObject> target_{this, "target"};
};

/// Grows from nothing to its size when it starts.
class PrimeTweening final : public engine::Component {
public:
    void OnStarted() override;
};

}  // namespace game
