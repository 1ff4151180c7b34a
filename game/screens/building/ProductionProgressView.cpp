#include <algorithm>
#include <numbers>

#include "engine/ui/Bars.h"
#include "engine/ui/Label.h"
#include "engine/ui/RawImage.h"
#include "engine/ui/Registered.h"
#include "game/content/Production.h"
#include "game/entities/CellStateTools.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/Text.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/frame/GameClock.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/widgets/Res.h"

namespace game {

/// Where the selected building is in its production cycle. Of a cycle too short to be seen it shows an animation, the
/// faster the shorter the cycle is.
class ProductionProgressView final : public engine::View {
public:
    float maxAnimationSpeed = 215;

    void OnFrame() override {
        Contexts& contexts = Contexts::sharedInstance();
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts);
        if (!cell) return bar_->SetSize(0);
        ShowGood(*cell);
        const bool isFast = fast_ && cell->hasResourceProducer() && cell->resourceProducer().CycleTime <= kFastCycle;
        if (fast_) fast_->Object().SetActive(isFast);
        if (isFast) {
            bar_->SetSize(1);
            ShowSpeed(cell->hasTimestamp() ? cell->resourceProducer().CycleTime : INFINITY);
        } else {
            bar_->SetSize(cell->hasTimestamp() ? GameClock::Progress(cell->timestamp(), contexts.game->currentTime())
                                               : 0);
        }
    }

private:
    static constexpr float kFastCycle = 0.35f;

    void ShowSpeed(float cycleTime) {
        constexpr float kFastest = 215, kTurns = 2 * std::numbers::pi_v<float> * 6;
        const float speed = std::min({kFastCycle / cycleTime * kTurns, kFastest, maxAnimationSpeed});
        if (fast_->HasProperty("_RotationSpeed")) fast_->SetFloat("_RotationSpeed", -speed);
        if (fast_->HasProperty("_ScrollSpeed")) fast_->SetFloat("_ScrollSpeed", speed);
    }
    void ShowGood(const GameEntity& cell) {
        const ResourceType good = good_ ? EconomyUtils::GetProducedResource(cell) : ResourceType::Count;
        if (good != ResourceType::Count) good_->SetSprite(Res::ResTypeToSprite(good));
    }

    engine::Ref<engine::ScrollBar> bar_{this};
    engine::Ref<engine::RawImage> fast_{this, "fast", engine::kOptional};
    engine::Ref<engine::Picture> good_{this, "good", engine::kOptional};
};
const engine::Registered<ProductionProgressView> kProductionProgressView{
    "ProductionProgressView", {{"fastest", &ProductionProgressView::maxAnimationSpeed}}};

/// Tells the player to tap where that makes the selected building produce, or produce faster, and why it rests.
class ProductionSpeedupvsProduceTextHintView final : public engine::View {
public:
    void OnEnabled() override {
        CallRepeatedly(0.1f, 0.1f, [this] { Show(); });
    }
    void OnDisabled() override { CancelCalls(); }

private:
    enum class Hint { None, Tap, TapFaster, Full };

    void Show() {
        const Hint hint = Find();
        if (hint == shown_) return;
        shown_ = hint;
        text_->SetText(hint == Hint::Full ? T("Label/Status/Full") : " ");
        tap_->SetActive(hint == Hint::Tap);
        tapFaster_->SetActive(hint == Hint::TapFaster);
        full_->SetActive(hint == Hint::Full);
    }

    static Hint Find() {
        Contexts& contexts = Contexts::sharedInstance();
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts);
        if (!cell || !cell->hasBuilding() || cell->hasConstruction()) return Hint::None;
        if (BalanceTools::IsConverter(cell->building().Data)) return Hint::None;
        const bool mayTap = CreateNewQuestsSystem::IsTutorialComplete(contexts);
        if (cell->isWaiting()) return mayTap && !cell->isResourceProducerAutoStart() ? Hint::TapFaster : Hint::None;
        if (CellStateTools::HasAllCellStateFlags(*cell, CellStates::OutputStorageFull)) return Hint::Full;
        return mayTap ? Hint::Tap : Hint::None;
    }

    engine::Ref<engine::Label> text_{this, "text"};
    engine::Ref<engine::SceneObject> tap_{this, "tap"}, tapFaster_{this, "tapFaster"}, full_{this, "full"};
    std::optional<Hint> shown_;
};
const engine::Registered<ProductionSpeedupvsProduceTextHintView> kProductionHintView{
    "ProductionSpeedupvsProduceTextHintView"};

}  // namespace game
