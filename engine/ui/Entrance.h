#pragma once
#include "engine/ui/Layout.h"

namespace engine {

/// How something comes and goes: sheets rise from below, pop-ups pop up, and a veil fades in.
class Entrance final : public View, public SizeListener {
public:
    enum class Way { Rise, Pop, Fade };
    void SetWay(Way way) { way_ = way; }
    /// Whether what comes fills the screen.
    void SetFillsScreen(bool fills) { fillsScreen_ = fills; }
    /// Whether one of those has come: nothing behind it is seen.
    static bool IsScreenCovered();

    /// After the object has been switched on.
    void Come();
    /// Before the object is switched off: its picture stays behind and goes.
    void Leave();

    void OnEnabled() override;
    void OnDisabled() override;
    void OnSizeChanged() override;

private:
    bool CoversAll() const;
    float Hidden() const { return hidden_; }
    /// From 0, in its place, to 1, gone.
    void SetHidden(float share);

    Way way_ = Way::Rise;
    bool fillsScreen_ = false;
    float hidden_ = 0;
    Vector2 place_;
};
bool FromText(std::string_view text, Entrance::Way& way);

}  // namespace engine
