#pragma once
#include <algorithm>
#include <functional>
#include <string>
#include <vector>

#include "engine/ui/Label.h"
#include "engine/ui/Template.h"
#include "engine/ui/Toggle.h"
#include "game/entities/GameMetaStateContext.h"

namespace game {

using Governors = std::vector<GameMetaStateEntity*>;

/// All governors that the player has, in the order in which he got them.
Governors GovernorsOfThePlayer();

/// One step of a chain that narrows the list of governors: it takes what the step before it lets through. The list on
/// the screen is the first step, and shows what the last one lets through.
class GovernorFilterStepBase : public engine::View {
public:
    /// Raised by this step and all after it whenever the step lets others through.
    engine::Event<> OnFilterChanged;

    virtual Governors FilteredGovernors() = 0;
    /// Chooses nothing, so that everybody passes.
    virtual void ClearFilter() = 0;
    Governors GetSourceList() const;

    GovernorFilterStepBase* PreviousStep() const { return previousStep_; }
    /// Once, when the chain is put together.
    virtual void Join(GovernorFilterStepBase& previousStep, GovernorFilterStepBase& lastStep);

protected:
    GovernorFilterStepBase* LastStep() const { return lastStep_; }

private:
    GovernorFilterStepBase *previousStep_ = nullptr, *lastStep_ = nullptr;
};

/// The chain: the list on the own object, then the steps in "filters", in their order.
class GovernorFilterView final : public engine::View {
public:
    GovernorFilterStepBase& LastFilterStep() const;
    void ClearFilters();
    /// Those that the player has chosen, in the order in which they are offered.
    std::vector<std::string> GetTraitsForSorting() const;

    void OnCreated() override;

private:
    engine::Ref<GovernorFilterStepBase> list_{this};
    engine::RefList<GovernorFilterStepBase> steps_{this, "filters"};
};

/// Something that can be chosen, with the number of governors that it would leave.
class GovernorFilterEntry final : public engine::View {
public:
    engine::Ref<engine::Toggle> toggle{this};
    engine::Ref<engine::Label> label{this, "label"};
};

/// A step that shows the player what there is to choose from. It is brought up to date while it can be seen.
class GovernorFilterSelector : public GovernorFilterStepBase {
public:
    void Join(GovernorFilterStepBase& previousStep, GovernorFilterStepBase& lastStep) override;
    void OnEnabled() override { dirty_ = true; }
    void OnFrame() override { RefreshIfDirty(); }

protected:
    virtual void Refresh() = 0;
    void RefreshIfDirty();

private:
    bool dirty_ = true;
};

/// A step with an entry for everything that is found among the governors who reach it. An entry keeps its place and
/// whether it is chosen, also while nobody has it; then it does not count.
template <class Key>
class GovernorEntrySelector : public GovernorFilterSelector {
public:
    void ClearFilter() override {
        // Those who listen may bring entries.
        for (const Item& item : std::vector(items_)) item.entry->toggle->SetOn(false);
    }

protected:
    virtual void ShowEntries() = 0;

    std::vector<Key> Selected() const {
        std::vector<Key> keys;
        for (const Item& item : items_)
            if (item.entry->Object().IsActiveSelf() && item.entry->toggle->IsOn()) keys.push_back(item.key);
        return keys;
    }
    void HideAll() {
        pattern_->Object().SetActive(false);
        for (const Item& item : items_) item.entry->Object().SetActive(false);
    }
    void ShowEntry(const Key& key, const std::string& text) {
        GovernorFilterEntry& entry = GetEntry(key);
        entry.Object().SetActive(true);
        entry.label->SetText(text);
    }
    GovernorFilterEntry& GetEntry(const Key& key) {
        const auto found = std::ranges::find(items_, key, &Item::key);
        if (found != items_.end()) return *found->entry;
        auto* entry = engine::Template::Copy(*pattern_);
        Listen(entry->toggle->Changed(), [this](bool) { OnFilterChanged.Raise(); });
        items_.push_back({key, entry});
        return *entry;
    }

private:
    /// A chosen one that has gone lets everybody pass who was kept out by it.
    void Refresh() override {
        const std::vector<Key> before = Selected();
        ShowEntries();
        if (Selected() != before) OnFilterChanged.Raise();
    }

    struct Item {
        Key key;
        GovernorFilterEntry* entry;
    };
    std::vector<Item> items_;
    engine::Ref<GovernorFilterEntry> pattern_{this, "entry"};
};

/// Governors with one of the chosen traits.
class GovernorTraitFilterSelector final : public GovernorEntrySelector<std::string> {
public:
    /// The chosen ones as of the last filtering.
    const std::vector<std::string>& WhitelistedTraits() const { return whitelistedTraits_; }
    Governors FilteredGovernors() override;

private:
    void ShowEntries() override;

    std::vector<std::string> whitelistedTraits_;
};

}  // namespace game
