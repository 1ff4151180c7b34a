#include "game/map/HexCell3D.h"

#include <set>

#include "engine/base/Log.h"
#include "engine/render/MeshLibrary.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/ui/Registered.h"
#include "engine/ui/Template.h"
#include "game/entities/GameContext.h"
#include "game/entities/ViewModelContext.h"
#include "game/entities/ViewModelTools.h"
#include "game/map/YPosMovement.h"

namespace game {

using engine::Ease;
using engine::Tween;

namespace {

constexpr float kWaterLevel = -0.05f, kSelectedLift = 0.1f;
constexpr float kRim = 0.17f;  // of a tile; its flank reaches far below
constexpr float kGrowTime = 0.4f;
constexpr int kFlashFrames = 20;
constexpr engine::Vector4 kSelectionColor{0.06f, 0.05f, 0.02f, 1}, kInvalidColor{0.2f, 0.08f, 0.08f, 0.2f},
    kDarkColor{0.5f, 0.5f, 0.5f, 0.5f};

const engine::ParameterId kAddColor("_AddColor"), kColor("_Color");

/// Plain grassland stands in for what is missing.
const engine::Mesh* FindMesh(const std::string& name) {
    if (const engine::Mesh* mesh = engine::MeshLibrary::Find(name)) return mesh;
    static std::set<std::string> missing;
    if (missing.insert(name).second) engine::Log::Error("missing asset: " + name);
    return engine::MeshLibrary::Find("Grassland");
}

}  // namespace

void HexCell3D::OnCreated() {
    touch_->SetMesh(mesh_);
    Listen(mesh_->visibilityChanged, [this](bool visible) { VisibilityChanged(visible); });
}

engine::Bounds HexCell3D::Bounds() const {
    if (!hasMesh_) return {};
    engine::Bounds bounds = mesh_->WorldBounds();
    const float top = bounds.center.y + bounds.extents.y, foot = Object().Position().y - kRim;
    bounds.center.y = (top + foot) / 2;
    bounds.extents.y = (top - foot) / 2;
    return bounds;
}

std::string HexCell3D::DetermineMainAssetName() const {
    if (IsHidden()) return "Undiscovered";
    std::string name(NameOf(terrain_));
    if (building_ != BuildingType::Count) return name + "_" + std::string(NameOf(building_));

    const bool varies =
        terrain_ == TerrainType::Mountain || terrain_ == TerrainType::Water || terrain_ == TerrainType::Desert;
    const GameEntity* cell = CellEntity();
    if (!varies || !cell) return name;
    const ResourceType rare = cell->hasRareResource() ? cell->rareResource().Type : ResourceType::Count;
    if (rare == ResourceType::Sulphur) return name + "_RareSulfur";
    if (rare == ResourceType::Resin) return name + "_RareResin";
    const bool isEven = (cell->creationIndex() + gridPos_.x + gridPos_.y) % 2 == 0;
    return terrain_ != TerrainType::Water && isEven ? name + "_2" : name;
}

void HexCell3D::ForgetMesh() {
    StopRoutine(meshRoutine_);
    hasMesh_ = false;
    if (Object().IsActive()) meshRoutine_ = StartRoutine(UpdateMesh());
}

engine::Routine HexCell3D::UpdateMesh() {
    if (!isVisible_) co_return;
    co_await engine::NextFrame();
    mesh_->SetMesh(FindMesh(DetermineMainAssetName()));
    hasMesh_ = true;
    TurnMesh();
    SubscribeToWaterMovement();
    UpdateResourceSign();
    UpdateShader();
    growTween_.Kill();
    mesh_->Object().SetLocalScale({0.1f, 0.1f, 0.1f});
    growTween_ = Tween::Scale(&mesh_->Object(), {1, 1, 1}, kGrowTime);
}

/// Empty land is turned, so that no two neighbours look alike.
void HexCell3D::TurnMesh() {
    const bool isEmpty = building_ == BuildingType::Count && resource_ == ResourceType::Count && !IsHidden();
    const int steps = isEmpty ? (gridPos_.x * 2 + gridPos_.y * 3) % 6 : 0;
    mesh_->Object().SetLocalRotation(engine::Quaternion::AroundAxis({0, 1, 0}, static_cast<float>(steps) * 60));
}

void HexCell3D::SubscribeToWaterMovement() {
    const bool isWater = terrain_ == TerrainType::Water;
    if (isWater && !waves_) {
        waves_ = mesh_->Object().Add<YPosMovement>();
        waves_->Damp = 0.02f;
        Listen(waves_->ValueChanged, [this](float y) {
            if (tileMeshRoot_->LocalPosition().y != y) tileMeshRoot_->SetLocalPosition({0, y, 0});
        });
    }
    if (waves_) waves_->SetEnabled(isWater);
    tileMeshRoot_->SetLocalPosition({});
}

void HexCell3D::SetType(game::TerrainType terrain) {
    if (terrain == terrain_) return;
    terrain_ = terrain;
    ForgetMesh();
    const bool isWater = terrain == TerrainType::Water;
    baseHeight_ = isWater ? kWaterLevel : 0;
    if (!isWater) SetToTargetHeight();
}

void HexCell3D::SetBuilding(game::BuildingType building) {
    building_ = building == BuildingType::Settlement ? BuildingType::Count : building;
    ForgetMesh();
}

void HexCell3D::SetResourceType(ResourceType resource) {
    if (resource == resource_) return;
    resource_ = resource;
    UpdateResourceSign();
}

void HexCell3D::UpdateResourceSign() {
    if (resourceSign_) resourceSign_->Destroy();
    resourceSign_ = nullptr;
    if (!hasMesh_ || resource_ == ResourceType::Count || IsHidden()) return;
    resourceSign_ = engine::Template::Instantiate("ResourceSign", tileMeshRoot_);
    resourceSign_->Find("picture")->Get<engine::SpriteRenderer>()->SetPicture(std::string(NameOf(resource_)));
}

void HexCell3D::SetSelected(bool selected) {
    if (selected == isSelected_) return;
    isSelected_ = selected;
    TweenToTargetHeight();
    UpdateShader();
}

void HexCell3D::SetMoreDarkened(bool darkened) {
    if (std::exchange(isDarkened_, darkened) != darkened) UpdateShader();
}

void HexCell3D::SetInvalidBuildTarget(bool invalid) {
    if (std::exchange(isInvalid_, invalid) != invalid) UpdateShader();
}

void HexCell3D::UpdateShader() {
    if (!hasMesh_) return;
    const engine::Vector4 base = isSelected_ ? kSelectionColor : engine::Vector4{0, 0, 0, 1};
    parameters_.Set(kAddColor, engine::Vector4{base.x + flash_, base.y + flash_, base.z + flash_, 1});
    parameters_.Set(kColor, isInvalid_ ? kInvalidColor : isDarkened_ ? kDarkColor : engine::Vector4{1, 1, 1, 1});
    mesh_->SetParameters(parameters_);
}

void HexCell3D::Flash() {
    if (!hasMesh_ || !Object().IsActive()) return;
    const bool isRunning = flashProgress_ > 0 && flashProgress_ < kFlashFrames;
    flashProgress_ = 0;
    if (!isRunning) flashRoutine_ = StartRoutine(FadeFlash());
}

engine::Routine HexCell3D::FadeFlash() {
    constexpr float kBrightest = 0.78f;
    while (flashProgress_ < kFlashFrames) {
        flash_ = kBrightest * (1 - static_cast<float>(flashProgress_) / kFlashFrames);
        UpdateShader();
        ++flashProgress_;
        co_await engine::NextFrame();
    }
}

void HexCell3D::EndFlash() {
    StopRoutine(flashRoutine_);
    flashProgress_ = 0;
    if (std::exchange(flash_, 0) != 0) UpdateShader();
}

float HexCell3D::WorldHeight() const { return Object().Position().y; }
void HexCell3D::SetWorldHeight(float height) {
    const engine::Vector3 place = Object().Position();
    Object().SetPosition({place.x, height, place.z});
}

float HexCell3D::TargetHeight() const { return baseHeight_ + (isSelected_ ? kSelectedLift : 0) + elevation_; }
void HexCell3D::SetToTargetHeight() { SetWorldHeight(TargetHeight()); }

void HexCell3D::TweenToTargetHeight() {
    KillMoveTween();
    moveTween_ =
        Tween::To(this, &HexCell3D::WorldHeight, &HexCell3D::SetWorldHeight, TargetHeight(), isSelected_ ? 0.25f : 0.6f)
            .Ease(isSelected_ ? Ease::OutBounce : Ease::InOutBack)
            .Delay(isSelected_ ? 0 : 0.2f);
}

void HexCell3D::KillMoveTween() {
    while (moveTween_.IsPlaying()) moveTween_.Complete();  // a bounce ends in a way to its height
}

void HexCell3D::SetHeight(float height) {
    if (height == elevation_) return;
    elevation_ = height;
    Object().IsActive() ? TweenToTargetHeight() : SetToTargetHeight();
}

void HexCell3D::RememberPosition() { baseHeight_ = Object().Position().y; }

void HexCell3D::Bounce() {
    KillMoveTween();
    moveTween_ =
        Tween::PunchPosition(&Object(), {0, 0.2f, 0}, 0.3f).Id(this).OnComplete([this] { TweenToTargetHeight(); });
}

void HexCell3D::ShowBookmarkFlag(bool show) {
    if (!show) {
        if (bookmarkFlag_) bookmarkFlag_->Destroy();
        bookmarkFlag_ = nullptr;
        return;
    }
    if (bookmarkFlag_) return;
    engine::SceneObject* flag = engine::Template::Instantiate("BookmarkFlag", &Object());
    bookmarkFlag_ = flag;
    flag->SetLocalPosition({0, 4, 0});
    Tween::MoveLocal(flag, {}, 0.5f).Ease(Ease::OutElastic);
    Tween::Scale(flag, {1.2f, 0.8f, 1}, 0.1f).Delay(0.3f);
    Tween::Scale(flag, {1, 1, 1}, 0.1f).Delay(0.4f);
}

void HexCell3D::VisibilityChanged(bool visible) {
    if (visible == isVisible_) return;
    isVisible_ = visible;
    if (GameEntity* cell = CellEntity()) {
        ViewModelEntity* model =
            visible ? &ViewModelTools::EnsureViewModel(*models_, *cell) : ViewModelTools::GetViewModel(*models_, *cell);
        if (model) model->isVisible(visible);
    }
    if (!visible) return;
    if (!hasMesh_) ForgetMesh();
    SetToTargetHeight();
}

void HexCell3D::OnDisabled() { EndFlash(); }

void HexCell3D::Reset() {
    KillMoveTween();
    growTween_.Kill();
    Tween::Kill(this);
    StopRoutine(meshRoutine_);
    EndFlash();
    ShowBookmarkFlag(false);
    if (MultiSpriteProgress) MultiSpriteProgress->Object().Destroy();
    MultiSpriteProgress = nullptr;
    mesh_->SetMesh(nullptr);
    resource_ = ResourceType::Count;
    building_ = BuildingType::Count;
    terrain_ = TerrainType::Count;
    isSelected_ = isDarkened_ = isInvalid_ = isVisible_ = hasMesh_ = false;
    cellEntity_ = nullptr;
    elevation_ = 0;
}

const engine::Registered<HexCell3D> kHexCell3D{"HexCell3D"};

}  // namespace game
