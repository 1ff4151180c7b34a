/*
 * Tweens a section's preferred height open or shut as its toggle changes, and unfolds it anew when
 * the view is enabled with the toggle on. Expand is a routine that spans several frames, Collapse
 * a tween with a last step. Each change of the toggle first stops what is still running, so the
 * two do not pull at the same height.
 */
#include "game/widgets/ExpandOnToggle.h"

#include "engine/tween/Tween.h"
#include "engine/ui/Registered.h"
#include "game/widgets/ScrollViewExt.h"

namespace game {

using engine::Layout;
using engine::LayoutElement;
using engine::Tween;

void ExpandOnToggle::OnCreated() {
    Listen(toggle_->Changed(), [this](bool on) {
        StopAllRoutines();
        Tween::Kill(section_.Get());
        Tween::Kill(group_.Get());
        if (!Object().IsActive()) return;  // OnEnabled looks at the toggle again
        if (on) {
            StartRoutine(Expand());
        } else {
            Collapse();
        }
    });
    Show(false);
}

void ExpandOnToggle::OnEnabled() {
    group_->SetAlpha(toggle_->IsOn() ? 1 : 0);
    section_->SetPreferredHeight(0);
    Show(false);
    if (toggle_->IsOn()) StartRoutine(Expand());
}

void ExpandOnToggle::Show(bool shown) {
    content_->Object().SetActive(shown);
    if (also_) also_->SetActive(shown);
}

engine::Routine ExpandOnToggle::Expand() {
    Show(true);
    // The content has just been activated, so it is laid out before its preferred height is read
    // below.
    Layout::RebuildNow(*content_);
    co_await engine::NextFrame();

    Tween::Fade(group_.Get(), 1, tweenTime);
    const float height = Layout::PreferredHeight(*content_);
    const Tween growth = Tween::To(section_.Get(), &LayoutElement::PreferredHeight, &LayoutElement::SetPreferredHeight,
                                   height, tweenTime);
    co_await Finished(growth);

    section_->SetPreferredHeight(-1);
    // Comes after the growth, when the section has its full height, and scrolls only if the toggle
    // is not fully in view.
    auto* list = Object().GetInParents<engine::ScrollView>();
    if (list && !ScrollViewExt::IsChildFullyVisible(*list, toggle_->Transform()))
        ScrollViewExt::CenterOnItem(*list, toggle_->Transform(), 0.25f);
}

void ExpandOnToggle::Collapse() {
    if (also_) also_->SetActive(false);
    // Expand leaves -1 as the preferred height, so the tween is given the real height to start
    // from.
    section_->SetPreferredHeight(section_->Transform().Height());
    Tween::To(section_.Get(), &LayoutElement::PreferredHeight, &LayoutElement::SetPreferredHeight, 0, tweenTime / 2)
        .OnComplete([this] {
            // The next Expand fades in from this 0.
            group_->SetAlpha(0);
            Show(false);
        });
}

const engine::Registered<ExpandOnToggle> kExpandOnToggle{"ExpandOnToggle", {{"time", &ExpandOnToggle::tweenTime}}};

}  // namespace game
