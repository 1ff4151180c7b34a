#pragma once
#include <vector>

#include "engine/text/TextLayout.h"
#include "engine/ui/Caption.h"
#include "game/entities/GameContext.h"
#include "game/map/signs/MapSign.h"
#include "game/widgets/Gauge.h"

namespace game {

/// Hangs over the level of a building near the middle of the view: its product with the running cycle and the stock,
/// and how busy its carts are. A building that stands still bears a mark instead, which is seen from everywhere.
class CellStateView final : public MapSign {
public:
    /// By fullness, and by work load.
    ShareColors StorageFullness, CollectorWorkload, ConverterWorkload;

    void SetData(GameEntity& cell);
    GameEntity* CellEntity() const { return cell_.Get(); }

    bool ProductionInfoVisible() const { return production_.isVisible; }
    void SetProductionInfoVisible(bool isVisible) { Change(production_.isVisible, isVisible); }
    /// An infinite value shows a turning wheel, the faster the shorter the cycle.
    void SetProductionProgress(float value, float cycleTime);
    void SetStorageFulness(float value) { Change(production_.fullness, value); }
    void SetStoredResourceAmount(double amount);
    /// Count for none.
    void SetProductionType(ResourceType type) { Change(production_.type, type); }

    bool IngressLoadVisible() const { return load_.isVisible; }
    void SetIngressLoadVisible(bool isVisible) { Change(load_.isVisible, isVisible); }
    void SetIngressLoad(float value) { Change(load_.value, value); }

    enum class Halt { None, Full, Stalled };
    /// The good is the one that is too much, or missing.
    void SetHalt(Halt halt, ResourceType good);

    /// What the player may read off.
    float ProductionProgress() const { return production_.progress; }
    float StorageFulness() const { return production_.fullness; }
    double StoredResourceAmount() const { return production_.amount; }
    float IngressLoad() const { return load_.value; }
    Halt CurrentHalt() const { return halt_; }

protected:
    float AlphaFor(const engine::Camera& camera) const override;
    void Paint(engine::Painter& painter) override;
    void AddTo(engine::PaintBatch& batch, const engine::Camera& camera) override;
    engine::PaintPlace Place(const engine::Camera& camera) const override;

private:
    struct Production {
        bool isVisible = false, isEndless = false;
        ResourceType type = ResourceType::Count;
        float progress = 0, fullness = 0;
        float degreesPerSecond = 0;
        double amount = 0;
    };
    struct Load {
        bool isVisible = false;
        float value = 0;
    };

    template <class Value>
    void Change(Value& value, const Value& to) {
        if (value == to) return;
        value = to;
        Repaint();
    }
    void PaintProduction(engine::Painter& painter, float bottom);
    void PaintLoad(engine::Painter& painter, float bottom, float height);
    void PaintMark(engine::Painter& painter);
    void WriteMark();
    void PopMark();

    EntityRef<GameEntity> cell_;
    bool maxLoadIsGood_ = false;
    Production production_;
    Load load_;
    Halt halt_ = Halt::None;
    ResourceType halting_ = ResourceType::Count;
    engine::TextLayout amount_, mark_;
    std::vector<engine::PaintVertex> wheel_;
    engine::Vector2 wheelPlace_;
    float markScale_ = 1;
    engine::Subscription languageChange_ = engine::Caption::Changed().Subscribe([this] { WriteMark(); });
};

}  // namespace game
