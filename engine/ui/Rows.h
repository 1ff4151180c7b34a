#pragma once
#include <algorithm>
#include <functional>
#include <type_traits>
#include <vector>

#include "engine/ui/FieldBinder.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/Template.h"
#include "engine/ui/View.h"

namespace engine {

/// The rows of a list. They are built like the one in the template, which is the first of them:
///
///     class QuestView : public View {
///         struct QuestRow : View {
///             Ref<Label> text{this, "text"};
///             Ref<ScrollBar> bar{this, "bar"};
///         };
///         Rows<QuestRow> rows{this, "row"};
///
///         void ShowQuests() {
///             rows.Show(quests, [](QuestRow& row, const Quest& quest) {
///                 row.text->SetText(quest.text);
///                 row.bar->SetSize(quest.share);
///             });
///         }
///     };
///
/// A row is used again for whatever stands at its place now; those that are left over are switched off. A class like
/// the one above needs no mention in the template, and rows that are only a text are `Rows<Label>`.
template <class Row>
class Rows final : public Field {
public:
    explicit Rows(View* owner, std::string_view name, bool required = true) : Field(owner, name, required) {}

    /// Called once for each row when it is made: to listen to its buttons.
    std::function<void(Row& row)> OnMade;

    /// One row for each item, filled in their order. Nothing is allocated when as many were there before.
    template <class Items, class Fill>
    void Show(const Items& items, Fill&& fill) {
        size_t count = 0;
        for (const auto& item : items) fill(At(count++), item);
        SwitchOffFrom(count);
    }

    /// How many are shown.
    size_t Count() const { return shown_; }
    /// The row at that place, made or switched on if need be.
    Row& At(size_t index) {
        while (rows_.size() <= index) Make();
        shown_ = std::max(shown_, index + 1);
        SceneObject& object = rows_[index]->Object();
        if (!object.IsActiveSelf()) object.SetActive(true);
        return *rows_[index];
    }

    bool Take(SceneObject& object) override {
        pattern_ = &object;
        return true;
    }
    void TakeStandIn(SceneObject& object) override { pattern_ = &object; }
    std::string Wanted() const override { return "row"; }

private:
    void Make() {
        SceneObject& object = rows_.empty() ? *pattern_ : *Template::Copy(*pattern_);
        if (!rows_.empty()) object.SetSiblingIndex(rows_.back()->Object().SiblingIndex() + 1);
        Row* row = object.Get<Row>();
        if (!row) row = AddTo(object);
        rows_.push_back(row);
        if (OnMade) OnMade(*row);
    }
    /// Its fields are filled before it is created.
    static Row* AddTo(SceneObject& object) {
        object.SetActive(false);
        Row* row = object.Add<Row>();
        if constexpr (std::is_base_of_v<View, Row>) BindFields(*row);
        return row;
    }
    void SwitchOffFrom(size_t count) {
        if (rows_.empty()) pattern_->SetActive(false);
        for (size_t i = count; i < shown_; ++i) rows_[i]->Object().SetActive(false);
        shown_ = count;
    }

    Handle<SceneObject> pattern_;
    std::vector<Handle<Row>> rows_;
    size_t shown_ = 0;
};

}  // namespace engine
