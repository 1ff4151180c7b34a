#include "engine/time/Clock.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Bars.h"
#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Selectable.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/map/CameraController.h"
#include "game/map/CellViewSystem.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/widgets/FloatingTextMessageController.h"
#include "game/widgets/ProducedResourceText.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

using engine::Tween;

const ResourceList::Entry* Largest(const ResourceList& amounts) {
    const auto* largest = std::ranges::max_element(amounts, {}, &ResourceList::Entry::V);
    return largest == amounts.end() ? nullptr : largest;
}

double LargestAmount(const ResourceList& amounts) {
    const ResourceList::Entry* largest = Largest(amounts);
    return largest ? std::max(largest->V, 0.0) : 0;
}

}  // namespace

/// What the selected building makes. A tap on it starts a cycle, or lets the running one end sooner; another button
/// sends the stock to the castle. Texts are written only when their amounts have changed.
class ProductionInterfaceView final : public engine::View {
public:
    void OnCreated() override {
        Listen(cycleButton_->Clicked(), [this] { SpeedUp(); });
        Listen(storageButton_->Clicked(), [this] { Collect(); });
    }
    void OnEnabled() override {
        lastStock_ = -1;  // the language may have changed
        OnFrame();
    }

    void OnFrame() override {
        GameEntity* cell = GridEntityExt::GetSelectedCellEntity(Contexts::sharedInstance());
        if (!cell) return;
        const bool stores = cell->hasResourceProducer() && cell->hasResourceLimitTable();
        storageButton_->Object().SetActive(stores);
        if (!cell->hasResourceProducer() || !cell->hasResourceTable()) return;
        ShowProduct(*cell);
        if (stores) ShowStock(*cell);
    }

private:
    void ShowProduct(GameEntity& cell) {
        const ResourceProducer& producer = cell.resourceProducer();
        for (const auto& [type, amount] : producer.AmountPerSecond) {
            if (!(amount > 0)) continue;
            icon_->SetSprite(Res::ResTypeToSprite(type));
            break;
        }
        const double perCycle = LargestAmount(producer.AmountPerSecond) * producer.CycleTime;
        const bool isSameCell = lastCell_ == &cell;
        if (isSameCell && perCycle != lastPerCycle_) {
            engine::SceneObject* icon = &icon_->Object();
            Tween::Kill(icon, Tween::Leave::AtItsEnd);
            Tween::MoveLocal(icon, icon->LocalPosition(), 0.3f).Jump(15);
        }
        lastCell_ = &cell;
        lastPerCycle_ = perCycle;
    }

    void ShowStock(const GameEntity& cell) {
        // A converter stores what it uses up as well.
        const ResourceType product = EconomyUtils::GetProducedResource(cell);
        const double stock = std::max(cell.resourceTable().Amount[product], 0.0);
        const double room = cell.resourceLimitTable().Max[product];
        const bool isFull = stock == room;
        cycleButton_->SetInteractable(!isFull);
        storageButton_->SetInteractable(GameRules::CanCollectProduct(&cell));
        fullness_->SetSize(EconomyUtils::ComputeOutputStorageFullness(cell));
        if (stock == lastStock_ && room == lastRoom_) return;
        lastStock_ = stock;
        lastRoom_ = room;
        storageText_->SetText(T("Button/Collect") + "\n" + NumberExt::ToIdleNum(stock) + " / " +
                              NumberExt::ToIdleNum(room));
        full_->SetActive(isFull);
    }

    void SpeedUp() {
        Contexts& contexts = Contexts::sharedInstance();
        GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts);
        if (!cell || !cell->hasResourceProducer() || !GameRules::IsProductionBoostTapAllowed(cell)) return;
        ContextsExt::NotePlayersAct(contexts);
        if (!cell->isResourceProducerAutoStart() && !cell->hasTimestamp()) {
            GridEntityExt::AddWaitWithTimestamp(*cell, *contexts.game, cell->resourceProducer().CycleTime);
            return;
        }
        constexpr double kShortestPause = 0.034;
        const double now = engine::Clock::Main().RealTimeSinceStart();
        if (now - lastSpeedUp_ < kShortestPause) return;
        lastSpeedUp_ = now;

        const HexCoord place = GridEntityExt::GetCellPosition(*cell);
        if (EconomyUtils::BoostProductionTime(contexts, place)) FlashCycle();
        if (HexCell3D* view = FindView(contexts, place)) view->Flash();
        CameraController::Shake(0.015f, 0.15f);
        if (auto* texts = FloatingTextMessageController::Instance()) {
            texts->ShowMessage(GridExt::GetWorldPosition(place, contexts), {1, 1, 1, 1},
                               EconomyUtils::GetProducedResourceRichText(*cell));
        }
    }

    /// A tap has ended the cycle.
    void FlashCycle() {
        Tween::Kill(cycleFill_.Get(), Tween::Leave::AtItsEnd);
        Tween::Tint(cycleFill_.Get(), {0.2f, 0.2f, 0.2f, 0.2f}, 0.4f).From();
    }

    void Collect() {
        Contexts& contexts = Contexts::sharedInstance();
        const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts);
        if (GameRules::CanCollectProduct(cell))
            contexts.input->CreateEntity()->AddCollectInputCommand(GridEntityExt::GetCellPosition(*cell));
    }

    engine::Ref<engine::Button> cycleButton_{this, "output"}, storageButton_{this, "output/collect"};
    engine::Ref<engine::Picture> icon_{this, "output/good"};
    engine::Ref<engine::SceneObject> full_{this, "output/collect/full"};
    engine::Ref<engine::ScrollBar> fullness_{this, "output/collect/fullness"};
    engine::Ref<engine::Box> cycleFill_{this, "output/cycle/fill"};
    engine::Ref<engine::Label> storageText_{this, "output/collect/label"};
    EntityRef<GameEntity> lastCell_;
    double lastPerCycle_ = 0, lastStock_ = -1, lastRoom_ = -1;
    double lastSpeedUp_ = -1;
};
const engine::Registered<ProductionInterfaceView> kProductionInterfaceView{"ProductionInterfaceView"};

}  // namespace game
