#pragma once
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Rows.h"
#include "game/screens/governors/GovernorItemView.h"
#include "game/screens/timeaway/IdleProgress.h"
#include "game/widgets/ProgressBarWithPreview.h"

namespace game {

/// What one building or all stores have gained: the amounts count up, and the bar shows how far they bring the next
/// goal. It follows the running game while it is open.
class IdleProgressResultCardContentView final : public engine::View {
public:
    enum class CardType { Academy, Village, University, Storage };

    /// A gain that changes while it is shown goes on counting from where it is.
    void SetGain(CardType type, const ResourceList& gain, bool is2X, HexCoord cell = HexCoord::Invalid);
    /// The next gain counts from 0.
    void Reset() { isFirstData_ = true; }

    void OnFrame() override;

private:
    /// What a row shows of the way to its goal.
    struct Progress {
        float now = 0, then = 0;  // shares of the bar
        double eta = 0;           // seconds; not shown below 0 and when there is none
        std::string below;        // a second line
    };

    bool CountUp();
    void ShowGain();
    void Refresh();
    Progress RefreshStorage();
    Progress RefreshUniversity();
    Progress RefreshAcademy();
    Progress RefreshVillage();
    void ShowLevels(const std::string& name, int level, int steps);

    using Text = engine::Ref<engine::Label>;
    engine::Ref<engine::Picture> icon_{this, "icon"};
    engine::Ref<GovernorItemView> governor_{this, "governor"};
    Text subIconText_{this, "subIconText"}, gainText_{this, "gainText"}, subGainText_{this, "subGainText"};
    Text progressbarText_{this, "progressbarText"}, newLandAmountText_{this, "newLandAmountText"};
    engine::Ref<ProgressBarWithPreview> progress_{this, "progress"};
    engine::Ref<engine::SceneObject> x2Indicator_{this, "x2Indicator"};

    ResourceList gain_, currentDisplayedGain_;
    CardType cardType_ = CardType::Storage;
    HexCoord cellPosition_;
    bool isFirstData_ = true;
    float nextRefresh_ = 0;  // of the engine's clock
};

/// All gains of one kind.
class IdleProgressResultCardView final : public engine::View {
public:
    using CardType = IdleProgressResultCardContentView::CardType;

    void SetStorageGained(const ResourceList& gain, bool is2X);
    void SetResearchGained(const ResourceList& gain, bool is2X);
    void SetGovernorProgress(const OrderedMap<HexCoord, ResourceList>& gains, bool is2X);
    void SetNeutralVillageProgress(const OrderedMap<HexCoord, ResourceList>& gains, bool is2X);
    void Reset();

private:
    void SetOne(std::string_view headline, CardType type, const ResourceList& gain, bool is2X);
    void SetMany(std::string_view headline, CardType type, const OrderedMap<HexCoord, ResourceList>& gains, bool is2X);

    engine::Ref<engine::Label> headline_{this, "headline"};
    engine::Rows<IdleProgressResultCardContentView> rows_{this, "row"};
};

/// Places the cards, two a row. The stores stand last; with one or two cards only the lower row shows.
class FastForwardResultViewLayouter final : public engine::View {
public:
    void SetData(const IdleProgress& progress, bool is2X);
    void Reset();

private:
    IdleProgressResultCardView& Slot(size_t index) const;

    engine::Ref<engine::SceneObject> firstRow_{this, "firstResultRow"};
    engine::RefList<IdleProgressResultCardView> firstCards_{this, "firstResultRow"};
    engine::RefList<IdleProgressResultCardView> secondCards_{this, "secondResultRow"};
};

}  // namespace game
