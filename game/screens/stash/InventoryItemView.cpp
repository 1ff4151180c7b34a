/*
 * Shows one item as a small card, as an open card with details, or as an empty place.
 * InventoryItemView keeps the product, its version, the stack and the boost, and decides which of
 * the three is seen; the card classes only display what they are handed. The product is set first.
 * Stack and boost reach the small card at once, but the open card only when SetOpen(true) fills
 * it, so they should be set before that. The open card is made on first use and then kept.
 */
#include "game/screens/stash/InventoryItemView.h"

#include "engine/ui/Registered.h"
#include "engine/ui/Template.h"
#include "game/content/TxProductIdExt.h"
#include "game/lib/Logger.h"
#include "game/lib/Text.h"
#include "game/rules/stash/Items.h"
#include "game/widgets/ScrollViewExt.h"

namespace game {
namespace {

void Show(engine::Label& label, const std::string& text) {
    label.Object().SetActive(!text.empty());
    label.SetText(text);
}
void Show(engine::Picture& picture, const std::string& sprite) {
    picture.Object().SetActive(!sprite.empty());
    picture.SetSprite(sprite);
}

// Changes only a plain letter from a to z: "active" becomes "Active", and a text that starts
// otherwise stays as it is.
std::string WithCapital(std::string text) {
    if (!text.empty() && text[0] >= 'a' && text[0] <= 'z') text[0] = static_cast<char>(text[0] - 'a' + 'A');
    return text;
}

// Cards have variants for 1 to 3 only, so a tier outside takes the nearest: 0 gives "1" and 5
// gives "3".
std::string TierOf(const std::string& productId) {
    return std::to_string(std::clamp(TxProductIdExt::GetTier(productId), 1, 3));
}

}  // namespace

void ItemCardView::SetFace(const ItemFace& face, const std::string& tier) {
    box_->SetVariant(tier);
    strip_->SetVariant(tier);
    name_->SetText(face.headline);
    Show(*value_, face.value);
    Show(*picture_, face.picture);
    // The sign appears either alone or inside the ring, not in both.
    Show(*emblem_, face.hasRing ? "" : face.sign);
    ring_->Object().SetActive(face.hasRing);
    ring_->SetVariant(face.signVariant);
    ringEmblem_->SetSprite(face.sign);
}

void ItemCardView::SetStackSize(int size) {
    count_->SetActive(size >= 2);
    number_->SetText(Format("{0}x", size));
}

void ItemCardView::SetTimer(GameEntity* boost) {
    // A layout may do without a timer.
    if (!timer_) return;
    timer_->Object().SetActive(boost != nullptr);
    timer_->SetObservationTarget(boost);
}

void OpenItemView::SetDetails(const ItemDetails& details) {
    description_->SetText(details.description);
    // The left odds decide for the whole block: right ones alone would not be seen.
    odds_->SetActive(!details.oddsLeft.empty());
    oddsLeft_->SetText(details.oddsLeft);
    Show(*oddsRight_, details.oddsRight);
    SetAction(details.action, details.canAct);
}

// Whatever is moved to the end comes second. Both ways are handled, so a card that fits again gets
// its usual order back.
void OpenItemView::PutButtonBeforeOdds(bool isBefore) { (isBefore ? *odds_ : action_->Object()).SetAsLastSibling(); }

void OpenItemView::SetAction(std::string_view text, bool works) {
    actionText_->SetText(text);
    action_->SetInteractable(works);
}

const ItemInfo* InventoryItemView::Info() const {
    if (productId_.empty()) return nullptr;
    return TransactionTools::FindItemInfo(productId_);
}

void InventoryItemView::SetItemType(const std::string& productId, int productVersion) {
    productId_ = productId;
    productVersion_ = productVersion;
    // Making the face can throw. One item that cannot be shown then leaves an empty place and an
    // entry in the log, and the rest of the list goes on.
    try {
        if (const ItemInfo* const info = Info()) {
            card_->SetFace(FaceOf(*info, productVersion), TierOf(productId));
        } else {
            // With the id cleared, ProductId() also tells callers that the place is empty.
            productId_.clear();
        }
    } catch (const std::exception& error) {
        Logger::Error(std::string("An item cannot be shown. ") + error.what());
        productId_.clear();
    }
    // The small card stays hidden while the open one is up.
    card_->Object().SetActive(!productId_.empty() && !(open_ && open_->Object().IsActiveSelf()));
    emptyView_->SetActive(productId_.empty());
    if (productId_.empty()) SetOpen(false);
}

void InventoryItemView::SetStackSize(int size) {
    stackSize_ = size;
    card_->SetStackSize(size);
}

void InventoryItemView::SetRuntimeItemLink(GameEntity* boost) {
    boost_ = boost;
    card_->SetTimer(boost);
}

void InventoryItemView::SetOpen(bool isOpen) {
    // Must be read before the open card is switched on below. Opening an item that is open already
    // only fills it anew and does not scroll.
    const bool opens = isOpen && !(open_ && open_->Object().IsActiveSelf());
    // Comes before open_ is used, as this may be what creates it.
    if (isOpen) FillOpen();
    if (opens && Object().IsActive()) StartRoutine(BringIntoView());
    if (open_) open_->Object().SetActive(isOpen);
    card_->Object().SetActive(!isOpen && !productId_.empty());
}

/// Once the others have made way. A card that is higher than the list shows its button before the odds, and its upper
/// end: so its name, its picture and its button are in sight together.
engine::Routine InventoryItemView::BringIntoView() {
    co_await engine::NextFrame();
    auto* const list = Object().GetInParents<engine::ScrollView>();
    if (!list || !open_) co_return;
    // The heights compared next are right only after the layout has caught up with the filled
    // card.
    engine::Layout::RebuildDirty();
    const bool fits = Transform().Height() < list->Transform().Height();
    open_->PutButtonBeforeOdds(!fits);
    // A card that fits and is in full view stays where it is.
    if (fits && ScrollViewExt::IsChildFullyVisible(*list, Transform())) co_return;
    (fits ? ScrollViewExt::CenterOnItem : ScrollViewExt::ShowUpperEnd)(*list, Transform(), 0.25f);
}

OpenItemView& InventoryItemView::Open() {
    if (!open_) {
        open_ = engine::Template::Instantiate<OpenItemView>("OpenItem", &Object());
        // Linked once, when the card is made, so a press raises Used once. Others can listen to
        // Used before any open card exists.
        Listen(open_->Used(), [this] { Used.Raise(); });
    }
    return *open_;
}

void InventoryItemView::FillOpen() {
    const ItemInfo* const info = Info();
    if (!info) return;
    OpenItemView& open = Open();
    open.SetFace(FaceOf(*info, productVersion_), TierOf(productId_));
    // Sets the button too, so the change for a running boost has to come after it.
    open.SetDetails(DetailsOf(*info, productVersion_));
    open.SetStackSize(stackSize_);
    open.SetTimer(boost_.Get());
    // One that runs can be made to run longer, as long as another one is left.
    if (boost_ && stackSize_ <= 0) open.SetAction(WithCapital(T("Label/Active")), false);
}

const engine::Registered<ItemCardView> kItemCardView{"ItemCardView"};
const engine::Registered<OpenItemView> kOpenItemView{"OpenItemView"};
const engine::Registered<InventoryItemView> kInventoryItemView{"InventoryItemView"};

}  // namespace game
