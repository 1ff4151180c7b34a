#pragma once
#include "engine/render/SpriteRenderer.h"
#include "engine/render/TextRenderer.h"
#include "engine/ui/View.h"

namespace game {

struct ActionableCellInfo;

/// Stands at the south corner of the player's buildings: the level, and whether the next one can be paid.
class CellLevelView final : public engine::View {
public:
    /// Answers whether the text is another than before.
    bool SetLevel(const std::string& level);
    /// None when nothing can be done with the cell.
    void SetInfo(const ActionableCellInfo* info);
    enum class Boost { None, Ready, Running };
    void SetBoost(Boost boost);

private:
    engine::Ref<engine::TextRenderer> text_{this, "text"};
    engine::Ref<engine::SceneObject> arrow_{this, "arrow"}, nextTier_{this, "nextTier"}, village_{this, "village"};
    engine::Ref<engine::SceneObject> boostReady_{this, "boostReady"}, boostRuns_{this, "boostRuns"};
    std::string level_;
};

}  // namespace game
