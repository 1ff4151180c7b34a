#pragma once
#include <string>

#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Selectable.h"
#include "game/screens/stash/ItemFaces.h"
#include "game/widgets/EntityTimeRemainingView.h"

namespace game {

/// What the small and the open card of an item have in common.
class ItemCardView : public engine::View {
public:
    void SetFace(const ItemFace& face, const std::string& tier);
    /// Told from two on.
    void SetStackSize(int size);
    /// None without a boost that runs.
    void SetTimer(GameEntity* boost);

private:
    using Text = engine::Ref<engine::Label>;

    engine::Ref<engine::Box> box_{this}, strip_{this, "strip"}, ring_{this, "ring"};
    engine::Ref<engine::Picture> picture_{this, "picture"}, emblem_{this, "emblem"}, ringEmblem_{this, "ring/icon"};
    Text name_{this, "name"}, value_{this, "value"}, number_{this, "count/number"};
    engine::Ref<engine::SceneObject> count_{this, "count"};
    engine::Ref<EntityTimeRemainingView> timer_{this, "timer", engine::kOptional};
};

/// The card of an opened item, with what is told of it and a button.
class OpenItemView final : public ItemCardView {
public:
    void OnCreated() override {
        Listen(action_->Clicked(), [this] { action_->ShowAnew(); });  // with the next item of its kind
    }
    void SetDetails(const ItemDetails& details);
    void SetAction(std::string_view text, bool works);
    engine::Event<>& Used() { return action_->Clicked(); }
    /// Not behind them, where a list would hide it.
    void PutButtonBeforeOdds(bool isBefore);

private:
    engine::Ref<engine::Label> description_{this, "description"}, oddsLeft_{this, "odds/left"};
    engine::Ref<engine::Label> oddsRight_{this, "odds/right"}, actionText_{this, "action/label"};
    engine::Ref<engine::SceneObject> odds_{this, "odds"};
    engine::Ref<engine::Button> action_{this, "action"};
};

/// An item that can be bought, that the player holds or that falls out of a chest: a small card, or an open one.
class InventoryItemView final : public engine::View {
public:
    /// A product that no content knows, or none, leaves an empty place. The version is that of a chest's generation.
    void SetItemType(const std::string& productId, int productVersion);
    /// Empty for an empty place.
    const std::string& ProductId() const { return productId_; }
    int ProductVersion() const { return productVersion_; }

    void SetStackSize(int size);
    int GetStackSize() const { return stackSize_; }
    /// The boost of a booster that runs.
    void SetRuntimeItemLink(GameEntity* boost);

    void SetOpen(bool isOpen);
    /// The open card, made when it is first asked for.
    OpenItemView& Open();
    /// The open card's button.
    engine::Event<> Used;

private:
    const ItemInfo* Info() const;
    void FillOpen();
    engine::Routine BringIntoView();

    engine::Ref<ItemCardView> card_{this, "card"};
    engine::Ref<engine::SceneObject> emptyView_{this, "empty"};
    engine::Handle<OpenItemView> open_;
    EntityRef<GameEntity> boost_;
    std::string productId_;
    int productVersion_ = LATEST_SHOP_ITEM_VERSION, stackSize_ = 1;
};

}  // namespace game
