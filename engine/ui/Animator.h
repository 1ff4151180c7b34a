#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/ui/Animation.h"
#include "engine/ui/View.h"

namespace engine {

/// Moves its object with animations, around the place and size that it has without them. A state is the name of an
/// animation. While nothing else plays, the first switched-on state does, or else the one that the template names.
class Animator final : public View {
public:
    /// From its start, also when it plays already.
    void Play(std::string_view state);
    bool IsPlaying(std::string_view state) const { return animation_ && state == state_; }

    /// Plays the state once, from the next frame on; until then the trigger can be taken back.
    void SetTrigger(std::string_view name) { trigger_ = name; }
    void ResetTrigger(std::string_view name);
    /// Plays the state as long as it is switched on.
    void SetBool(std::string_view name, bool on);
    /// For the time when nothing else plays.
    void SetIdle(std::string idle) { idle_ = std::move(idle); }

    void OnFrame() override;
    void OnDisabled() override;

private:
    void Begin(const std::string& state);
    void Pose(float time);
    /// Back to where the object is without an animation.
    void Rest();

    std::string state_, trigger_, idle_;
    std::vector<std::string> switches_;
    const Animation* animation_ = nullptr;
    float time_ = 0;
    Vector2 moved_;    // by the animation, of the object's place
    Vector2 posedAt_;  // where it stood then
    float scaled_ = 1, turned_ = 0;
};

}  // namespace engine
