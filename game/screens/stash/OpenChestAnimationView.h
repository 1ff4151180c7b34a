#pragma once
#include <string>
#include <vector>

#include "engine/tween/Tween.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Selectable.h"
#include "game/screens/stash/InventoryItemView.h"

namespace game {

class GameMetaStateEntity;

/// Shows what fell out of a chest, item by item and page by page. All of it is the player's already, so nothing is lost
/// when the view closes early.
class OpenChestAnimationView final : public engine::View {
public:
    /// The chest comes flying from there.
    void ShowChestAnimation(engine::Vector3 startPosition, const GameMetaStateEntity& chest,
                            const std::vector<GameMetaStateEntity*>& items);
    bool IsOpen() const { return background_->IsActiveSelf(); }
    void Close();

    void OnCreated() override;
    void OnFrame() override { Fit(); }
    void OnDisabled() override { Close(); }

private:
    /// Identical items, which share a slot.
    struct Stack {
        std::string productId;
        int count = 0;
    };

    engine::Routine DoShowChestAnimation(engine::Vector3 startPosition);
    engine::Routine RevealPage(size_t page);
    /// The page's cards, in the order in which they fall out. Answers how many there are.
    size_t LayOut(size_t page);
    InventoryItemView& CardAt(size_t index);
    engine::Sequence Throw(InventoryItemView& card, bool isLastOfItsSlot);
    void OkPressed();
    /// Takes the cards away.
    void Clean();
    /// In a wide window the chest stands beside the items.
    void Fit();

    engine::Ref<engine::SceneObject> background_{this, "background"}, cardTemplate_{this, "card"};
    engine::Ref<engine::CanvasGroup> ground_{this, "background"};
    engine::RefList<engine::SceneObject> viewSlots_{this, "slots"};
    engine::Ref<engine::RectTransform> head_{this, "head"}, body_{this, "body"}, foot_{this, "foot"};
    engine::Ref<engine::Picture> chest_{this, "chest"};
    engine::Ref<engine::Label> title_{this, "title"};
    engine::Ref<engine::Button> tapcatcher_{this, "tapcatcher"}, okButton_{this, "ok"};

    std::vector<Stack> stacks_;
    std::vector<engine::Handle<InventoryItemView>> itemCards_;  // used again for the next page and the next chest
    std::vector<engine::Sequence> tweens_;
    engine::Vector2 fitted_;  // the size for which everything has its place
    bool skipCurrent_ = false, waitingForNextPage_ = false;
};

}  // namespace game
