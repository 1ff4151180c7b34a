#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "engine/ui/ScrollView.h"
#include "game/content/CastleUnlocks.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Text.h"
#include "game/widgets/ScrollViewExt.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {

/// What the levels of the castle bring. Of what lies far ahead only the buildings are told.
class SelectedCellBuildingLevelBasedUnlocksView final : public SelectedCellView {
public:
    struct BuildingLevelUnlockElementView : engine::View {
        engine::Ref<engine::Box> card{this};
        engine::Ref<engine::Label> header{this, "header"}, minLevel{this, "level"};
    };

private:
    /// The list stays where the player has scrolled it while goods come and go.
    void HandleChange(GameEntity* cell, int index, void*) override {
        if (!cell || index == GameComponentsLookup::Level || index == GameComponentsLookup::Building) ShowSoon();
    }

    void Show(GameEntity* cell) override {
        const bool isCastle = GridEntityExt::IsCastle(cell) && cell->hasLevel();
        list_->Object().SetActive(isCastle);
        if (!isCastle) return;
        constexpr int kTold = 2;  // of those ahead
        const int castle = cell->level().Data;
        int index = 0, last = -1;
        rows_.Show(CastleUnlocks::Unlocks(),
                   [&](BuildingLevelUnlockElementView& row, const CastleUnlocks::Unlock& unlock) {
                       const bool isReached = unlock.Level <= castle;
                       if (isReached) last = index;
                       const bool isTold = index - last <= kTold || unlock.What == CastleUnlocks::Unlock::Kind::Building;
                       row.header->SetText(isTold ? CastleUnlocks::ShortText(unlock) : "???");
                       row.minLevel->SetText(T("Label/Level") + " " + std::to_string(unlock.Level));
                       row.card->SetVariant(isReached ? "" : "locked");
                       ++index;
                   });
        if (index == 0) return;
        constexpr float kTimeToScroll = 0.4f;
        ScrollViewExt::CenterOnItem(*list_, rows_.At(static_cast<size_t>(std::max(last, 0))).Transform(), kTimeToScroll);
    }

    engine::Ref<engine::ScrollView> list_{this, "unlocks"};
    engine::Rows<BuildingLevelUnlockElementView> rows_{this, "unlocks/row"};
};
const engine::Registered<SelectedCellBuildingLevelBasedUnlocksView> kSelectedCellBuildingLevelBasedUnlocksView{
    "SelectedCellBuildingLevelBasedUnlocksView"};

}  // namespace game
