#include "game/screens/land/GlobalBuildListElement.h"

#include <utility>

#include "engine/time/Clock.h"
#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"
#include "game/content/BalanceTools.h"
#include "game/content/CastleUnlocks.h"
#include "game/content/Production.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/GridEntityExt.h"
#include "game/entities/InputContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/EnumNames.h"
#include "game/lib/NumberExt.h"
#include "game/lib/TerrainTypeTools.h"
#include "game/lib/TimeSpanExt.h"
#include "game/rules/building/BuildCommand.h"
#include "game/rules/building/GameRules.h"
#include "game/rules/economy/EconomyUtils.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/quests/CreateNewQuestsSystem.h"
#include "game/rules/research/TechStateTools.h"
#include "game/widgets/Res.h"
#include "game/widgets/UiController.h"

namespace game {
namespace {

using State = IsBuildCommandExecutable_State;

void PostBuildCommand(Contexts& contexts, const GameEntity& cell, BuildingType type) {
    contexts.input->CreateEntity()->AddBuildInputCommand(GridEntityExt::GetCellPosition(cell), type, 1, false, 0);
}

bool IsNotYetSeen(BuildingType type) {
    GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
    return meta.hasContentNotYetSeenState() && meta.contentNotYetSeenState().BuildingState.ValueOr(type, false);
}

}  // namespace

std::string BuildCostText(Contexts& contexts, const ResourceList& cost) {
    constexpr double kPrestigeForEta = 100, kPaidUpTo = 0.01;
    const ResourceList& available = contexts.viewModel->totalAvailableResources().NormalizedAmount;
    std::string text;
    for (const auto& [type, amount] : cost) {
        if (amount <= 0) continue;
        const bool isMissing = amount - available[type] > kPaidUpTo;
        text += (text.empty() ? "<nobr>" : " <nobr>") + Res::ResTypeToRichText(type) +
                (isMissing ? "<style=missingresource>" : "") + NumberExt::ToIdleNum(amount) +
                (isMissing ? "</style>" : "") + "</nobr>";
    }
    if (text.empty()) return T("Label/FREE");
    const bool isMissing = !EconomyUtils::CanPayCostWithRes(cost, available);
    if (!isMissing || PrestigeExtension::GetCurrentPrestige(*contexts.gameMetaState) < kPrestigeForEta) return text;
    const EconomyUtils::Estimate estimate = EconomyUtils::ProductionTimeEstimate(contexts, cost);
    if (estimate.seconds > 0) {
        text += "\n<size=-4>";
        TimeSpanExtension::AppendEtaString(text, estimate.seconds, true);
        if (estimate.slowest != ResourceType::Count) text += " (" + Res::ResTypeToRichText(estimate.slowest) + ")";
    }
    return text;
}

bool OrderBuilding(Contexts& contexts, BuildingType type) {
    const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts);
    if (!BuildCommand::CanPlace(contexts, cell, type)) return false;
    PostBuildCommand(contexts, *cell, type);
    return true;
}

void GlobalBuildListElement::OnCreated() {
    build_->Object().SetActive(false);
    Listen(build_->Clicked(), [this] { OrderBuilding(Contexts::sharedInstance(), entry_.Type); });
    Listen(acknowledge_->Clicked(), [this] { Acknowledge(); });
}

void GlobalBuildListElement::OnClick(const engine::PointerEvent& event) {
    constexpr double kDoubleTapTime = 0.3;
    if (event.id > 0) return;  // not the first finger
    if (IsNotYetSeen(entry_.Type)) Acknowledge();
    const double now = engine::Clock::Main().RealTimeSinceStart();
    const bool isSecond = now - std::exchange(lastClick_, now) <= kDoubleTapTime;
    // The tutorial shows how to choose first.
    if (!isSecond || !CreateNewQuestsSystem::IsTutorialComplete(Contexts::sharedInstance())) return;
    lastClick_ = -1;
    Contexts& contexts = Contexts::sharedInstance();
    const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts);
    if (entry_.LockState != ContentLock::Unlocked || !BuildCommand::CanOffer(contexts, cell, entry_.Type)) return;
    toggle_->SetOn(true);
    PostBuildCommand(contexts, *cell, entry_.Type);  // the price is looked at when it is carried out
    if (UiController* ui = UiController::Instance()) ui->HideGlobalBuildMenuIfActive();
}

