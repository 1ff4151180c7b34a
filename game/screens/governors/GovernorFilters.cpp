#include "game/screens/governors/GovernorFilters.h"

#include <array>
#include <bitset>
#include <map>
#include <set>

#include "engine/ui/Registered.h"
#include "game/content/BalanceTools.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/Contexts.h"
#include "game/entities/GameEventsContext.h"
#include "game/lib/BuildingTypeTools.h"
#include "game/lib/Text.h"
#include "game/screens/governors/GovernorAssetProvider.h"
#include "game/screens/governors/GovernorTexts.h"

namespace game {
namespace {

Governors Where(const Governors& source, const auto& passes) {
    Governors governors;
    std::ranges::copy_if(source, std::back_inserter(governors),
                         [&](const GameMetaStateEntity* governor) { return passes(*governor); });
    return governors;
}

/// In the order of their names.
template <class Keys, class NameOf>
std::vector<typename Keys::value_type> Sorted(const Keys& keys, const NameOf& nameOf) {
    std::vector<typename Keys::value_type> sorted(keys.begin(), keys.end());
    std::ranges::stable_sort(sorted, {}, nameOf);
    return sorted;
}

std::string WithCount(const std::string& name, auto count) { return Format("{0} [{1}]", name, count); }

}  // namespace

Governors GovernorsOfThePlayer() {
    const auto owned =
        Contexts::sharedInstance()
            .gameMetaState
            ->GetGroup(GameMetaStateMatcher::AllOf(GameMetaStateMatcher::ItemId, GameMetaStateMatcher::GovernorTraits))
            ->GetEntities();
    return Where(Governors(owned.begin(), owned.end()), [](const GameMetaStateEntity& governor) {
        return !governor.isItemConsumed() || governor.hasItemLinkRuntime();
    });
}

// The chain

Governors GovernorFilterStepBase::GetSourceList() const {
    return previousStep_ ? previousStep_->FilteredGovernors() : GovernorsOfThePlayer();
}

void GovernorFilterStepBase::Join(GovernorFilterStepBase& previousStep, GovernorFilterStepBase& lastStep) {
    previousStep_ = &previousStep;
    lastStep_ = &lastStep;
    Listen(previousStep.OnFilterChanged, [this] { OnFilterChanged.Raise(); });
}

void GovernorFilterSelector::Join(GovernorFilterStepBase& previousStep, GovernorFilterStepBase& lastStep) {
    // What is on offer changes before the steps behind this one filter by it.
    Listen(previousStep.OnFilterChanged, [this] {
        dirty_ = true;
        RefreshIfDirty();
    });
    GovernorFilterStepBase::Join(previousStep, lastStep);
    Listen(lastStep.OnFilterChanged, [this] { dirty_ = true; });
}

void GovernorFilterSelector::RefreshIfDirty() {
    if (!LastStep() || !Object().IsActive() || !std::exchange(dirty_, false)) return;
    Refresh();
}

void GovernorFilterView::OnCreated() {
    GovernorFilterStepBase* previous = list_.Get();
    for (const auto& step : steps_) {
        step->Join(*previous, LastFilterStep());
        previous = step.Get();
    }
    Keep(Contexts::sharedInstance()
             .gameEvents->GetGroup(GameEventsMatcher::GameLoadedEvent)
             ->Listen(GroupEvent::Added, [this] { ClearFilters(); }));
}

GovernorFilterStepBase& GovernorFilterView::LastFilterStep() const {
    return steps_.empty() ? *list_ : *steps_[steps_.size() - 1];
}

void GovernorFilterView::ClearFilters() {
    for (auto* step = &LastFilterStep(); step; step = step->PreviousStep()) step->ClearFilter();
}

std::vector<std::string> GovernorFilterView::GetTraitsForSorting() const {
    for (auto* step = &LastFilterStep(); step; step = step->PreviousStep())
        if (auto* traits = dynamic_cast<GovernorTraitFilterSelector*>(step)) return traits->WhitelistedTraits();
    return {};
}

// Traits

Governors GovernorTraitFilterSelector::FilteredGovernors() {
    const Governors source = GetSourceList();
    whitelistedTraits_ = Selected();
    if (whitelistedTraits_.empty()) return source;
    return Where(source, [this](const GameMetaStateEntity& governor) {
        return std::ranges::any_of(whitelistedTraits_, [&](const std::string& id) {
            return governor.governorTraits().Degree.contains(id);
        });
    });
}

void GovernorTraitFilterSelector::ShowEntries() {
    std::set<std::string> found;
    for (const GameMetaStateEntity* governor : GetSourceList())
        for (const auto& [id, degree] : governor->governorTraits().Degree) found.insert(id);
    const Governors left = LastStep()->FilteredGovernors();
    HideAll();
    for (const std::string& id : Sorted(found, GovernorTraitExt::GetTraitName)) {
        const auto count = std::ranges::count_if(
            left, [&id](const GameMetaStateEntity* governor) { return governor->governorTraits().Degree.contains(id); });
        ShowEntry(id, WithCount(GovernorTraitExt::GetTraitName(id), count));
    }
}

// Locked ones and classes

/// Everything that is chosen must hold, so two classes leave nobody.
class GovernorClassAndLockFilterSelector final : public GovernorFilterSelector {
public:
    void OnCreated() override {
        for (const auto& toggle : toggles_) Listen(toggle->Changed(), [this](bool) { OnFilterChanged.Raise(); });
    }
    Governors FilteredGovernors() override {
        return Where(GetSourceList(), [this](const GameMetaStateEntity& governor) {
            const auto kind = static_cast<size_t>(TxProductIdExt::GetGovernorClass(governor.txProductId().Data));
            for (size_t i = 0; i < toggles_.size(); ++i) {
                const bool holds = i == 0 ? governor.isLockMark() : kind == i - 1;
                if (toggles_[i]->IsOn() && !holds) return false;
            }
            return true;
        });
    }
    void ClearFilter() override {
        for (const auto& toggle : toggles_) toggle->SetOn(false);
    }

private:
    void Refresh() override {}

