// What the panels of the castle and of village centers show of the governors who work there.
#include <algorithm>

#include "engine/ui/Registered.h"
#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/content/Techtree.h"
#include "game/entities/Contexts.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/NumberExt.h"
#include "game/lib/SceneObjectExt.h"
#include "game/lib/Text.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/GovernorViewContextExt.h"
#include "game/rules/research/TechStateTools.h"
#include "game/rules/villages/VillageRules.h"
#include "game/rules/villages/VillageTools.h"
#include "game/screens/governors/GovernorItemView.h"
#include "game/widgets/SelectedCellObserverView.h"
#include "game/widgets/UiController.h"

namespace game {

/// A place for a governor in the castle or in a village center. Research opens those of the castle one after another.
class SelectedBuildingGovernorDeployButtonView final : public engine::View {
public:
    int slotId = 0;  // from 0

    void OnCreated() override {
        Listen(button_->Clicked(), [this] {
            const GameEntity* const home = Home();
            if (!home) return;
            GovernorViewContextExt::SetDeploySelectionMode(GridEntityExt::GetCellPosition(*home), slotId);
            UiController::Instance()->ShowGovernorInventoryView();
        });
    }
    void OnEnabled() override {
        isShown_ = false;  // whoever was there may be gone for good, and is nobody then
        CheckUpdate();
        CallRepeatedly(0.2f, 0.2f, [this] { CheckUpdate(); });
    }
    void OnDisabled() override { CancelCalls(); }

private:
    static GameEntity* Home() { return GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance()); }

    void CheckUpdate() {
        const GameEntity* const home = Home();
        GameMetaStateEntity* const governor =
            home ? GovernorTools::GetDeployedGovernor(Contexts::sharedInstance(), *home, slotId) : nullptr;
        UpdateSlotLock(home);
        free_->SetActive(!governor && !lockedView_->IsActiveSelf());
        if (activeGovernor_ == governor && isShown_) return;
        isShown_ = true;
        activeGovernor_ = governor;
        card_->SetData(GovernorItemView::ViewMode::Normal, governor);
    }

    void UpdateSlotLock(const GameEntity* home) {
        const bool isCastle = home && GridEntityExt::IsCastle(home);
        const bool isLocked = isCastle && slotId >= TechStateTools::GetCastleGovernorSlots(Contexts::sharedInstance());
        lockedView_->SetActive(isLocked);
        button_->SetInteractable(!isLocked);
        const TechtreeEntry* const castle = isLocked ? TechStateTools::GetTech("Tech.Castle") : nullptr;
        if (!castle) return;
        const auto opens = std::ranges::find_if(castle->AmountUnlock, [this](int slots) { return slots > slotId; });
        if (opens == castle->AmountUnlock.end()) return lockText_->SetText(T("Label/Locked"));
        lockText_->SetText(T("Label/RequiresResearch",
                             Format("{0} <nobr>{1} {2}</nobr>", castle->Name("Tech.Castle"), T("Label/Lvl"),
                                    opens - castle->AmountUnlock.begin() + 1)));
    }

    engine::Ref<engine::Button> button_{this};
    engine::Ref<engine::SceneObject> lockedView_{this, "locked"}, free_{this, "free"};
    engine::Ref<engine::Label> lockText_{this, "locked/text"};
    engine::Ref<GovernorItemView> card_{this, "card"};
    EntityRef<GameMetaStateEntity> activeGovernor_;
    bool isShown_ = false;
};
const engine::Registered<SelectedBuildingGovernorDeployButtonView> kDeployButton{
    "SelectedBuildingGovernorDeployButtonView", {{"slot", &SelectedBuildingGovernorDeployButtonView::slotId}}};

/// A village center has only the first place.
class DeployPlacesView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        for (size_t i = 1; i < places_.size(); ++i) places_[i]->SetActive(GridEntityExt::IsCastle(cell));
    }
    engine::RefList<engine::SceneObject> places_{this};
};
const engine::Registered<DeployPlacesView> kDeployPlaces{"DeployPlacesView"};

/// What the building's level does for the governors who work there.
class SelectedBuildingGovernorDeployPowerView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override {
        if (!cell || !cell->hasBuilding() || !cell->hasLevel()) return;
        const BalanceData& data = BalanceTools::Data();
        if (!data.HasVillages()) return text_->SetText("");
        const bool isCastle = GridEntityExt::IsCastle(cell);
        if (!isCastle && cell->building().Data != BuildingType::VillageCenter) return;
        const std::vector<float>& powers =
            isCastle ? data.CastleGovernorPowerMultiplier : data.VillageGovernorPowerMultiplier;
        const int level = cell->level().Data;
        if (level < 1 || level > static_cast<int>(powers.size())) return;
        const std::string power = NumberExt::ToIdleNumShort(powers[static_cast<size_t>(level) - 1]);
        text_->SetText(isCastle ? OfCastle(power, level) : OfVillage(power, *cell));
    }

    static std::string OfCastle(const std::string& power, int level) {
        const int radius = BalanceTools::CastleGovernorInfluenceRangeRadius(level);
        return "<nobr>" + T("Governor/Trait/Effect") + " <color=green>x" + power + "</color> " +
               Format("{0} <sprite name=land><color=green>{1}</color></nobr><br>", T("Governor/Trait/EffectRange"),
                      radius) +
               Format("<sprite name=land><style=missingresource>{0}+</style> {1}", radius + 1,
                      T("Governor/Trait/ReducedEffect"));
    }
    static std::string OfVillage(const std::string& power, GameEntity& center) {
        const int tiles = BalanceTools::VillageCenterMaxFreeTiles(center);
        const int used = std::max(0, tiles - VillageTools::VillageCenterFreeTiles(Contexts::sharedInstance(), &center));
        return T("Governor/Trait/Effect") + " <color=green>x" + power + "</color><br>" +
               Format("{0} <sprite name=land> <color=green>{1}/{2}", T("Label/VillageInfluencedTiles"), used, tiles);
    }

    engine::Ref<engine::Label> text_{this};
};
const engine::Registered<SelectedBuildingGovernorDeployPowerView> kDeployPower{
    "SelectedBuildingGovernorDeployPowerView"};

/// What governors are good for, with the names of their classes.
class GovernorHelpTextView final : public engine::View {
public:
    void OnEnabled() override {
        const auto colored = [](engine::Color color, std::string_view name) {
            return "<color=" + SceneObjectExt::ToHexString(color) + ">" + T(name) + "</color>";
        };
        text_->SetText(T("Hint/Governors", colored({0.6f, 0.9f, 0.6f, 1}, "Governor/Class/Cultivator") + ", " +
                                               colored({0.8f, 0.5f, 0.5f, 1}, "Governor/Class/Crafter") + ", " +
                                               colored({0.6f, 0.6f, 0.9f, 1}, "Governor/Class/Scholar")));
    }

private:
    engine::Ref<engine::Label> text_{this};
};
const engine::Registered<GovernorHelpTextView> kGovernorHelpTextView{"GovernorHelpTextView"};

}  // namespace game