/// A narrow row has room for the name and the price alone.
void GlobalBuildListElement::OnSizeChanged() {
    constexpr float kRoomForAll = 600;
    made_->SetActive(Transform().Width() >= kRoomForAll);
}

void GlobalBuildListElement::OnFrame() {
    if (glide_ >= 1) return;
    constexpr float kLength = 1;
    const float step = std::min(engine::Clock::Main().Delta() / kLength, 1 - glide_);
    const double share = double{step} / double{1 - glide_};
    glide_ = share < 1 ? glide_ + step : 1;
    for (const auto& [type, name] : EnumNames<ResourceType>::entries) {
        if (type == ResourceType::Count) continue;
        const double shown = shownCost_[type], cost = entry_.Cost[type];
        if (shown != cost) shownCost_.SetResource(type, glide_ < 1 ? shown + (cost - shown) * share : cost);
    }
    ShowPrice();
}

void GlobalBuildListElement::OnDisabled() {
    glide_ = 1;
    shownCost_.CopyFrom(entry_.Cost);
    isOffered_ = false;
    engine::Tween::Kill(&build_->Transform());
    build_->Object().SetActive(false);
    price_->Object().SetActive(true);
}

void GlobalBuildListElement::SetBuildInfoEntity(const GlobalBuildInfo::Entry& entry) {
    const GlobalBuildInfo::Entry before = std::exchange(entry_, entry);
    entry_.Cost = entry.Cost.Copy();  // the list's own is filled anew
    Contexts& contexts = Contexts::sharedInstance();
    const State state = contexts.input->isBuildCommandExecutable().IsExecutable.ValueOr(entry.Type, State::NotAllowed);
    const std::string lock = LockText(state);
    const GameEntity* cell = GridEntityExt::GetSelectedCellEntity(contexts);
    const bool isPossible = BuildCommand::CanOffer(contexts, cell, entry.Type);

    if (tutorial_ && before.Type != entry.Type) tutorial_->SetUiTag(ToString(entry.Type));
    OnSizeChanged();
    picture_->SetSprite(Res::BuildingTypeToSprite(entry.Type));
    ShowName(state);
    ShowProduct();
    lock_->SetActive(!lock.empty());
    side_->SetActive(lock.empty());
    reason_->SetText(lock);
    ShowCost(before);
    build_->SetInteractable(BuildCommand::CanPlace(contexts, cell, entry.Type));
    const bool isNew = IsNotYetSeen(entry.Type);
    Slide(isPossible && entry.LockState == ContentLock::Unlocked && !isNew);
    acknowledge_->Object().SetActive(isNew);
    card_->SetVariant(toggle_->IsOn() ? "selected" : isPossible ? "" : "locked");
}

/// Another building has its price at once, and its button comes anew.
void GlobalBuildListElement::ShowCost(const GlobalBuildInfo::Entry& before) {
    if (before.Type != entry_.Type) {
        OnDisabled();
    } else if (EconomyUtils::IsDifferent(before.Cost, entry_.Cost)) {
        glide_ = 0;
    }
    ShowPrice();
}

void GlobalBuildListElement::ShowPrice() {
    const std::string text = BuildCostText(Contexts::sharedInstance(), shownCost_);
    cost_->SetText(text);
    price_->SetText(text);
}