    engine::RefList<engine::Toggle> toggles_{this, "choices"};  // locked, food, material, science
};

// Tiers

/// All are chosen at first, and none that is not passes.
class GovernorTierFilterSelector final : public GovernorFilterSelector {
public:
    void OnCreated() override {
        for (const auto& entry : entries_)
            Listen(entry->toggle->Changed(), [this](bool) { OnFilterChanged.Raise(); });
    }
    Governors FilteredGovernors() override {
        return Where(GetSourceList(), [this](const GameMetaStateEntity& governor) {
            const auto tier = static_cast<size_t>(governor.governorTraits().GetTier());
            return tier < entries_.size() && entries_[tier]->toggle->IsOn();
        });
    }
    void ClearFilter() override {
        for (const auto& entry : entries_) entry->toggle->SetOn(true);
    }

private:
    void Refresh() override {
        const Governors left = LastStep()->FilteredGovernors();
        for (size_t tier = 0; tier < entries_.size(); ++tier) {
            entries_[tier]->label->SetText(
                std::to_string(std::ranges::count_if(left, [tier](const GameMetaStateEntity* governor) {
                    return governor->governorTraits().GetTier() == static_cast<int>(tier);
                })));
        }
    }

    engine::RefList<GovernorFilterEntry> entries_{this, "choices"};
};

// Degrees

/// With a chosen trait its degree counts, else that of any trait.
class GovernorTraitDegreeFilterSelector final : public GovernorEntrySelector<int> {
public:
    Governors FilteredGovernors() override {
        const std::vector<int> degrees = Selected();
        const Governors source = GetSourceList();
        if (degrees.empty()) return source;
        const std::string trait = ChosenTrait();
        return Where(source, [&](const GameMetaStateEntity& governor) {
            return std::ranges::any_of(degrees, [&](int degree) { return HasDegree(governor, trait, degree); });
        });
    }

private:
    /// The step before must have filtered already.
    std::string ChosenTrait() const {
        const auto* traits = dynamic_cast<const GovernorTraitFilterSelector*>(PreviousStep());
        return traits && !traits->WhitelistedTraits().empty() ? traits->WhitelistedTraits().front() : "";
    }
    static bool HasDegree(const GameMetaStateEntity& governor, const std::string& trait, int degree) {
        const auto& degrees = governor.governorTraits().Degree;
        if (!trait.empty()) return degrees.ValueOr(trait, -1) == degree;
        return std::ranges::any_of(degrees, [degree](const auto& one) { return one.second == degree; });
    }
    void ShowEntries() override {
        const Governors source = GetSourceList();
        const std::string trait = ChosenTrait();
        std::set<int> found;
        for (const GameMetaStateEntity* governor : source)
            for (const auto& [id, degree] : governor->governorTraits().Degree) found.insert(degree);
        HideAll();
        for (const int degree : found) {
            const auto count = std::ranges::count_if(
                source, [&](const GameMetaStateEntity* governor) { return HasDegree(*governor, trait, degree); });
            ShowEntry(degree, WithCount(GovernorTexts::DegreeName(degree), count));
            GetEntry(degree).label->SetColor(
                GovernorAssetProvider::Instance()->TraitColors.at(static_cast<size_t>(degree)));
        }
    }
};

// Buildings

/// Governors whose traits together act on all chosen buildings.
class GovernorBuildingFilterSelector final : public GovernorEntrySelector<BuildingType> {
public:
    Governors FilteredGovernors() override {
        Set wanted;
        for (const BuildingType type : Selected()) wanted.set(static_cast<size_t>(type));
        const Governors source = GetSourceList();
        if (wanted.none()) return source;
        Reach reach;
        return Where(source, [&](const GameMetaStateEntity& governor) {
            return (reach.Of(governor) & wanted) == wanted;
        });
    }

private:
    using Set = std::bitset<static_cast<size_t>(BuildingType::Count)>;

