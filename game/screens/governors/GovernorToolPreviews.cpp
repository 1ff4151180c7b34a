#include "game/screens/governors/GovernorToolPreviews.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/Registered.h"
#include "game/content/Advancement.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/lib/Text.h"
#include "game/rules/analytics/AnalyticsParameters.h"
#include "game/rules/governors/GovernorClassExt.h"
#include "game/rules/governors/GovernorOperations.h"
#include "game/rules/governors/GovernorTools.h"
#include "game/rules/governors/GovernorTransactions.h"
#include "game/screens/governors/GovernorAssetProvider.h"
#include "game/screens/governors/GovernorTexts.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

GameMetaStateContext& Meta() { return *Contexts::sharedInstance().gameMetaState; }

GovernorClass ClassOf(const GameMetaStateEntity& item) {
    return TxProductIdExt::GetGovernorClass(item.txProductId().Data);
}

/// Calls for each tool that the player has and that is of the governor's class.
template <class IsTool, class Call>
void ForEachTool(const GameMetaStateEntity& governor, const IsTool& isTool, const Call& call) {
    const auto* items =
        Meta().GetGroup(GameMetaStateMatcher::AllOf(GameMetaStateMatcher::ItemId, GameMetaStateMatcher::TxProductId)
                            .NoneOf(GameMetaStateMatcher::ItemConsumed, GameMetaStateMatcher::GovernorTraits));
    for (GameMetaStateEntity* item : items->GetEntities()) {
        const std::string& id = item->txProductId().Data;
        if (isTool(id) && GovernorClassExt::IsClassMatch(ClassOf(governor), ClassOf(*item))) call(*item);
    }
}

}  // namespace

bool HasToolFor(const GameMetaStateEntity& governor, bool (*isTool)(std::string_view productId)) {
    bool has = false;
    ForEachTool(governor, isTool, [&](const GameMetaStateEntity&) { has = true; });
    return has;
}

// A tool's card

void GovernorToolCard::SetItem(const std::string& id, int count) {
    card_->SetActive(!id.empty());
    count_->SetActive(count >= 2);
    if (id.empty()) return;
    number_->SetText(Format("{0}x", count));
    name_->SetText(GovernorTexts::ToolName(id));
    value_->SetText(GovernorTexts::ToolValue(id));
    picture_->SetSprite(GovernorTexts::ToolSprite(id));
    const std::string tier = std::to_string(TxProductIdExt::GetTier(id));
    face_->SetVariant(tier);
    strip_->SetVariant(tier);
    const GovernorClass kind = TxProductIdExt::GetGovernorClass(id);
    class_->Object().SetActive(kind != GovernorClass::All);
    if (kind == GovernorClass::All) return;
    class_->SetVariant(ClassVariant(kind));
    classIcon_->SetSprite(Res::ResTypeToSprite(GovernorClassExt::ClassToResource(kind)));
}

// Choosing and applying

void GovernorToolPreview::OnCreated() {
    Listen(prevButton_->Clicked(), [this] { SelectionChanged(-1); });
    Listen(nextButton_->Clicked(), [this] { SelectionChanged(1); });
    Listen(activateButton_->Clicked(), [this] { Use(); });
}

void GovernorToolPreview::SetData(GameMetaStateEntity* target, const std::string& traitId) {
    target_ = target;
    traitId_ = traitId;
    if (!target) Object().SetActive(false);
    if (Object().IsActive()) SelectionChanged(0);
}

std::vector<GovernorToolPreview::Stack> GovernorToolPreview::ViableItems(const GameMetaStateEntity& target) const {
    std::vector<Stack> stacks;
    const auto isTool = [this](const std::string& id) { return IsTool(id); };
    ForEachTool(target, isTool, [&](const GameMetaStateEntity& item) {
        const std::string& id = item.txProductId().Data;
        const auto found = std::ranges::find(stacks, id, &Stack::productId);
        (found == stacks.end() ? stacks.emplace_back(id) : *found).count++;
    });
    std::ranges::stable_sort(stacks, {},
                             [](const Stack& stack) { return BalanceTools::GetItemGemPrice(stack.productId); });
    return stacks;
}