void GlobalBuildListElement::Slide(bool isOffered) {
    if (std::exchange(isOffered_, isOffered) == isOffered) return;
    price_->Object().SetActive(!isOffered);
    engine::RectTransform& button = build_->Transform();
    const engine::Vector2 away{side_->Get<engine::RectTransform>()->Width(), 0};
    engine::Tween::Kill(&button);
    const auto move = [&button](engine::Vector2 place, float seconds) {
        using engine::RectTransform;
        return engine::Tween::To(&button, &RectTransform::AnchoredPosition, &RectTransform::SetAnchoredPosition, place,
                                 seconds);
    };
    if (!isOffered) {
        move(away, 0.25f).OnComplete([&button] { button.Object().SetActive(false); });
        return;
    }
    if (!button.Object().IsActiveSelf()) button.SetAnchoredPosition(away);
    button.Object().SetActive(true);
    move({}, 0.35f).Ease(engine::Ease::OutBack);
}

void GlobalBuildListElement::ShowName(State state) {
    std::string text = "<uppercase>" + BuildingTypeTools::GetName(entry_.Type) + "</uppercase>";
    const TerrainType terrain = GameRules::GetTerrainForBuilding(entry_.Type);
    if (terrain != TerrainType::Count) {
        text += HasAny(state, State::InvalidTerrain | State::RareResourceRequired)
                    ? "\n<size=-4><style=error_buildentry>"
                    : "\n<size=-4><style=good_buildentry>";
        text += TerrainTypeTools::GetName(terrain);
    }
    const ResourceType rare = GameRules::RareResourceForBuilding(entry_.Type);
    if (rare != ResourceType::Count) text += " + </style>" + Res::ResTypeToRichText(rare);
    headline_->SetText(text);
}

void GlobalBuildListElement::ShowProduct() {
    const BuildingType type = entry_.Type;
    const bool isStore =
        type == BuildingType::FoodStore || type == BuildingType::Stockpile || type == BuildingType::Library;
    provides_->Object().SetActive(!BuildingTypeTools::IsLandConnector(type));
    provides_->SetText(T(isStore ? "Build/Collects" : "Build/Makes"));
    if (isStore) {
        const auto& collected = BalanceTools::CollectedResourceTypesForBuildingType(type);
        return product_->SetText(std::string(Res::GetCartRichText()) +
                                 (collected.empty() ? "" : Res::ResTypeToRichText(collected.front())));
    }
    if (type == BuildingType::University) return product_->SetText(T("Research/Research"));
    const ResourceType product = BalanceTools::ProducedResource(type);
    if (product == ResourceType::Count) provides_->Object().SetActive(false);
    product_->SetText(product == ResourceType::Count ? "" : Res::ResTypeToRichText(product));
}

std::string GlobalBuildListElement::LockText(State state) const {
    const BuildingType type = entry_.Type;
    if (entry_.LockState == ContentLock::Hinted) {
        const int castle = CastleUnlocks::GetLevelForBuildingUnlock(type);
        const std::string by = castle > 0 ? T("Label/CastleUnlockReq", castle)
                               : TechStateTools::FindTechIdForBuilding(type).empty() ? ""
                                                                                     : T("Research/Research");
        return T("Label/RequiresSingle") + "\n" + by;
    }
    if (HasAll(state, State::TooLong)) {
        return T("Label/ConnectorTooLong", TechStateTools::GetMaxConnectorLength(Contexts::sharedInstance(), type));
    }
    if (HasAll(state, State::WrongDirection)) return T("Label/WrongDirection");
    return HasAll(state, State::TooCloseToVillage) ? T("Label/VillageTooCloseError") : "";
}

void GlobalBuildListElement::Acknowledge() {
    GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
    if (!meta.hasContentNotYetSeenState()) return;
    ContentNotYetSeenState& seen = meta.contentNotYetSeenState();
    seen.BuildingState[entry_.Type] = false;
    meta.ReplaceContentNotYetSeenState(seen);
    SetBuildInfoEntity(GlobalBuildInfo::Entry(entry_));
}

const engine::Registered<GlobalBuildListElement> kGlobalBuildListElement{"GlobalBuildListElement"};

}  // namespace game
