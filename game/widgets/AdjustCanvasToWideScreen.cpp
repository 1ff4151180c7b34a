#include "game/widgets/AdjustCanvasToWideScreen.h"

#include "engine/ui/Registered.h"
#include "game/lib/Logger.h"

namespace game {

void AdjustCanvasToWideScreen::OnFrame() {
    const engine::Orientation now = engine::Window::Main().CurrentOrientation();
    if (orientation_ == now) return;
    const bool isWide = now == engine::Orientation::Landscape;
    if (orientation_) Logger::Debug(isWide ? "Orientation change, now Landscape" : "Orientation change, now Portrait");
    orientation_ = now;
    canvas_->SetReferenceSize(isWide ? engine::Vector2{1280, 720} : engine::Vector2{720, 1280});
    canvas_->SetMatch(isWide ? 0.75f : 0.187f);
}

const engine::Registered<AdjustCanvasToWideScreen> kAdjustCanvas{"AdjustCanvasToWideScreen"};

}  // namespace game
