#pragma once
#include "engine/render/Collider.h"
#include "engine/render/MeshRenderer.h"
#include "engine/tween/Tween.h"
#include "engine/ui/View.h"
#include "game/entities/framework/Entity.h"
#include "game/lib/Enums.h"
#include "game/lib/HexCoord.h"
#include "game/map/MultiSpriteProgressbar.h"

namespace game {

class GameEntity;
class ViewModelContext;
class YPosMovement;

/// One cell of the map as the player sees it. It takes its mesh only while it is in view, and changes nothing of the
/// game but the mark that its view model is visible. Terrain of the kind Count is undiscovered.
class HexCell3D final : public engine::View {
public:
    GameEntity* CellEntity() const { return cellEntity_.Get(); }
    /// The view models are those of the same game.
    void SetCellEntity(GameEntity* cell, ViewModelContext& models) {
        cellEntity_ = cell;
        models_ = &models;
    }
    HexCoord GridPos() const { return gridPos_; }
    void SetGridPos(HexCoord place) { gridPos_ = place; }
    bool IsVisible() const { return isVisible_; }
    /// Still undiscovered.
    bool IsHidden() const { return terrain_ == TerrainType::Count; }
    game::BuildingType BuildingType() const { return building_; }
    game::TerrainType TerrainType() const { return terrain_; }
    /// Of what stands above the ground around it, in the world; all zero without a mesh.
    engine::Bounds Bounds() const;

    void SetType(game::TerrainType terrain);
    /// A settlement shows as bare land.
    void SetBuilding(game::BuildingType building);
    /// The sign of a rare resource that lies on the cell.
    void SetResourceType(ResourceType resource);

    bool IsSelected() const { return isSelected_; }
    void SetSelected(bool selected);
    // While the player looks for a place to build.
    void SetMoreDarkened(bool darkened);
    void SetInvalidBuildTarget(bool invalid);

    /// How far the land stands above or below the player's.
    void SetHeight(float height);
    void SetToTargetHeight();
    void TweenToTargetHeight();
    bool IsRising() const { return moveTween_.IsPlaying(); }
    /// Its place from now on; water lies a little lower.
    void RememberPosition();

    /// The culling tells it, and then the mesh itself, which knows better.
    void VisibilityChanged(bool visible);
    void Flash();
    void Bounce();
    void ShowBookmarkFlag(bool show);
    /// Before another cell of another map takes the view.
    void Reset();

    /// The line that runs around the cell while it is being built on; lent to it.
    engine::Handle<MultiSpriteProgressbar> MultiSpriteProgress;

    void OnCreated() override;
    void OnDisabled() override;

private:
    std::string DetermineMainAssetName() const;
    void ForgetMesh();
    engine::Routine UpdateMesh();
    void TurnMesh();
    void SubscribeToWaterMovement();
    void UpdateResourceSign();
    void UpdateShader();
    void EndFlash();
    engine::Routine FadeFlash();
    float TargetHeight() const;
    void KillMoveTween();
    float WorldHeight() const;
    void SetWorldHeight(float height);

    engine::Ref<engine::SceneObject> tileMeshRoot_{this, "root"};
    engine::Ref<engine::MeshRenderer> mesh_{this, "mesh"};
    engine::Ref<engine::Collider> touch_{this};
    engine::Handle<YPosMovement> waves_;  // of a cell that is or was water
    engine::Handle<engine::SceneObject> resourceSign_, bookmarkFlag_;

    EntityRef<GameEntity> cellEntity_;
    ViewModelContext* models_ = nullptr;  // there as long as the cell
    HexCoord gridPos_;
    game::BuildingType building_ = game::BuildingType::Count;
    game::TerrainType terrain_ = game::TerrainType::Count;
    ResourceType resource_ = ResourceType::Count;
    bool isSelected_ = false, isDarkened_ = false, isInvalid_ = false, isVisible_ = false, hasMesh_ = false;

    float baseHeight_ = 0, elevation_ = 0;
    engine::Tween moveTween_, growTween_;
    engine::RoutineId meshRoutine_, flashRoutine_;
    int flashProgress_ = 0;  // frames
    float flash_ = 0;        // brightness added
    engine::ParameterBlock parameters_;
};

}  // namespace game
