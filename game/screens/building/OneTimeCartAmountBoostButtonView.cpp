#include "engine/tween/Tween.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"

namespace game {

/// A button that rests for five seconds after each press, while "progress" fills. The press is an entity that waits for
/// a second; it goes when the button is ready again.
class OneTimeCartAmountBoostButtonView final : public engine::View {
public:
    void OnCreated() override {
        Listen(button_->Clicked(), [this] { Press(); });
    }
    void OnStarted() override { button_->SetInteractable(true); }

private:
    void Press() {
        constexpr float kRest = 5, kWait = 1;
        GameContext& game = *Contexts::sharedInstance().game;
        const EntityRef<GameEntity> press = game.CreateEntity();
        GridEntityExt::AddWaitWithTimestamp(*press, game, kWait);
        press->AddPosition({});

        button_->SetInteractable(false);
        progress_->SetFillAmount(0);
        using engine::Picture;
        engine::Tween::To(progress_.Get(), &Picture::FillAmount, &Picture::SetFillAmount, 1, kRest)
            .OnComplete([this, press] {
                if (press) press->isDestroy(true);
                button_->SetInteractable(true);
            });
    }

    engine::Ref<engine::Button> button_{this};
    engine::Ref<engine::Picture> progress_{this, "progress"};
};
const engine::Registered<OneTimeCartAmountBoostButtonView> kOneTimeCartAmountBoostButtonView{
    "OneTimeCartAmountBoostButtonView"};

}  // namespace game
