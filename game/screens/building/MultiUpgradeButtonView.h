#pragma once
#include "engine/ui/Label.h"
#include "engine/ui/Rows.h"
#include "game/lib/HexCoord.h"
#include "game/lib/ResourceList.h"
#include "game/widgets/MyConfirmButton.h"

namespace game {

struct SelectedGridCellBuildInfo;

/// A row of buttons that each raise the selected building by many levels: up to four levels to reach, and the most that
/// can be paid. It is there from a `Show` until the next `Hide`, as soon as it has been told of a building.
class MultiUpgradeButtonView final : public engine::View {
public:
    /// Told how many levels were chosen.
    engine::Event<int> ButtonClicked;

    void Show() { isOpen_ = true; }
    void Hide();
    bool IsOpen() const { return isOpen_; }
    /// Shows the levels that this building could reach.
    void SetData(const SelectedGridCellBuildInfo& info);

    void OnCreated() override;

private:
    /// One of the four; its place stays free while there is nothing to offer.
    struct Slot : View {
        engine::Ref<engine::Button> button{this, "button"};
        engine::Ref<engine::Box> face{this, "button"};
        engine::Ref<engine::Label> target{this, "target"}, cost{this, "cost"};
        int levels = 0;
    };
    void ShowTarget(Slot& slot, const SelectedGridCellBuildInfo& info, int levels);
    void ShowMax(const SelectedGridCellBuildInfo& info);

    engine::Rows<Slot> slots_{this, "slot"};
    engine::Ref<MyConfirmButton> max_{this, "max"};
    engine::Ref<engine::Box> maxFace_{this, "max"};
    engine::Ref<engine::Label> maxTarget_{this, "max/target"}, maxCost_{this, "max/cost"};
    HexCoord lastCell_ = HexCoord::Invalid;  // a question is about one building
    int maxLevels_ = 0;
    bool isOpen_ = false;
};

}  // namespace game
