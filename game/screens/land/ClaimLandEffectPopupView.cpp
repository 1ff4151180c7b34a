#include <deque>

#include "engine/ui/Registered.h"
#include "game/entities/GameContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/TerrainTypeTools.h"
#include "game/lib/Text.h"
#include "game/screens/land/ClaimLandEffectHelper.h"
#include "game/widgets/UiViewBehaviour.h"
#include "game/widgets/ViewInterfaces.h"

namespace game {

/// Tells what claimed shrines bring, one after the other.
class ClaimLandEffectPopupView final : public UiViewBehaviour, public QueuesCells {
public:
    void Add(GameEntity& cell) override { queue_.emplace_back(&cell); }

    void OnCreated() override {
        Listen(ok_->Clicked(), [this] {
            if (!ShowNext()) Hide();
        });
    }
    void OnPreShow() override {
        UiViewBehaviour::OnPreShow();
        ShowNext();
    }

    /// The claimed land is seen first.
    void InternalPerformShow() override {
        Object().SetLocalScale({0, 0, 0});
        Object().SetActive(true);
        StartRoutine(Appear());
    }

private:
    engine::Routine Appear() {
        constexpr float kTimeToLook = 1.5f;
        co_await engine::Seconds(kTimeToLook);
        Object().SetLocalScale({1, 1, 1});
        UiViewBehaviour::InternalPerformShow();
    }

    /// Passes over cells that have gone meanwhile. False when there is no more.
    bool ShowNext() {
        while (!queue_.empty()) {
            const EntityRef<GameEntity> next = queue_.front();
            queue_.pop_front();
            if (!next.Get() || !next.Get()->hasClaimLandEffect()) continue;
            text_->SetText(Describe(*next.Get()));
            return true;
        }
        return false;
    }

    static std::string Describe(const GameEntity& cell) {
        std::string text = T("Label/Unlocked") + "<br><br>";
        const auto add = [&text](const std::string& name, std::string_view end) {
            text += "<color=green><uppercase>" + name + "</uppercase></color>" + std::string(end) + "<br>";
        };
        for (const TerrainType type : cell.claimLandEffect().UnlocksTerrain) add(TerrainTypeTools::GetName(type), "");
        for (const BuildingType type : cell.claimLandEffect().UnlocksBuilding)
            add(BuildingTypeTools::GetName(type, true), ".");
        ClaimLandEffectHelper::DescribeEffects(text, cell, true);
        return text;
    }

    std::deque<EntityRef<GameEntity>> queue_;
    Ref<Label> text_{this, "text"};
    Ref<Button> ok_{this, "ok"};
};
const engine::Registered<ClaimLandEffectPopupView, UiViewBehaviour> kClaimLandEffectPopupView{
    "ClaimLandEffectPopupView"};

}  // namespace game
