#pragma once
#include "engine/ui/Layout.h"

namespace engine {

/// Puts a sheet where it leaves the map to be seen: along the lower edge of a high window, as its template says, and as
/// a column from top to bottom in a wide one.
class SheetPlace final : public View {
public:
    enum class Side { Center, Left, Right };
    /// Where the columns of all sheets stand; on the right without a word.
    static void SetSide(Side side);
    static Side SideOfAll();

    /// What it leaves of the screen, in shares of it from the lower left corner. The same while it still rises.
    Rect FreePart() const;
    /// Where its tools stand in there, with their distance from the edges.
    Rect ToolsPart() const;

    float width = 456;    // of the column
    float most = 0.667f;  // of a high window's height
    float header = 96;    // at most, at the head of the column: it leaves more to what stands below

    void OnCreated() override;
    void OnEnabled() override { Fit(); }
    void OnFrame() override {
        Fit();
        if (tools_) FitTools();
    }

private:
    void Fit();
    /// They shrink where the sheet leaves too little beside it.
    void FitTools();

    Ref<ContentFitter> fitter_{this, {}, kOptional};
    Ref<RectTransform> tools_{this, "tools", kOptional};  // stand beside it on the map
    Ref<LayoutElement> header_{this, "header", kOptional};
    Vector2 anchorMin_, anchorMax_, pivot_, sizeDelta_;  // in a high window
    std::optional<Side> column_;
};

}  // namespace engine
