#pragma once
#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/Rows.h"
#include "engine/ui/Selectable.h"
#include "game/content/MapRecords.h"

namespace game {

class Contexts;

/// The player's, with what a reset would add now.
double PrestigeAfterReset(Contexts& contexts);

/// One map of the campaign: what the player has done there and, in the list, the button that chooses it for the next
/// run.
class MapCampaignEntryView final : public engine::View {
public:
    void OnCreated() override;
    /// A map below 0 is the old one, which has no entry.
    void SetData(int mapId, const MapCampaign::Entry* entry);

private:
    void ShowCompletion();
    void ShowAvailability();
    void ShowLocked(const std::string& requirement);
    void ShowSelect(bool shown);
    void Select();

    engine::Ref<engine::Label> name_{this, "name"}, collectibles_{this, "collectibles"};
    engine::Ref<engine::Label> completion_{this, "completion"}, bonus_{this, "bonus"};
    engine::Ref<engine::Label> requirement_{this, "requirement"};
    engine::Ref<engine::SceneObject> locked_{this, "locked"};
    engine::Ref<engine::Button> select_{this, "select", engine::kOptional};
    engine::Ref<engine::Box> card_{this};
    int mapId_ = -1;
    const MapCampaign::Entry* entry_ = nullptr;
};

/// All maps, in their order.
class MapCampaignView final : public engine::View {
public:
    void OnEnabled() override { Show(); }
    void Show();

private:
    engine::Rows<MapCampaignEntryView> entries_{this, "entry"};
};

}  // namespace game
