#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/scene/Scenes.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/QuestContext.h"
#include "game/map/CameraController.h"
#include "game/rules/quests/QuestActionSystem.h"
#include "game/rules/quests/QuestTags.h"
#include "game/screens/quests/TutorialHighlightController.h"
#include "game/screens/quests/TutorialUiHider.h"
#include "game/widgets/UiController.h"

// What steps show the player. These actions run whenever their step fires.

namespace game {
namespace {

class QuestViewSystem : public QuestActionSystem {
protected:
    using QuestActionSystem::QuestActionSystem;

    virtual void Show(const QuestEntity& action) = 0;

private:
    void Run(QuestEntity& action) override {
        action.isExecute(false);
        Show(action);
    }
};

/// None in a scene without an interface.
TutorialHighlightController* Highlight() { return engine::Scenes::FindFirst<TutorialHighlightController>(); }

}  // namespace

class HideUiActionSystem : public QuestViewSystem {
public:
    explicit HideUiActionSystem(Contexts& contexts) : QuestViewSystem(contexts, QuestMatcher::HideUiAction) {}

private:
    void Show(const QuestEntity& action) override {
        const HideUiAction& order = action.hideUiAction();
        TutorialUiHiderController* hiders = TutorialUiHiderController::Instance();
        order.Hide ? hiders->Hide(order.Tag) : hiders->Unhide(order.Tag);
    }
};
SYSTEM(HideUiActionSystem)

class HighlightHexActionSystem : public QuestViewSystem {
public:
    explicit HighlightHexActionSystem(Contexts& contexts)
        : QuestViewSystem(contexts, QuestMatcher::HighlightHexAction) {}

private:
    void Show(const QuestEntity& action) override {
        const HighlightHexAction& order = action.highlightHexAction();
        if (auto* highlight = Highlight()) highlight->HighlightCell(order.Tag, order.MoveCamera);
    }
};
SYSTEM(HighlightHexActionSystem)

class HighlightOffActionSystem : public QuestViewSystem {
public:
    explicit HighlightOffActionSystem(Contexts& contexts)
        : QuestViewSystem(contexts, QuestMatcher::HighlightOffAction) {}

private:
    void Show(const QuestEntity&) override {
        if (auto* highlight = Highlight()) highlight->StopHighlight();
    }
};
SYSTEM(HighlightOffActionSystem)

class HighlightUiActionSystem : public QuestViewSystem {
public:
    explicit HighlightUiActionSystem(Contexts& contexts) : QuestViewSystem(contexts, QuestMatcher::HighlightUiAction) {}

private:
    void Show(const QuestEntity& action) override {
        const HighlightUiAction& order = action.highlightUiAction();
        if (auto* highlight = Highlight()) highlight->HighlightUi(order.Tag, order.BlockRest, order.Darken);
    }
};
SYSTEM(HighlightUiActionSystem)

class SetUiModeActionSystem : public QuestViewSystem {
public:
    explicit SetUiModeActionSystem(Contexts& contexts) : QuestViewSystem(contexts, QuestMatcher::SetUiModeAction) {}

private:
    void Show(const QuestEntity& action) override {
        UiController* ui = engine::Scenes::FindFirst<UiController>();
        if (!ui) return;
        switch (action.setUiModeAction().Mode) {
            case GameUiMode_Mode::Normal:
                return ui->HideCurrent();
            case GameUiMode_Mode::Upgrade:
                return ui->ShowUpgradeView(0);
            default:
                throw std::logic_error("Not implemented");
        }
    }
};
SYSTEM(SetUiModeActionSystem)

class ShowMessageActionSystem : public QuestViewSystem {
public:
    explicit ShowMessageActionSystem(Contexts& contexts) : QuestViewSystem(contexts, QuestMatcher::ShowMessageAction) {}

private:
    void Show(const QuestEntity& action) override {
        auto* panel = engine::Scenes::FindFirst<TutorialMessage>();
        if (!panel) return;
        const ShowMessageAction& order = action.showMessageAction();
        if (!order.Message || order.Message().empty()) return panel->Hide();
        panel->SetData(order.Message, order.Location, order.Delay, order.ResourceTarget);
    }
};
SYSTEM(ShowMessageActionSystem)

/// Once in a quest's life, like what changes the rules.
class ZoomToHexActionSystem : public QuestActionSystem {
public:
    explicit ZoomToHexActionSystem(Contexts& contexts) : QuestActionSystem(contexts, QuestMatcher::ZoomToHexAction) {}

private:
    void Run(QuestEntity& action) override {
        const std::string& tag = action.zoomToHexAction().Tag;
        const GameEntity* cell = QuestTags::FindCell(contexts_, tag);
        auto* camera = engine::Scenes::FindFirst<CameraController>();
        if (!cell) {
            engine::Log::Error("Invalid cell tag: " + tag);
        } else if (camera) {
            camera->ZoomToPos(GridExt::GetWorldPosition(GridEntityExt::GetCellPosition(*cell), contexts_), 1);
        }
    }
};
SYSTEM(ZoomToHexActionSystem)

}  // namespace game
