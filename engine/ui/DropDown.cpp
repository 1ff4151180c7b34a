#include "engine/ui/DropDown.h"

#include <algorithm>
#include <cmath>

#include "engine/ui/Layout.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Template.h"

namespace engine {

void DropDown::SetOptions(std::vector<std::string> options) {
    options_ = std::move(options);
    const int count = static_cast<int>(options_.size());
    value_ = count > 0 ? std::clamp(value_, 0, count - 1) : 0;
    label_->SetText(count > 0 ? options_[static_cast<size_t>(value_)] : "");
    SetOpen(false);
}

void DropDown::SetValue(int index) {
    if (index == value_ || index < 0 || index >= static_cast<int>(options_.size())) return;
    value_ = index;
    label_->SetText(options_[static_cast<size_t>(index)]);
    changed_.Raise(index);
}

void DropDown::SetOpen(bool open) {
    for (const Handle<Button>& row : rows_)
        if (row) row->Object().Destroy();
    rows_.clear();
    list_->Object().SetActive(open);
    touchElsewhere_.End();
    if (!open) return;
    touchElsewhere_ = Input::PointerDown().Subscribe([this](const Pointer& pointer) {
        const SceneObject* touched = pointer.target.Get();
        while (touched && touched != &Object()) touched = touched->Parent();
        if (!touched) SetOpen(false);
    });
    for (int i = 0; i < static_cast<int>(options_.size()); ++i) {
        auto* row = Template::Copy(*option_);
        row->Object().SetActive(true);
        row->Object().GetInChildren<Label>()->SetText(options_[static_cast<size_t>(i)]);
        row->Listen(row->Clicked(), [this, i] {
            SetValue(i);
            SetOpen(false);
        });
        rows_.emplace_back(row);
    }
    PlaceList(false);
    Layout::RebuildNow(*list_);
    if (list_->WorldCorners()[0].y < 0) PlaceList(true);
}

void DropDown::PlaceList(bool above) {
    const float side = above ? 1 : 0, gap = std::abs(list_->AnchoredPosition().y);
    list_->SetAnchors({0, side}, {1, side});
    list_->SetPivot({0.5f, 1 - side});
    list_->SetAnchoredPosition({0, above ? gap : -gap});
}

void DropDown::OnEnabled() {
    Button::OnEnabled();
    option_->Object().SetActive(false);
    list_->Object().SetActive(false);
    click_ = Clicked().Subscribe([this] { SetOpen(!IsOpen()); });
}

void DropDown::OnDisabled() {
    Button::OnDisabled();
    click_.End();
}

const Registered<DropDown, Button> kDropDown{"DropDown"};

}  // namespace engine
