#include "engine/ui/Box.h"
#include "engine/ui/Label.h"
#include "engine/ui/Registered.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace engine {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

class PriceView : public View {
public:
    Ref<Label> amount{this, "amount"};
    Ref<Label> inner{this, "row/amount"};
    Ref<Label> absent{this, "absent", kOptional}, named{this, "row/absent", kOptional};
    RefList<Label> parts{this, "parts"};
    float delay = 0;
    bool sawAmount = false;

    void OnCreated() override { sawAmount = amount->Text() == "12"; }
};
const Registered<PriceView> kPriceView{"PriceView", {{"delay", &PriceView::delay}}};

class LaterPriceView final : public PriceView {};
const Registered<LaterPriceView, PriceView> kLaterPriceView{"PriceView"};

using TemplateTest = InterfaceFixture;

TEST_F(TemplateTest, ParametersSlotsAndChangesAreWorkedIn) {
    SceneObject* test = Build(R"(
Pair(first, second=two, third): Column
  head: Label($first)
  more: Label("$first and $second")
  gone: Label($third) if=$third
  body: Column slot
Test: Pair(one)
  head: size=40
  own: Label("inside")
)");
    EXPECT_THAT(errors, ElementsAre());
    EXPECT_EQ(Find<Label>(test, "more")->Text(), "one and two");
    EXPECT_EQ(Find<Label>(test, "head")->Style().size, 40);
    EXPECT_EQ(Find<Label>(test, "gone"), nullptr);
    EXPECT_NE(Find<Label>(test, "body/own"), nullptr);
}

TEST_F(TemplateTest, AViewFindsItsFieldsBeforeItIsCreated) {
    SceneObject* test = Build(R"(
Test: Column + PriceView delay=0.5
  amount: Label("12")
  row: Row + PriceView
    amount: Label("12")
    absent: Label
    parts: Row
      Label("a")
    row: Row
      amount: Label("deep")
  parts: Row
    Label("a")
    Area
    Label("b")
)");
    EXPECT_THAT(errors, ElementsAre());
    const auto* view = test->Get<PriceView>();
    EXPECT_TRUE(view->sawAmount);
    EXPECT_EQ(view->amount.Get(), Find<Label>(test, "amount"));  // the one inside the other view is that view's
    EXPECT_EQ(view->inner.Get(), Find<Label>(test, "row/amount"));
    EXPECT_FALSE(view->absent) << "what is optional is not taken from another view";
    EXPECT_EQ(view->named.Get(), Find<Label>(test, "row/absent")) << "unless a path leads there";
    EXPECT_EQ(view->parts.size(), 2u);
    EXPECT_EQ(view->delay, 0.5f);
    EXPECT_NE(test->Get<LaterPriceView>(), nullptr);  // a derived class took the name over
}

TEST_F(TemplateTest, AFieldThatFindsNothingIsNamedAndTheViewWorksOn) {
    SceneObject* test = Build(R"(
Test: Column + PriceView
  row: Row
  parts: Row
    Label("a")
)");
    EXPECT_THAT(errors, ElementsAre(HasSubstr("assets/test.ui:2: LaterPriceView needs a Label \"amount\""),
                                    HasSubstr("\"row/amount\"")));
    test->Get<PriceView>()->amount->SetText("still here");

    errors.clear();
    auto* view = Template::Instantiate<PriceView>("NoSuchView", canvas);
    EXPECT_THAT(errors, testing::Contains(HasSubstr("\"NoSuchView\" has no PriceView")));
    view->amount->SetText("and here");
}

TEST_F(TemplateTest, ACopyIsBuiltAsTheTemplateDescribesIt) {
    SceneObject* test = Build(R"(
Test: Column
  row: Row off + PriceView
    amount: Label("12")
    row: Row
      amount: Label("1")
    parts: Row
      Label("a")
)");
    SceneObject* row = test->Find("row");
    Find<Label>(row, "amount")->SetText("changed");
    auto* copy = Template::Copy(*row->Get<PriceView>());
    EXPECT_EQ(copy->amount->Text(), "12");
    EXPECT_EQ(copy->Object().SiblingIndex(), 1);
    EXPECT_FALSE(copy->Object().IsActive());
    EXPECT_FALSE(copy->sawAmount);  // it is created when it is first activated
    copy->Object().SetActive(true);
    EXPECT_TRUE(copy->sawAmount);
    EXPECT_TRUE(Template::Copy(copy->Object())->IsActive());
    EXPECT_THAT(errors, ElementsAre());
}

TEST_F(TemplateTest, WhatIsWrongNamesItsLineAndTheRestStands) {
    const struct {
        const char* line;
        const char* message;
    } kCases[] = {
        {"Labell(\"x\")", "test.ui:3: \"Labell\" is neither a template nor a component"},
        {"Label(\"x\") siez=3", "test.ui:3: \"Label\" has no attribute \"siez\""},
        {"Label(\"x\") size=big", "test.ui:3: \"big\" is no value of \"size\""},
        {"Label(\"x\") at=middle", "test.ui:3: \"middle\" is no value of \"at\""},
        {"Label(\"x", "test.ui:3: a quote is not closed"},
        {"Label(x", "test.ui:3: a bracket is not closed"},
        {"label \"x\"", "test.ui:3: \"label\" is neither a kind"},
        {"   Label(x)", "test.ui:3: the line is indented wrongly"},
        {"nobody: size=3", "test.ui:3: there is no \"nobody\""},
        {"Broken", "\"Broken\" contains itself"},
        {"Box(nothing)", "There is no skin \"nothing\""},
    };
    int number = 0;
    for (const auto& [line, message] : kCases) {
        errors.clear();
        const std::string name = "Wrong" + std::to_string(number++);
        Template::Read("test.ui", name + ": Column\n  before: Label(\"a\")\n  " + line +
                                      "\n  after: Label(\"b\")\nBroken: Broken\n");
        SceneObject* test = Template::Instantiate(name, canvas);
        ASSERT_FALSE(errors.empty()) << line;
        EXPECT_THAT(errors, testing::Contains(HasSubstr(message))) << line;
        EXPECT_NE(Find<Label>(test, "after"), nullptr) << line;
    }
}

}  // namespace
}  // namespace engine
