#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "game/entities/Contexts.h"
#include "game/screens/building/BuildingStats.h"
#include "game/widgets/SelectedCellObserverView.h"

namespace game {

/// Explains the output of the selected building, factor by factor. The rows are white and blue in turn.
class SelectedCellBuildingStatListView final : public SelectedCellView {
public:
    struct Entry : engine::View {
        engine::Ref<engine::Label> text{this, "text"}, value{this, "value"};
    };

private:
    void Show(GameEntity* cell) override {
        static constexpr engine::Color kColors[] = {{1, 1, 1, 1}, {0.50390625f, 0.96875f, 1, 1}};
        const std::vector<BuildingStat> stats =
            cell ? GetBuildingStats(Contexts::sharedInstance(), *cell) : std::vector<BuildingStat>();
        size_t index = 0;
        entries_.Show(stats, [&](Entry& entry, const BuildingStat& stat) {
            const engine::Color color = kColors[index++ % 2];
            entry.text->SetColor(color);
            entry.text->SetText(stat.text);
            entry.value->SetColor(color);
            entry.value->SetText(stat.value);
        });
    }

    engine::Rows<Entry> entries_{this, "row"};
};
const engine::Registered<SelectedCellBuildingStatListView> kSelectedCellBuildingStatListView{
    "SelectedCellBuildingStatListView"};

}  // namespace game
