#include "engine/Frame.h"
#include "engine/time/Clock.h"
#include "engine/ui/Bars.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/View.h"
#include "game/lib/Text.h"
#include "game/rules/timeaway/FastForward.h"

namespace game {

/// Covers the map while time away is being worked out, if that takes longer than half a second.
class TimeAwaySign final : public engine::View {
public:
    void OnCreated() override {
        Listen(FastForward::Progressed, [this](double share) { ShowIfItTakesLong(share); });
    }
    void OnFrame() override { screen_->SetActive(false); }

private:
    void ShowIfItTakesLong(double share) {
        constexpr double kPatience = 0.5;
        if (engine::Clock::Main().SecondsSinceFrameBegan() < kPatience) return;
        screen_->SetActive(true);
        text_->SetText(T("WelcomeBack/Counting"));
        progress_->SetSize(static_cast<float>(share));
        engine::DrawInBetween();
    }

    engine::Ref<engine::SceneObject> screen_{this, "screen"};
    engine::Ref<engine::Label> text_{this, "text"};
    engine::Ref<engine::ScrollBar> progress_{this, "progress"};
};
const engine::Registered<TimeAwaySign> kTimeAwaySign{"TimeAwaySign"};

}  // namespace game