    /// What governors act on. Each trait is looked up once.
    class Reach {
    public:
        Set Of(const GameMetaStateEntity& governor) {
            Set buildings;
            for (const auto& [id, degree] : governor.governorTraits().Degree) buildings |= Of(id);
            return buildings;
        }

    private:
        const Set& Of(const std::string& traitId) {
            const auto [found, isNew] = traits_.try_emplace(traitId);
            if (isNew) {
                for (const BuildingType type : BalanceTools::Data().GovernorTraits.at(traitId).AffectedBuildings())
                    found->second.set(static_cast<size_t>(type));
            }
            return found->second;
        }
        std::map<std::string, Set> traits_;
    };

    void ShowEntries() override {
        Reach reach;
        Set found;
        for (const GameMetaStateEntity* governor : GetSourceList()) found |= reach.Of(*governor);
        std::array<int, Set().size()> counts{};
        for (const GameMetaStateEntity* governor : LastStep()->FilteredGovernors()) {
            const Set buildings = reach.Of(*governor);
            for (size_t i = 0; i < buildings.size(); ++i) counts[i] += buildings[i];
        }
        std::vector<BuildingType> types;
        for (size_t i = 0; i < found.size(); ++i)
            if (found[i]) types.push_back(static_cast<BuildingType>(i));
        const auto nameOf = [](BuildingType type) { return BuildingTypeTools::GetName(type); };
        HideAll();
        for (const BuildingType type : Sorted(types, nameOf))
            ShowEntry(type, WithCount(nameOf(type), counts[static_cast<size_t>(type)]));
    }
};

const engine::Registered<GovernorFilterView> kGovernorFilterView{"GovernorFilterView"};
const engine::Registered<GovernorFilterEntry> kGovernorFilterEntry{"GovernorFilterEntry"};
const engine::Registered<GovernorClassAndLockFilterSelector> kClassStep{"GovernorClassAndLockFilterSelector"};
const engine::Registered<GovernorTierFilterSelector> kTierStep{"GovernorTierFilterSelector"};
const engine::Registered<GovernorTraitFilterSelector> kTraitStep{"GovernorTraitFilterSelector"};
const engine::Registered<GovernorTraitDegreeFilterSelector> kDegreeStep{"GovernorTraitDegreeFilterSelector"};
const engine::Registered<GovernorBuildingFilterSelector> kBuildingStep{"GovernorBuildingFilterSelector"};

}  // namespace game
