#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Rows.h"
#include "engine/ui/Selectable.h"
#include "tests/Allocations.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace engine {
namespace {

using testing::ElementsAre;

class StockView final : public View {
public:
    struct StockRow : View {
        Ref<Label> good{this, "good"};
        Ref<Button> sell{this, "sell"};
        std::string name;
    };
    Rows<StockRow> rows{this, "row"};
    std::vector<std::string> sold;

    void OnCreated() override {
        rows.OnMade = [this](StockRow& row) {
            Listen(row.sell->Clicked(), [this, &row] { sold.push_back(row.name); });
        };
    }
    void Show(const std::vector<std::string>& goods) {
        rows.Show(goods, [](StockRow& row, const std::string& good) {
            row.name = good;
            row.good->SetText(good);
        });
    }
};
const Registered<StockView> kStockView{"StockView"};

using RowsTest = InterfaceFixture;

TEST_F(RowsTest, AreUsedAgainForWhateverIsShown) {
    SceneObject* test = Build(R"(
Test: Column + StockView
  head: Text("Stock")
  row: Row
    good: Text
    sell: GoButton("Sell")
  foot: Text("End")
)");
    auto* view = test->Get<StockView>();
    const auto seen = [&] {
        std::vector<std::string> texts;
        for (int i = 0; i < test->ChildCount(); ++i)
            if (test->Child(i)->IsActive()) texts.push_back(test->Child(i)->GetInChildren<Label>()->Text());
        return texts;
    };
    view->Show({});
    EXPECT_THAT(seen(), ElementsAre("Stock", "End")) << "the row of the template is only an example";
    view->Show({"Wood", "Clay", "Coal"});
    EXPECT_THAT(seen(), ElementsAre("Stock", "Wood", "Clay", "Coal", "End"));
    view->Show({"Salt"});
    EXPECT_THAT(seen(), ElementsAre("Stock", "Salt", "End"));
    const std::vector<std::string> two{"Fish", "Oil"};
    view->Show(two);
    EXPECT_THAT(seen(), ElementsAre("Stock", "Fish", "Oil", "End"));
    EXPECT_EQ(test->ChildCount(), 5);

    view->rows.At(1).sell->OnSubmit();
    EXPECT_THAT(view->sold, ElementsAre("Oil"));
    RunFrame();
    EXPECT_LE(CountAllocations([&] { view->Show(two); }), 0);
    EXPECT_THAT(errors, ElementsAre());
}

}  // namespace
}  // namespace engine
