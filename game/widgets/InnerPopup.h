#pragma once
#include "engine/ui/Selectable.h"

namespace game {

/// A pop-up that belongs to a view and stands over it. The part of its template called "close" closes it.
class InnerPopup : public engine::View {
public:
    void OnCreated() override;

    void Open();
    void Close();

private:
    engine::Ref<engine::Button> close_{this, "close"};
};

}  // namespace game
