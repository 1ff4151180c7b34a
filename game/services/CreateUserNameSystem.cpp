#include "game/app/System.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"

namespace game {

/// The player has a name before choosing one.
class CreateUserNameSystem : public IInitializeSystem {
public:
    explicit CreateUserNameSystem(Contexts& contexts) : appState_(*contexts.appState) {}
    void Initialize() override {
        if (!appState_.hasPlayerName()) appState_.SetPlayerName("guest");
    }

private:
    AppStateContext& appState_;
};
SYSTEM(CreateUserNameSystem)

}  // namespace game
