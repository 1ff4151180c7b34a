#include "game/entities/Contexts.h"
#include "game/entities/InputContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/rules/frame/System.h"

namespace game {

/// Holds the map still while a tutorial allows taps on some cells only.
class DisableScrollingWhenGridInputWhiteListActiveSystem : public ReactiveSystem<InputEntity> {
public:
    explicit DisableScrollingWhenGridInputWhiteListActiveSystem(Contexts& contexts)
        : ReactiveSystem(contexts.input->CreateCollector(InputMatcher::GridInputWhiteList, GroupEvent::AddedOrRemoved)),
          contexts_(contexts) {}

private:
    bool Filter(InputEntity&) override {
        // Those who choose among many cells must be able to reach them.
        ViewModelContext& viewModel = *contexts_.viewModel;
        return viewModel.hasGameUiMode() && viewModel.gameUiMode().Value != GameUiMode_Mode::VillageTileSwap &&
               viewModel.gameUiMode().Value != GameUiMode_Mode::TradeRouteSelect;
    }
    void React(std::span<InputEntity* const>) override {
        InputContext& input = *contexts_.input;
        input.isGridInputScrollDisabled(input.GetGroup(InputMatcher::GridInputWhiteList)->count() > 0);
    }

    Contexts& contexts_;
};
SYSTEM(DisableScrollingWhenGridInputWhiteListActiveSystem)

}  // namespace game
