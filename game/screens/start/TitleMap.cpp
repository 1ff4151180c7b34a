#include "engine/render/LineRenderer.h"
#include "engine/render/MeshLibrary.h"
#include "engine/render/MeshRenderer.h"
#include "engine/ui/Registered.h"
#include "game/lib/GridExt.h"

namespace game {
namespace {

using engine::SceneObject;
using engine::Vector3;

constexpr int kRadius = 7;

struct Tile {
    HexCoord cell;
    const char* mesh;
};
constexpr Tile kKingdom[] = {{{0, 0}, "Castle"},     {{-1, 1}, "Farm"},      {{0, 1}, "University"}, {{1, 0}, "Bakery"},
                             {{-1, 0}, "Grassland"}, {{0, -1}, "Grassland"}, {{1, -1}, "Stockpile"}};

struct Cart {
    Vector3 position;
    float turn;
    const char* mesh;
};
constexpr Cart kCarts[] = {{{-1.45f, 0, -0.1f}, 55, "cart/food"}, {{-0.1f, 0, -1.15f}, 0, "cart/material"}};

Vector3 PlaceOf(HexCoord cell, float height) {
    const float x = static_cast<float>(cell.x), y = static_cast<float>(cell.y);
    return {std::sqrt(3.0f) * (x + y / 2), height, 1.5f * y};
}

const char* OwnedMesh(HexCoord cell) {
    const auto tile = std::ranges::find(kKingdom, cell, &Tile::cell);
    return tile == std::end(kKingdom) ? nullptr : tile->mesh;
}

}  // namespace

/// A small kingdom in the middle of undiscovered land: the picture behind the name of the game.
class TitleMap : public engine::Component {
public:
    void OnCreated() override {
        for (int x = -kRadius; x <= kRadius; ++x) {
            for (int y = -kRadius; y <= kRadius; ++y) ShowCell({x, y});
        }
        for (const Cart& cart : kCarts) Show(cart.mesh, cart.position, cart.turn)->SetLocalScale({1.45f, 1.45f, 1.45f});
    }

private:
    void ShowCell(HexCoord cell) {
        const int distance = GridExt::DistanceToPoint(cell, HexCoord::Zero);
        const float turn = static_cast<float>((cell.x * 5 + cell.y * 3 + 60) % 6) * 60;
        if (const char* mesh = OwnedMesh(cell)) {
            Show(mesh, PlaceOf(cell, 0), 0);
            ShowBorder(cell);
        } else if (distance <= 2) {
            Show("Grassland", PlaceOf(cell, -0.7f), turn);
        } else if (distance <= kRadius) {
            Show("Undiscovered", PlaceOf(cell, -1.65f), turn);
        }
    }

    /// Lines on the sides that have foreign land behind them.
    void ShowBorder(HexCoord cell) {
        for (size_t side = 0; side < GridExt::HEX_POINTS.size(); ++side) {
            if (OwnedMesh(cell + GridExt::NEIGHBOURS_CLOCKWISE[side])) continue;
            const engine::Vector2 from = GridExt::HEX_POINTS[side], to = GridExt::HEX_POINTS[(side + 1) % 6];
            auto* line = SceneObject::Create("Border", &Object())->Add<engine::LineRenderer>();
            line->Object().SetLocalPosition(PlaceOf(cell, 0));
            line->SetPoints(std::array{Vector3{from.x, 0, from.y}, Vector3{to.x, 0, to.y}});
            line->SetColor(engine::Color::Hex(0xFFF6DC));
        }
    }

    SceneObject* Show(const char* mesh, Vector3 position, float turn) {
        SceneObject* object = SceneObject::Create(mesh, &Object());
        object->SetLocalPosition(position);
        object->SetLocalRotation(engine::Quaternion::AroundAxis({0, 1, 0}, turn));
        object->Add<engine::MeshRenderer>(engine::MeshLibrary::Find(mesh));
        return object;
    }
};

const engine::Registered<TitleMap> kTitleMap{"TitleMap"};

}  // namespace game
