#pragma once
#include "engine/ui/Pages.h"
#include "game/entities/GameContext.h"
#include "game/widgets/UiViewBehaviour.h"

namespace game {

/// The panel of the selected building. While it is shown, what its building could become is worked out.
///
/// Its first page holds one part for each kind of building; the other pages are there only for buildings that have
/// something to show on them.
class UpgradeView final : public UiViewBehaviour {
public:
    /// In the order of the pages.
    enum class Tab { Upgrade, Transport, Details, Boosts, Governor, Trade };

    /// Shows or hides a tab with its page. A row of one tab is no choice, and is not shown.
    void Offer(Tab tab, bool isOffered);

    void OnPreShow() override;
    void OnPostHide() override;
    void InternalPerformHide(UiViewBehaviour* nextView) override;

private:
    EntityRef<GameEntity> left_;  // for another view; it shows the same page again
    Ref<SceneObject> tabRow_{this, "tabs"};
    RefList<Toggle> tabs_{this, "tabs"};
    Ref<engine::Pages> pages_{this, "pages"};
};

}  // namespace game
