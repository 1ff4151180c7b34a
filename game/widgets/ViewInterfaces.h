#pragma once
#include <string>

#include "game/lib/Enums.h"

// What UiController and the base of the views ask of classes that live elsewhere. A class derives from its interface
// beside its other base: `class ReallyClaimLandView final : public UiViewBehaviour, public ShowsCell`.

namespace game {

class GameEntity;
struct ResetGameEvent;

/// ReallyClaimLandView
class ShowsCell {
public:
    virtual void SetData(GameEntity& cell) = 0;

protected:
    ~ShowsCell() = default;
};

/// ClaimLandEffectPopupView
class QueuesCells {
public:
    virtual void Add(GameEntity& cell) = 0;

protected:
    ~QueuesCells() = default;
};

/// ReallyReplaceExistingBuildingView
class ShowsReplacement {
public:
    virtual void SetData(GameEntity& cell, BuildingType type) = 0;

protected:
    ~ShowsReplacement() = default;
};

/// GameResettedView
class ShowsReset {
public:
    virtual void SetDataBeforeShow(const ResetGameEvent& event) = 0;

protected:
    ~ShowsReset() = default;
};

/// FastForwardResultView
class ShowsFastForwardResult {
public:
    /// Takes the result that waits to be collected.
    virtual void SetData() = 0;
    /// Whether it waits for the answer to a question.
    virtual bool IsAsking() const = 0;

protected:
    ~ShowsFastForwardResult() = default;
};

/// CrashUiView
class ShowsMessage {
public:
    virtual void SetText(const std::string& message) = 0;

protected:
    ~ShowsMessage() = default;
};

/// SettingsView
class HasFAQ {
public:
    virtual void ShowFAQ() = 0;

protected:
    ~HasFAQ() = default;
};

/// ResourceProductionListView
class HasCategories {
public:
    virtual void ActivateCategory(ResourceType category) = 0;

protected:
    ~HasCategories() = default;
};

/// ShopAndStashView
enum class StashPage { Shop, Stash, Boosts };
class HasStashPages {
public:
    virtual void OpenPage(StashPage page) = 0;

protected:
    ~HasStashPages() = default;
};

/// TutorialHighlightController
class TutorialHighlight {
public:
    virtual bool IsHighLightingSomething() const = 0;
    /// Whether the player reads a message that waits for its OK.
    virtual bool IsBeingRead() const = 0;

protected:
    ~TutorialHighlight() = default;
};

}  // namespace game
