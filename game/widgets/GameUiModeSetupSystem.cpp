/*
 * Sets the mode in the view model once, when the systems are initialized; it keeps no state of its
 * own and does nothing after that.
 */
#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/frame/System.h"

namespace game {

/// The interface starts in its normal mode.
class GameUiModeSetupSystem : public IInitializeSystem {
public:
    explicit GameUiModeSetupSystem(Contexts& contexts) : viewModel_(*contexts.viewModel) {}
    void Initialize() override { viewModel_.SetGameUiMode(GameUiMode_Mode::Normal); }

private:
    ViewModelContext& viewModel_;
};
SYSTEM(GameUiModeSetupSystem)

}  // namespace game
