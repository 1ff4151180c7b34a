#pragma once
#include "engine/tween/Tween.h"
#include "engine/ui/Selectable.h"

namespace game {

/// A label that slides up for a moment after fast taps, to tell of the long press. It does so a few times only.
class LongPressHintView final : public engine::View {
public:
    void Show();
    void OnFrame() override;

private:
    static constexpr int kMostOften = 4;
    void MoveTo(float y);

    double shownAt_ = 0;
    float top_ = 0;  // where it stands while it is read
    int activations_ = 0;
    bool isLeaving_ = false;
};

/// A button that explains why the castle's next level takes so long. The player sees it only so many times, which
/// outlasts the game.
class EtaTooHighView final : public engine::View {
public:
    void OnCreated() override;

    /// Whether it may still be offered.
    bool IsWanted() const;
    void IncreaseHintCount();

private:
    void Click();
    engine::Ref<engine::Button> button_{this};
};

}  // namespace game
