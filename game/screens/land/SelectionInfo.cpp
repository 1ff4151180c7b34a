// The selected tile and the player's land in plain words. What tells of the selection is English, and names things as
// the code does.
#include "engine/tween/Tween.h"
#include "engine/ui/Box.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "game/content/Production.h"
#include "game/content/Transport.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/lib/EnumNames.h"
#include "game/lib/Localisation.h"
#include "game/lib/NumberExt.h"
#include "game/lib/NumberFormat.h"
#include "game/lib/Text.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {
namespace {

std::string BuildingWithLevel(const GameEntity& cell) {
    if (!cell.hasBuilding() || !cell.hasLevel()) return "";
    return ToString(cell.building().Data) + " Level " + std::to_string(cell.level().Data);
}

/// A list below its title; nothing without entries.
std::string Section(std::string_view title, const ResourceList& amounts, const auto& describe) {
    std::string lines;
    for (const auto& [type, amount] : amounts)
        if (amount > 0) lines += describe(type, amount) + "\n";
    if (lines.empty()) return "";
    return "<b><u>" + std::string(title) + "</u></b>\n<size=-12>\n</size><size=-2>" + lines + "</size><size=-12>\n</size>";
}

std::string Rate(ResourceType type, double amount) { return FormatNumber(amount, "N1") + " " + ToString(type) + "/s"; }

}  // namespace

/// All about the selected tile: what stands there, what is in store, made and used.
class SelectionInfoView final : public SelectedCellView {
private:
    void Show(GameEntity* cell) override { text_->SetText(cell && cell->hasTerrain() ? Describe(*cell) : "Locked"); }

    static std::string Describe(const GameEntity& cell) {
        const std::string terrain = ToString(cell.terrain().Type);
        if (cell.hasLockState())
            return cell.lockState().Value == LockStates::Unlockable ? terrain + " (Wilderness)\n" : "Hidden (Locked)\n";

        std::string text = "<size=+1>" + terrain + " Settlement</size>\n";
        if (const std::string building = BuildingWithLevel(cell); !building.empty()) text += building + "\n";
        text += "<size=-12>\n</size>";
        if (cell.hasResourceTable()) {
            text += Section("Storage", cell.resourceTable().Amount, [&](ResourceType type, double amount) {
                const std::string limit =
                    cell.hasResourceLimitTable() ? "/" + FormatNumber(cell.resourceLimitTable().Max[type], "N0") : "";
                return ToString(type) + " " + FormatNumber(amount, "N0") + limit;
            });
        }
        text += cell.hasResourceProducer() ? Section("Production", cell.resourceProducer().AmountPerSecond, Rate)
                                           : "<#888888>No Production</color>\n";
        if (cell.hasResourceConsumer()) text += Section("Consumption", cell.resourceConsumer().AmountPerSecond, Rate);
        return text;
    }

    engine::Ref<engine::Label> text_{this, "text"};
};
const engine::Registered<SelectionInfoView> kSelectionInfoView{"SelectionInfoView"};

/// The same in a line, which fades away when nothing has been selected for a while.
class SelectionInfoViewV2 final : public SelectedCellView {
public:
    bool flashOnSelect = false;

    void OnCreated() override {
        if (group_) group_->SetAlpha(0);
    }

private:
    void OnSelectionChanged(GameEntity*, GameEntity* cell) override {
        if (!group_) return;
        engine::Tween::Kill(group_.Get());
        if (!cell) return group_->SetAlpha(0);
        constexpr float kTimeToRead = 10, kTimeToFade = 0.5f;
        group_->SetAlpha(1);
        engine::Tween::Fade(group_.Get(), 0, kTimeToFade).Delay(kTimeToRead);
        if (!flashOnSelect || !box_) return;
        engine::Tween::Kill(box_.Get(), engine::Tween::Leave::AtItsEnd);
        engine::Tween::Tint(box_.Get(), {0.7f, 0.7f, 0.7f, 0.7f}, kTimeToFade).From();
    }

    void Show(GameEntity* cell) override {
        if (cell && cell->hasTerrain()) text_->SetText(cell->hasLockState() ? OfWilderness(*cell) : OfLand(*cell));
    }

    static std::string OfWilderness(const GameEntity& cell) {
        if (cell.lockState().Value != LockStates::Unlockable) return "Hidden";
        const std::string terrain = ToString(cell.terrain().Type);
        const ResourceType type = BalanceTools::TapResourceTypeForTerrain(cell.terrain().Type);
        if (type == ResourceType::Count) return terrain;
        return terrain + " | After settling it provides <b><#ffffff>" + (type == ResourceType::Food ? "food" : "wood") +
               "</color></b> when tapped or built on.";
    }

    static std::string OfLand(const GameEntity& cell) {
        std::string text = ToString(cell.terrain().Type) + " | " + BuildingWithLevel(cell);
        if (!cell.hasResourceTable()) return text;
        for (const auto& [type, amount] : cell.resourceTable().Amount) {
            const double rate = cell.hasResourceProducer() ? cell.resourceProducer().AmountPerSecond[type] : 0;
            if (!(amount > 0) && !(rate > 0)) continue;
            text += " | " + ToString(type) + " " + NumberExt::ToIdleNum(amount);
            if (cell.hasResourceLimitTable()) {
                const double limit = cell.resourceLimitTable().Max[type];
                text += "/" + NumberExt::ToIdleNum(limit) + (amount >= limit ? "<#aa0000> (FULL!) </color>" : "");
            }
            if (rate > 0) text += " (+" + NumberExt::ToIdleNum(rate) + "/s )";
        }
        return text;
    }

    engine::Ref<engine::Label> text_{this, "text"};
    engine::Ref<engine::CanvasGroup> group_{this, {}, engine::kOptional};
    engine::Ref<engine::Box> box_{this, {}, engine::kOptional};
};
const engine::Registered<SelectionInfoViewV2> kSelectionInfoViewV2{"SelectionInfoViewV2",
                                                                   {{"flash", &SelectionInfoViewV2::flashOnSelect}}};

/// How many tiles the player has.
class SettlementView final : public engine::View {
public:
    void OnStarted() override {
        Group<GameEntity>* land = GameContextExt::GetTotalLandGroup(*Contexts::sharedInstance().game);
        const auto show = [this, land](auto&&...) { text_->SetText(std::to_string(land->count())); };
        Keep(land->Listen(GroupEvent::AddedOrRemoved, show));
        show();
    }

private:
    engine::Ref<engine::Label> text_{this};
};
const engine::Registered<SettlementView> kSettlementView{"SettlementView"};

/// Explains trading posts.
class TradingPostDescriptionTextView final : public engine::View {
public:
    std::string locaKey;

    void OnStarted() override {
        Listen(Localisation::Main().onLanguageChanged, [this] { Show(); });
        Show();
    }

private:
    void Show() { text_->SetText(T(locaKey, BalanceTools::BuildingCollectionDistance(BuildingType::TradingPost))); }
    engine::Ref<engine::Label> text_{this};
};
const engine::Registered<TradingPostDescriptionTextView> kTradingPostDescriptionTextView{
    "TradingPostDescriptionTextView", {{"text", &TradingPostDescriptionTextView::locaKey}}};

}  // namespace game