void GovernorToolPreview::SelectionChanged(int step) {
    const GameMetaStateEntity* const target = target_.Get();
    if (!target) return;
    const std::vector<Stack> stacks = ViableItems(*target);
    const int count = static_cast<int>(stacks.size());
    const auto shown = std::ranges::find(stacks, selected_, &Stack::productId);
    const int before = shown == stacks.end() ? -1 : static_cast<int>(shown - stacks.begin());
    const int now = std::clamp(before + step, -1, count - 1);
    const Stack chosen = now < 0 ? Stack() : stacks[static_cast<size_t>(now)];
    selected_ = chosen.productId;

    selectedItemView_->SetItem(selected_, chosen.count);
    description_->SetText(now >= 0 ? GovernorTexts::ToolDescription(selected_)
                                   : T(count ? "Governor/Tool/Choose" : "Governor/Tool/None"));
    prevButton_->SetInteractable(now > 0);
    nextButton_->SetInteractable(now < count - 1);
    noItemIndicator_->SetActive(count == 0);
    activateButton_->DisableConfirmation = now < 0 || !AsksFirst(selected_);
    activateButton_->SetInteractable(CanApply(*target, selected_) && now >= 0);
}

void GovernorToolPreview::Use() {
    GameMetaStateEntity* const target = target_.Get();
    if (!target || !ContextsExt::AreTransactionsPossible(Contexts::sharedInstance())) return;
    GameMetaStateEntity* oldest = nullptr;
    const auto isChosen = [this](const std::string& id) { return id == selected_; };
    ForEachTool(*target, isChosen, [&](GameMetaStateEntity& item) {
        if (item.hasItemLinkRuntime()) return;
        if (!oldest || item.itemId().Value < oldest->itemId().Value) oldest = &item;
    });
    if (oldest) Apply(*target, traitId_, *oldest);
    SelectionChanged(0);
}

/// Rolls a trait again, or all of them.
class GovernorTraitRerollPreview final : public GovernorToolPreview {
private:
    bool IsTool(const std::string& id) const override { return TxProductIdExt::IsTraitRerollItem(id); }
    bool CanApply(const GameMetaStateEntity&, const std::string&) override { return true; }
    bool AsksFirst(const std::string& id) const override {
        return id.find(TxProductIdExt::ALL_TRAIT_REROLL) != std::string::npos;
    }
    void Apply(GameMetaStateEntity& target, const std::string& traitId, GameMetaStateEntity& item) override {
        const float before = GovernorTools::GetTraitRoll(target, traitId);
        GovernorTools::ApplyRerollTraitItem(Meta(), target, traitId, &item);
        const float after = GovernorTools::GetTraitRoll(target, traitId);
        if (before <= 0 || after >= before) return;
        Analytics::Parameters parameters = AnalyticsParameters::CreateStateParams(Contexts::sharedInstance());
        parameters["LossRatio"] = std::nearbyint(double{after} / before * 100) / 100;
        Analytics::LogEvent("Gov_RollDown", parameters);
    }
};

/// Takes a trait away. After a hammer that was not gentle, only gentle ones are borne.
class GovernorTraitRemovePreview final : public GovernorToolPreview {
private:
    bool IsTool(const std::string& id) const override { return TxProductIdExt::IsTraitRemoveItem(id); }
    bool CanApply(const GameMetaStateEntity& target, const std::string& id) override {
        const bool aches = !id.empty() && !TxProductIdExt::IsGentleHammer(id) &&
                           ItemsAppliedExt::GetAppliedUngentleRemoves(target) > 0;
        headacheIndicator_->SetActive(aches);
        return !aches && target.governorTraits().GetTier() > 0;
    }
    bool AsksFirst(const std::string&) const override { return true; }
    void Apply(GameMetaStateEntity& target, const std::string& traitId, GameMetaStateEntity& item) override {
        GovernorTools::ApplyRemoveTraitItem(Meta(), target, traitId, &item);
    }

    engine::Ref<engine::SceneObject> headacheIndicator_{this, "headache"};
};

const engine::Registered<GovernorToolCard> kGovernorToolCard{"GovernorToolCard"};
const engine::Registered<GovernorTraitRerollPreview> kGovernorTraitRerollPreview{"GovernorTraitRerollPreview"};
const engine::Registered<GovernorTraitRemovePreview> kGovernorTraitRemovePreview{"GovernorTraitRemovePreview"};

}  // namespace game
