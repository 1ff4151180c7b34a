#include "game/screens/governors/GovernorTraitLines.h"

#include <algorithm>

#include "engine/ui/Registered.h"
#include "game/content/Advancement.h"
#include "game/content/BalanceTools.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/rules/governors/GovernorClassExt.h"
#include "game/rules/governors/GovernorRules.h"
#include "game/rules/governors/GovernorViewContextExt.h"
#include "game/rules/governors/MergeSelection.h"
#include "game/rules/governors/PossibleGovernorActions.h"
#include "game/screens/governors/GovernorAssetProvider.h"
#include "game/screens/governors/GovernorFilters.h"
#include "game/screens/governors/GovernorTexts.h"
#include "game/widgets/Res.h"
#include "game/widgets/ScrollViewExt.h"

namespace game {
namespace {

using NumberExt::ToIdleNumShort;
using ViewMode = GovernorItemView::ViewMode;

std::string Times(double value) { return "x" + ToIdleNumShort(value); }

bool CanUpgrade(GameMetaStateEntity& governor, const std::string& traitId) {
    return PossibleGovernorActionsCacheExt::IsGovernorTraitUpgradable(Contexts::sharedInstance(), governor, traitId) >
           1;
}

engine::Color DegreeColor(int degree) {
    return GovernorAssetProvider::Instance()->TraitColors.at(static_cast<size_t>(degree));
}

}  // namespace

double GovernorLevelMultiplier(const GameMetaStateEntity& governor) {
    return AtLevel(BalanceTools::Data().GovernorTraitLevelScale, governor.hasLevel() ? governor.level().Data : 1);
}

double TraitValue::DegreeMultiplier() const { return BalanceTools::GovernorTraitDegreeToMultiplier(degree); }

// The chosen trait

void GovernorExpandedBottomInfoTraitLineView::OnCreated() {
    for (engine::Toggle* button : Buttons()) {
        Listen(button->Changed(), [this, button](bool isOn) {
            for (engine::Toggle* other : Buttons())
                if (isOn && other != button) other->SetOnSilently(false);
            ShowPreviews();
            if (isOn) StartRoutine(BringIntoView());
        });
    }
}

/// The button that a preview ends with is seen without scrolling, also in low windows.
engine::Routine GovernorExpandedBottomInfoTraitLineView::BringIntoView() {
    co_await engine::NextFrame();
    auto* const list = Object().GetInParents<engine::ScrollView>();
    if (!list) co_return;
    engine::Layout::RebuildDirty();
    if (!ScrollViewExt::IsChildFullyVisible(*list, Transform())) ScrollViewExt::CenterOnItem(*list, Transform(), 0.25f);
}

void GovernorExpandedBottomInfoTraitLineView::SetData(ViewMode mode, GameMetaStateEntity& governor,
                                                      const TraitValue& trait) {
    ShowValue(trait);
    // One merge at a time: donors are looked at, not improved.
    actions_->SetActive(mode != ViewMode::TraitAddMerge && mode != ViewMode::TraitUpgradeMerge);
    const bool isOwned = !governor.hasGovernorEphemeral();
    const bool canRise = trait.degree < BalanceData::GOV_TRAIT_MAX_DEGREE;
    upgradeButton_->SetInteractable(isOwned && canRise);
    if (!canRise) upgradeButton_->SetOnSilently(false);
    rerollButton_->SetInteractable(isOwned);
    removeButton_->SetInteractable(isOwned);
    canUpgrade_->SetActive(CanUpgrade(governor, trait.id));
    canReroll_->SetActive(isOwned && HasToolFor(governor, TxProductIdExt::IsTraitRerollItem));
    canRemove_->SetActive(isOwned && HasToolFor(governor, TxProductIdExt::IsTraitRemoveItem));

    const std::string now = std::to_string(governor.creationIndex()) + trait.id;
    if (now != std::exchange(shown_, now)) {
        for (engine::Toggle* button : Buttons()) button->SetOnSilently(false);
    }
    upgradePreview_->SetData(&governor, trait.id);
    rerollPreview_->SetData(&governor, trait.id);
    removePreview_->SetData(&governor, trait.id);
    ShowPreviews();
}

void GovernorExpandedBottomInfoTraitLineView::ShowValue(const TraitValue& trait) {
    const GovernorTrait& definition = BalanceTools::Data().GovernorTraits.at(trait.id);
    name_->SetText(GovernorTraitExt::GetTraitName(trait.id) + " (" + GovernorClassExt::GetTraitClassName(trait.id) +
                   ")");
    text_->SetText(GovernorTraitExt::TraitIdToDesc(trait.id));
    baseVal_->SetText(Format("{0} <nobr><color=#AAAAAA><size=-2>[{1:N2} - {2:N2}]", Times(trait.roll),
                             definition.GetMin(), definition.GetMax()));
    levelVal_->SetText(Times(trait.levelMultiplier));
    degreeHead_->SetText(GovernorTexts::DegreeName(trait.degree));
    degreeVal_->SetText(Format("x{0}", trait.DegreeMultiplier()));
    for (engine::Label* label : {name_.Get(), degreeHead_.Get(), degreeVal_.Get()})
        label->SetColor(DegreeColor(trait.degree));
    for (engine::Label* label : {totalVal_.Get(), rolledVal_.Get()}) label->SetText(Times(trait.Total()));
}

void GovernorExpandedBottomInfoTraitLineView::ShowPreviews() {
    const bool upgrades = upgradeButton_->IsOn(), rerolls = rerollButton_->IsOn(), removes = removeButton_->IsOn();
    upgradePreview_->Object().SetActive(upgrades);
    rerollPreview_->Object().SetActive(rerolls);
    removePreview_->Object().SetActive(removes);
    info_->SetActive(!upgrades && !rerolls && !removes);
}

// A line

void GovernorExpandedSideInfoTraitLineView::SetData(GameMetaStateEntity& governor, const TraitValue& trait) {
    governor_ = &governor;
    trait_ = trait;
    const bool isNew = trait.id.empty();
    text_->SetText(isNew ? T("Governor/Trait/Add") : GovernorTraitExt::GetTraitName(trait.id));
    degree_->Object().SetActive(!isNew);
    degree_->SetText(GovernorTexts::DegreeName(trait.degree));
    degree_->SetColor(DegreeColor(trait.degree));
    value_->SetText(isNew ? "" : Times(trait.Total()));
    traitIcons_->SetData(governor, trait.id, trait.degree);
    RefreshMergeState();
}

void GovernorExpandedSideInfoTraitLineView::RefreshMergeState() {
    if (!governor_) return;
    upgradableArrow_->SetActive(!trait_.id.empty() && CanUpgrade(*governor_, trait_.id));
    GameMetaStateEntity* const target = GovernorViewContextExt::GetTargetGovernor();
    const ViewMode mode = GovernorViewContextExt::GetMode();
    strikeoutLine_->SetActive(mode == ViewMode::TraitAddMerge &&
                              !GovernorTraitAddMergePreselectExt::IsTraitPossibleForGovUpgradeMerging(
                                  *Contexts::sharedInstance().gameMetaState, target, trait_.id));

    const int* const wanted =
        target && target->hasGovernorTraits() ? target->governorTraits().Degree.Find(trait_.id) : nullptr;
    const bool isPale = mode == ViewMode::TraitUpgradeMerge && (!wanted || *wanted != trait_.degree);
    for (engine::Label* label : {text_.Get(), value_.Get()}) label->SetAlpha(isPale ? 0.5f : 1);
}

// All of them

void GovernorExpandedSideInfoView::OnCreated() {
    lines_.OnMade = [this](Line& line) {
        line.Keep(line.Choice().Changed().Subscribe([this, &line](bool isOn) { Select(isOn ? &line : nullptr); }));
    };
}

void GovernorExpandedSideInfoView::SetData(ViewMode mode, GameMetaStateEntity* governor) {
    const Line* const chosen = SelectedTraitLineView();
    const bool staysChosen = chosen && governor_ == governor;
    const std::string before = chosen ? chosen->Trait().id : "";
    governor_ = governor;
    mode_ = mode;
    if (!governor || !governor->hasGovernorTraits()) return;

    UpdateHeader(*governor);
    lines_.Show(TraitsOf(*governor),
                [governor](Line& line, const TraitValue& trait) { line.SetData(*governor, trait); });
    const std::string wanted = staysChosen ? before : WantedTrait();
    const bool takesFirst = !staysChosen && wanted.empty();
    Line* next = takesFirst ? &lines_.At(0) : nullptr;
    for (size_t i = 0; i < lines_.Count() && !next; ++i) {
        if (lines_.At(i).Trait().id == wanted) next = &lines_.At(i);
    }
    // The chosen trait has just been taken away.
    Select(next || !staysChosen ? next : &lines_.At(0));
}

std::vector<TraitValue> GovernorExpandedSideInfoView::TraitsOf(const GameMetaStateEntity& governor) const {
    const GovernorTraits& traits = governor.governorTraits();
    const double multiplier = GovernorLevelMultiplier(governor);
    std::vector<TraitValue> values;
    for (const auto& [id, degree] : TraitsByDegree(traits)) {
        values.push_back({id, traits.Roll.at(id), degree, multiplier});
    }
    const bool canGrow = traits.GetTier() < BalanceData::GOV_MAX_TIER && !governor.hasGovernorEphemeral();
    if (canGrow && GovernorViewContextExt::GetMode() == ViewMode::Normal) values.emplace_back();
    return values;
}

std::string GovernorExpandedSideInfoView::WantedTrait() const {
    const std::string target = GovernorViewContextExt::GetTargetTrait();
    if (!target.empty()) return target;
    const auto* filters = Object().GetInParents<GovernorFilterView>();
    const std::vector<std::string> sorting = filters ? filters->GetTraitsForSorting() : std::vector<std::string>();
    return sorting.empty() ? "" : sorting.front();
}

void GovernorExpandedSideInfoView::Select(Line* chosen) {
    for (size_t i = 0; i < lines_.Count(); ++i) {
        Line& line = lines_.At(i);
        line.toggle_->SetOnSilently(&line == chosen);
        line.card_->SetVariant(&line == chosen ? "selected" : "");
    }
    details_->Object().SetActive(false);
    addTrait_->Object().SetActive(false);
    if (chosen && governor_) {
        const bool isNew = chosen->Trait().id.empty();
        if (!isNew) details_->SetData(mode_, *governor_, chosen->Trait());
        if (isNew) addTrait_->SetData(governor_.Get());
        engine::SceneObject& details = isNew ? addTrait_->Object() : details_->Object();
        engine::SceneObject* const place = place_ ? place_.Get() : &chosen->Object();
        if (details.Parent() != place) details.SetParent(place, engine::SceneObject::Keep::LocalPlacement);
        details.SetActive(true);
    }
    OnSelectionChanged.Raise();
}

void GovernorExpandedSideInfoView::ShowDetailsIn(engine::SceneObject* place) {
    place_ = place;
    Select(ChosenLine());
}

GovernorExpandedSideInfoView::Line* GovernorExpandedSideInfoView::ChosenLine() {
    for (size_t i = 0; i < lines_.Count(); ++i)
        if (lines_.At(i).Choice().IsOn()) return &lines_.At(i);
    return nullptr;
}

std::string GovernorExpandedSideInfoView::SelectedTraitId() {
    const Line* const line = SelectedTraitLineView();
    return line ? line->Trait().id : "";
}

void GovernorExpandedSideInfoView::RefreshMergeState() {
    for (size_t i = 0; i < lines_.Count(); ++i) lines_.At(i).RefreshMergeState();
}

void GovernorExpandedSideInfoView::UpdateHeader(const GameMetaStateEntity& governor) {
    const GovernorClass kind = TxProductIdExt::GetGovernorClass(governor.txProductId().Data);
    std::string text = T("Governor/DescHeadline", Res::ResTypeToRichText(GovernorClassExt::ClassToResource(kind)) +
                                                      GovernorClassExt::GetClassName(kind)) +
                       Format("<br>{0} {1} (x{2})", T("Label/Level"), governor.hasLevel() ? governor.level().Data : 1,
                              ToIdleNumShort(GovernorLevelMultiplier(governor)));
    if (governor.hasGovernorEphemeral())
        text += " <style=missingresource><size=-1>" + T("Governor/DescHeadlineIsEphemeral");
    header_->SetText(text);
}

const engine::Registered<GovernorExpandedBottomInfoTraitLineView> kDetails{"GovernorExpandedBottomInfoTraitLineView"};
const engine::Registered<GovernorExpandedSideInfoTraitLineView> kLine{"GovernorExpandedSideInfoTraitLineView"};
const engine::Registered<GovernorExpandedSideInfoView> kSide{"GovernorExpandedSideInfoView"};

}  // namespace game
