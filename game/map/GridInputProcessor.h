#pragma once
#include "game/entities/InputContext.h"
#include "game/entities/ReactiveSystem.h"
#include "game/entities/framework/Group.h"

namespace game {

class Contexts;

/// Turns taps on cells into the selected cell. A second tap soon after the first collects what the building has ready;
/// while many tiles are being claimed, a tap claims.
class GridInputProcessor : public ReactiveSystem<InputEntity>, public ICleanupSystem {
public:
    static constexpr double kDoubleTapTime = 0.3;  // seconds

    explicit GridInputProcessor(Contexts& contexts);

    void Cleanup() override;

    /// Whether the tutorial, or a view in which a cell is picked, asks for a tap on this one.
    static bool IsOnWhiteList(InputContext& input, HexCoord pos);

private:
    bool Filter(InputEntity& touch) override;
    void React(std::span<InputEntity* const> touches) override;

    void Tap(const GridTouchInput& touch);
    bool IsAllowedByWhiteList(HexCoord pos) const;
    void ClaimAt(HexCoord pos);
    bool Collect(HexCoord pos);
    void Select(HexCoord pos);

    Contexts& contexts_;
    Group<InputEntity>* touches_;
    Group<InputEntity>* inputWhitelist_;
    double timeOfLastTap_ = -1000;
    HexCoord posOfLastTap_;
    bool hasCollected_ = false;  // in the row of quick taps
};

}  // namespace game
