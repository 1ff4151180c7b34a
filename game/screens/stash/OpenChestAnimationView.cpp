#include "game/screens/stash/OpenChestAnimationView.h"

#include <algorithm>

#include "engine/audio/Audio.h"
#include "engine/time/Clock.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Template.h"
#include "game/content/TxProductIdExt.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/rules/stash/Items.h"

namespace game {

using engine::Ease;
using engine::Sequence;
using engine::Tween;
using engine::Vector2;
using engine::Vector3;

void OpenChestAnimationView::OnCreated() {
    Listen(tapcatcher_->Clicked(), [this] { skipCurrent_ = true; });
    Listen(okButton_->Clicked(), [this] { OkPressed(); });
}

void OpenChestAnimationView::ShowChestAnimation(Vector3 startPosition, const GameMetaStateEntity& chest,
                                                const std::vector<GameMetaStateEntity*>& items) {
    Close();
    const std::string& product = chest.txProductId().Data;
    if (const ItemInfo* const info = TransactionTools::FindItemInfo(product)) {
        const ItemFace face = FaceOf(*info, LATEST_SHOP_ITEM_VERSION);
        title_->SetText(face.headline);
        chest_->SetSprite(face.picture);
    }
    stacks_.clear();
    for (const GameMetaStateEntity* item : items) {
        const std::string id = GameMetaStateEntityExt::GetProductId(*item);
        const auto known = std::ranges::find(stacks_, id, &Stack::productId);
        ++(known == stacks_.end() ? stacks_.emplace_back(Stack{id}) : *known).count;
    }
    StartRoutine(DoShowChestAnimation(startPosition));
}

engine::Routine OpenChestAnimationView::DoShowChestAnimation(Vector3 startPosition) {
    foot_->Object().SetActive(false);
    background_->SetActive(true);
    ground_->SetAlpha(0);
    Tween::Fade(ground_.Get(), 1, 0.3f);
    co_await engine::Seconds(0.02f);  // everything has found its place by then

    engine::SceneObject* const chest = &chest_->Object();
    Tween::Kill(chest);
    chest->SetLocalScale({1, 1, 1});
    chest_->Transform().SetAnchoredPosition({});
    const Vector3 home = chest->Position();
    chest->SetPosition(startPosition);
    Tween::Move(chest, home, 0.8f);
    co_await engine::Seconds(0.3f);

    const size_t pages = (stacks_.size() + viewSlots_.size() - 1) / viewSlots_.size();
    for (size_t page = 0; page < pages; ++page) {
        const engine::RoutineId reveal = StartRoutine(RevealPage(page));
        co_await engine::Finished(reveal);
        foot_->Object().SetActive(true);
        waitingForNextPage_ = page + 1 < pages;
        if (!waitingForNextPage_) break;
        co_await engine::Until([this] { return !waitingForNextPage_; });
        foot_->Object().SetActive(false);
        Clean();
    }
}

size_t OpenChestAnimationView::LayOut(size_t page) {
    const size_t first = page * viewSlots_.size(), end = std::min(stacks_.size(), first + viewSlots_.size());
    size_t count = 0;
    for (size_t i = first; i < end; ++i) {
        for (int n = 0; n < stacks_[i].count; ++n) {
            InventoryItemView& card = CardAt(count++);
            card.Object().SetParent(viewSlots_[i - first], engine::SceneObject::Keep::LocalPlacement);
            card.SetItemType(stacks_[i].productId, LATEST_SHOP_ITEM_VERSION);
            card.SetStackSize(stacks_[i].count);
        }
    }
    return count;
}

InventoryItemView& OpenChestAnimationView::CardAt(size_t index) {
    while (itemCards_.size() <= index)
        itemCards_.emplace_back(engine::Template::Copy(*cardTemplate_)->Get<InventoryItemView>());
    return *itemCards_[index];
}

engine::Routine OpenChestAnimationView::RevealPage(size_t page) {
    const size_t count = LayOut(page);
    skipCurrent_ = false;
    engine::Audio::Play("openchest_open");
    for (size_t i = 0; i < count; ++i) {
        InventoryItemView& card = CardAt(i);
        const bool isLast = i + 1 == count || CardAt(i + 1).Object().Parent() != card.Object().Parent();
        const Sequence sequence = Throw(card, isLast);
        tweens_.push_back(sequence);
        engine::Audio::Play("openchest_gives_item");

        const double end = engine::Clock::Main().Time() + (isLast ? 0.67 : 0.2);
        co_await engine::Until([this, end] { return skipCurrent_ || engine::Clock::Main().Time() >= end; });
        if (std::exchange(skipCurrent_, false)) sequence.Speed(2);
    }
}

Sequence OpenChestAnimationView::Throw(InventoryItemView& card, bool isLastOfItsSlot) {
    engine::SceneObject* const object = &card.Object();
    auto* const group = object->Get<engine::CanvasGroup>();
    const ProductIdType type = TxProductIdExt::GetIdType(card.ProductId());
    const bool isRare = type == ProductIdType::PermaUpgrade || type == ProductIdType::LootChest;
    const int stackSize = card.GetStackSize();
    card.SetStackSize(1);
    object->Find("card/frame")->SetActive(isRare);
    group->SetAlpha(0);
    object->SetActive(true);
    object->Get<engine::RectTransform>()->SetAnchoredPosition({});
    const Vector3 home = object->LocalPosition();
    object->SetPosition(chest_->Object().Position());
    object->SetLocalScale({});
    if (isRare) engine::Audio::Play("openchest_rare_item");

    const Vector3 squash{0.1f, -0.1f, 0};
    Sequence sequence(this);
    sequence.Append(Tween::PunchScale(&chest_->Object(), squash, 0.1f))
        .Call([] { engine::Audio::Play("openchest_item"); })
        .Insert(0, Tween::Fade(group, 1, 0.25f).Ease(Ease::OutCirc))
        .Insert(0, Tween::Scale(object, {1, 1, 1}, 0.4f).Ease(Ease::OutCirc))
        .Insert(0, Tween::MoveLocal(object, home, 1).Ease(Ease::OutCirc))
        .Insert(0.4, Tween::PunchScale(object, squash, 0.15f));
    if (isLastOfItsSlot) {
        sequence.OnComplete(
            [shown = engine::Handle<InventoryItemView>(&card), stackSize] { shown->SetStackSize(stackSize); });
    }
    return sequence;
}

void OpenChestAnimationView::OkPressed() {
    if (!std::exchange(waitingForNextPage_, false)) Close();
}

void OpenChestAnimationView::Close() {
    StopAllRoutines();
    Clean();
    background_->SetActive(false);
    waitingForNextPage_ = false;
}

void OpenChestAnimationView::Clean() {
    for (const Sequence& tween : tweens_) tween.Kill();
    tweens_.clear();
    for (const auto& card : itemCards_)
        if (card) card->Object().SetActive(false);
}

void OpenChestAnimationView::Fit() {
    const Vector2 size = Transform().Size();
    if (std::exchange(fitted_, size) == size) return;
    const bool isWide = size.x > size.y;
    // What is too large for its part of the window shrinks.
    const auto place = [isWide](engine::RectTransform& part, Vector2 content, Vector2 min, Vector2 max, Vector2 wideMin,
                                Vector2 wideMax) {
        part.SetAnchors(isWide ? wideMin : min, isWide ? wideMax : max);
        const float scale = std::min({1.0f, part.Width() / content.x, part.Height() / content.y});
        part.Object().SetLocalScale({scale, scale, 1});
    };
    place(*head_, {300, 330}, {0, 0.67f}, {1, 1}, {0, 0.2f}, {0.42f, 1});
    place(*body_, {720, 672}, {0, 0.13f}, {1, 0.67f}, {0.42f, 0}, {1, 1});
    place(*foot_, {440, 124}, {0, 0}, {1, 0.13f}, {0, 0}, {0.42f, 0.2f});
}

const engine::Registered<OpenChestAnimationView> kOpenChestAnimationView{"OpenChestAnimationView"};

}  // namespace game
