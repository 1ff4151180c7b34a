#pragma once
#include "engine/ui/Layout.h"
#include "engine/ui/Toggle.h"

namespace engine {

/// Pages in one place, one of which is seen: the first tab of the row of tabs beside them shows the first page, and so
/// on. All take part in the layout, so that the place is as high as the highest page and no tab moves under the finger.
class Pages final : public LayoutGroup {
public:
    int Open() const { return open_; }
    /// Its tab follows.
    void Show(int page);
    /// Told whenever another page is seen.
    Event<int>& Shown() { return shown_; }

    void OnCreated() override;
    Extent Measure(Axis axis, float width) const override;

private:
    void Arrange(Axis axis) override;
    void SwitchTo(int page);

    std::vector<Handle<Toggle>> tabs_;
    Event<int> shown_;
    int open_ = -1;
};

}  // namespace engine
