#include "game/rules/governors/GovernorViewContextExt.h"

#include "game/entities/Contexts.h"
#include "game/entities/ViewModelContext.h"

namespace game {

void GovernorViewContextExt::ClearMode() {
    ViewModelContext& viewModel = *Contexts::sharedInstance().viewModel;
    if (viewModel.hasGovernorViewContext()) viewModel.RemoveGovernorViewContext();
}

}  // namespace game
