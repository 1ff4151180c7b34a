#pragma once
#include "engine/ui/Label.h"
#include "engine/ui/Picture.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Toggle.h"
#include "engine/ui/View.h"

namespace game {

/// A view over the map, of which UiController shows one at a time. It is active exactly while it is shown, and has been
/// created before the first of its hooks runs. The part of its template called "close" closes it.
///
///     class DailyRewardView final : public UiViewBehaviour {
///     public:
///         void OnCreated() override { Listen(collect_->Clicked(), [this] { Collect(); }); }
///         void OnPreShow() override {
///             UiViewBehaviour::OnPreShow();
///             ShowDays();
///         }
///     private:
///         Ref<Button> collect_{this, "collect"};
///     };
///     const engine::Registered<DailyRewardView, UiViewBehaviour> kDailyRewardView{"DailyRewardView"};
class UiViewBehaviour : public engine::View {
public:
    UiViewBehaviour();
    ~UiViewBehaviour() override;

    /// Whether the settings button of the main screen makes room for it.
    bool HideSettingsButton = false;

    // Those who override OnPreShow or OnPostHide call these too.
    virtual void OnPreShow();
    virtual void OnPostShow() {}
    virtual void OnPreHide() {}
    virtual void OnPostHide();
    /// Whether the back key closes the view. Not while the tutorial runs.
    virtual bool OnBackButtonPressed();
    /// Once, when the game's scene starts.
    virtual void OnGameInitializing() {}

    /// Closes the view; the one underneath may come back.
    virtual void Hide();

    // How it disappears and appears. `nextView` takes its place, if any.
    virtual void InternalPerformHide(UiViewBehaviour* nextView);
    virtual void InternalPerformShow();

protected:
    // So that views may be written without the engine's name.
    template <class T>
    using Ref = engine::Ref<T>;
    template <class T>
    using RefList = engine::RefList<T>;
    using Button = engine::Button;
    using Label = engine::Label;
    using Picture = engine::Picture;
    using SceneObject = engine::SceneObject;
    using Toggle = engine::Toggle;
    static constexpr bool kOptional = engine::kOptional;

private:
    friend class UiController;
    void ListenToClose();

    Ref<Button> close_{this, "close", kOptional};
};

}  // namespace game
