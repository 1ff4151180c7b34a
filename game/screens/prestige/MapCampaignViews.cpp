#include "game/screens/prestige/MapCampaignViews.h"

#include <cmath>

#include "engine/ui/Picture.h"
#include "engine/ui/Registered.h"
#include "game/content/BalanceTools.h"
#include "game/content/Prestige.h"
#include "game/entities/AppStateContext.h"
#include "game/entities/Contexts.h"
#include "game/entities/ContextsExt.h"
#include "game/entities/GameContext.h"
#include "game/entities/GameMetaStateContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/lib/NumberExt.h"
#include "game/lib/Text.h"
#include "game/rules/land/MapTools.h"
#include "game/rules/prestige/ContentVersionManager.h"
#include "game/rules/prestige/PrestigeExtension.h"
#include "game/rules/stash/Chests.h"
#include "game/widgets/Res.h"

namespace game {
namespace {

constexpr int kPlayableMaps = 6, kLandToSwitch = 10;

std::string Gate(const MapCampaign::Entry& entry) {
    return NumberExt::ToIdleNumShort(entry.PrestigeGate) + std::string(Res::PrestigeToRichText());
}

}  // namespace

double PrestigeAfterReset(Contexts& contexts) {
    ViewModelContext& models = *contexts.viewModel;
    return PrestigeExtension::GetCurrentPrestige(*contexts.gameMetaState) +
           (models.hasPrestigeGainedOnReset() ? models.prestigeGainedOnReset().Total : 0);
}

void MapCampaignEntryView::OnCreated() {
    if (select_) Listen(select_->Clicked(), [this] { Select(); });
}

void MapCampaignEntryView::SetData(int mapId, const MapCampaign::Entry* entry) {
    mapId_ = mapId;
    entry_ = entry;
    locked_->SetActive(false);
    if (mapId < 0 || !entry) {
        name_->SetText("Map #0 - Early Access");
        for (engine::Label* text : {completion_.Get(), collectibles_.Get()})
            text->SetText("<color=grey>disabled on this map");
        bonus_->Object().SetActive(false);
        return;
    }
    name_->SetText(T("Map/MapName", mapId + 1, entry->Name));
    int found = 0;
    for (const auto& [map, id] :
         TransactionTools::GetCurrentCollectiblesState(*Contexts::sharedInstance().gameMetaState, false))
        found += map == mapId;
    collectibles_->SetText("<sprite name=chest> " + std::to_string(found) + " / 3");
    ShowAvailability();
    ShowCompletion();
}

void MapCampaignEntryView::ShowAvailability() {
    Contexts& contexts = Contexts::sharedInstance();
    const int current = contexts.game->hasMapVersion() ? contexts.game->mapVersion().MapId : 0;
    const int land =
        contexts.viewModel->hasPrestigeGainedOnReset() ? contexts.viewModel->prestigeGainedOnReset().LandCount : 0;
    card_->SetVariant("");
    ShowSelect(true);
    if (MapUnlockInfoData::DoesMapRequireResetToBecomeAvailable(contexts, mapId_))
        return ShowLocked(T("Label/ResetForAccess"));
    if (mapId_ >= kPlayableMaps && !contexts.appState->isDungeonMaster()) return ShowLocked(T("Label/ComingSoon"));
    if (PrestigeAfterReset(contexts) < entry_->PrestigeGate) return ShowLocked(Gate(*entry_));
    if (land < kLandToSwitch && current < mapId_) return ShowLocked(T("ResetScreen/Need10Long"));

    requirement_->SetText(Gate(*entry_));
    if (current != mapId_) return;
    card_->SetVariant("current");
    name_->SetText("<color=green>" + name_->Text() + "\n<size=-3>" + T("Label/YouAreHere"));
    if (!select_) requirement_->SetText("");  // only in the list are maps compared
    ShowSelect(false);
}

void MapCampaignEntryView::ShowLocked(const std::string& requirement) {
    card_->SetVariant("locked");
    locked_->SetActive(true);
    requirement_->SetText("<style=error_maplocked>" + requirement);
    ShowSelect(false);
}

void MapCampaignEntryView::ShowSelect(bool shown) {
    if (select_) select_->Object().SetActive(shown);
}

void MapCampaignEntryView::ShowCompletion() {
    GameMetaStateContext& meta = *Contexts::sharedInstance().gameMetaState;
    const std::string land(Res::LandHexToRichText()), total = std::to_string(entry_->BuildableTiles);
    const auto place = static_cast<size_t>(mapId_);
    const bool isKnown = meta.hasMapCampaignState() && place < meta.mapCampaignState().Data.size();
    bonus_->Object().SetActive(isKnown);
    if (!isKnown) return completion_->SetText("0% <size=-2>0 / " + total + land);

    const int most = meta.mapCampaignState().Data[place];
    const double share = entry_->BuildableTiles ? static_cast<double>(most) / entry_->BuildableTiles : 0;
    completion_->SetText(std::to_string(std::lrint(share * 100)) + "%<size=-2> " + std::to_string(most) + " / " +
                         total + land);
    bonus_->SetText("x" + NumberExt::ToIdleNum(BalanceTools::MapBonus(mapId_, most)) + "  <size=-2>" +
                    std::to_string(BalanceTools::MapBonusTileCountNext(mapId_, most)) + land + " ➜ x" +
                    NumberExt::ToIdleNum(BalanceTools::MapBonusNext(mapId_, most)));
}

void MapCampaignEntryView::Select() {
    Contexts& contexts = Contexts::sharedInstance();
    if (entry_ && PrestigeAfterReset(contexts) >= entry_->PrestigeGate)
        contexts.gameMetaState->ReplaceMapCampaignNext(mapId_);
}

void MapCampaignView::Show() {
    const std::vector<MapCampaign::Entry>& maps = BalanceTools::Data().MapCampaign.Maps;
    entries_.Show(maps, [&](MapCampaignEntryView& view, const MapCampaign::Entry& entry) {
        view.SetData(static_cast<int>(&entry - maps.data()), &entry);
    });
}

/// The map of this run.
class CurrentMapCampaignEntryView final : public engine::View {
public:
    void OnStarted() override {
        Keep(Contexts::sharedInstance().game->GetGroup(GameMatcher::MapVersion)->Listen(GroupEvent::Added, [this] {
            Show();
        }));
    }
    void OnEnabled() override { Show(); }

private:
    void Show() {
        const int mapId = GameContextExt::GetCurrentMapId(*Contexts::sharedInstance().game);
        const std::vector<MapCampaign::Entry>& maps = BalanceTools::Data().MapCampaign.Maps;
        if (mapId < 0) return entry_->SetData(-1, nullptr);
        if (static_cast<size_t>(mapId) < maps.size()) entry_->SetData(mapId, &maps[static_cast<size_t>(mapId)]);
    }
    engine::Ref<MapCampaignEntryView> entry_{this};
};

/// Tells that the player's prestige would open a better map.
class BetterAvailableMapHint final : public engine::View {
public:
    void OnEnabled() override {
        CallRepeatedly(0, kInterval,
                       [this] { icon_->SetEnabled(!MapTools::IsOnMostOptimalMap(Contexts::sharedInstance())); });
    }
    void OnDisabled() override { CancelCalls(); }

private:
    static constexpr float kInterval = 0.5f;
    engine::Ref<engine::Picture> icon_{this};
};

const engine::Registered<MapCampaignEntryView> kMapCampaignEntryView{"MapCampaignEntryView"};
const engine::Registered<MapCampaignView> kMapCampaignView{"MapCampaignView"};
const engine::Registered<CurrentMapCampaignEntryView> kCurrentMapCampaignEntryView{"CurrentMapCampaignEntryView"};
const engine::Registered<BetterAvailableMapHint> kBetterAvailableMapHint{"BetterAvailableMapHint"};

}  // namespace game
