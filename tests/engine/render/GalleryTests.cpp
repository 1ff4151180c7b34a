#include <cstdlib>
#include <gmock/gmock.h>
#include <set>

#include "engine/Frame.h"
#include "engine/device/Window.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/LineRenderer.h"
#include "engine/render/MeshLibrary.h"
#include "engine/render/MeshPicture.h"
#include "engine/render/Particles.h"
#include "engine/render/Renderer.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/Scenes.h"

namespace engine {
namespace {

// Draws what the player sees. With PICTURES=FOLDER in the environment the pictures are saved there in full size.

const char* PicturesFolder() { return std::getenv("PICTURES"); }

void Save(const Image& image, const std::string& name) {
    if (!PicturesFolder()) return;
    EXPECT_TRUE(SavePng(image, std::filesystem::path(PicturesFolder()) / (name + ".png")));
}

struct Tile {
    int x, y;  // pointy-top axial coordinates
    const char* mesh;
};

constexpr float kClaimable = -0.7f, kLocked = -1.65f;

// A young realm with all that surrounds it.
const std::vector<Tile> kOwned{
    {-1, 3, "ForesterLodge"}, {-2, 2, "Hunter"},    {-1, 2, "Woodcutter"},   {0, 2, "Shaman"},
    {-2, 1, "Foodgatherer"},  {-1, 1, "FoodStore"}, {0, 1, "Library"},       {1, 1, "University"},
    {-2, 0, "Grassland"},     {-1, 0, "Farm"},      {0, 0, "Castle"},        {1, 0, "Bakery"},
    {2, 0, "Carpentry"},      {-1, -1, "Kiln"},     {0, -1, "Winery"},       {1, -1, "Stockpile"},
    {2, -1, "Sawmill"},       {0, -2, "Grassland"}, {1, -2, "FishermanHut"}, {2, -2, "Bridge"},
};
const std::vector<Tile> kClaimableTiles{
    {-2, 4, "Forest"},   {-1, 4, "Mountain"},   {-3, 3, "Forest"},    {-2, 3, "Forest"},     {0, 3, "Forest"},
    {-3, 2, "Swamp"},    {1, 2, "Mountain_2"},  {-3, 1, "Swamp"},     {2, 1, "Collectible"}, {-3, 0, "BanditSmall"},
    {3, 0, "Grassland"}, {-2, -1, "Grassland"}, {3, -1, "Grassland"}, {-1, -2, "Desert"},    {3, -2, "UnlockShrine"},
    {0, -3, "Water"},    {1, -3, "Water"},      {2, -3, "Water"},     {3, -3, "Water"},
};
const std::vector<Tile> kLockedTiles{
    {-3, 4, "Mountain_2"}, {0, 4, "Mountain"}, {-4, 4, "Mountain"},  {-4, 3, "Swamp"},      {1, 3, "Mountain"},
    {2, 2, "Mountain"},    {3, 1, "Forest"},   {4, 0, "Forest"},     {4, -1, "Forest"},     {4, -2, "Forest"},
    {4, -3, "Grassland"},  {-4, 1, "Swamp"},   {-4, 2, "Grassland"}, {-3, -1, "Grassland"}, {-2, -2, "Desert"},
    {-1, -3, "Desert"},    {0, -4, "Desert"},  {1, -4, "Ocean"},     {2, -4, "Ocean"},      {3, -4, "Ocean"},
    {4, -4, "Ocean"},
};

struct Cart {
    float x, z, turn;
    const char* category;
};
const std::vector<Cart> kCarts{{-1.75f, -2.7f, 180, "food"},    {-2.55f, -2.0f, 125, "material"},
                               {-1.35f, 0.75f, 50, "food"},     {1.35f, 2.2f, 60, "science"},
                               {1.7f, -1.55f, 180, "material"}, {2.4f, -2.1f, 235, "material"}};

Vector3 PlaceOf(int x, int y, float height) {
    return {std::sqrt(3.0f) * (static_cast<float>(x) + static_cast<float>(y) / 2), height,
            1.5f * static_cast<float>(y)};
}

SceneObject* Put(const Mesh* mesh, Vector3 place, float turn = 0, float scale = 1) {
    SceneObject* object = SceneObject::Create("thing");
    object->SetLocalPosition(place);
    object->SetLocalRotation(Quaternion::AroundAxis({0, 1, 0}, -turn));
    object->SetLocalScale({scale, scale, scale});
    object->Add<MeshRenderer>(mesh);
    return object;
}

void PutTiles(const std::vector<Tile>& tiles, float height) {
    static const std::set<std::string_view> kLands{"Grassland", "Forest", "Mountain", "Mountain_2",
                                                   "Water",     "Ocean",  "Swamp",    "Desert"};
    for (const auto& [x, y, mesh] : tiles) {
        const int turns = kLands.contains(mesh) ? (x * 2 + y * 3 + 60) % 6 : 0;  // so that no two neighbours look alike
        Put(MeshLibrary::Find(mesh), PlaceOf(x, y, height), static_cast<float>(turns * 60));
    }
}

void PutLine(Color color, std::initializer_list<Vector3> points) {
    auto* line = SceneObject::Create("line")->Add<LineRenderer>();
    line->SetColor(color);
    line->SetPoints(std::vector(points));
}

/// Lines along all sides of owned tiles that face other land.
void PutBorder() {
    std::set<std::pair<int, int>> owned;
    for (const Tile& tile : kOwned) owned.insert({tile.x, tile.y});
    constexpr std::array<std::array<int, 2>, 6> kSides{{{1, 0}, {0, 1}, {-1, 1}, {-1, 0}, {0, -1}, {1, -1}}};
    for (const auto& [x, y] : owned)
        for (size_t i = 0; i < kSides.size(); ++i) {
            if (owned.contains({x + kSides[i][0], y + kSides[i][1]})) continue;
            const auto corner = [&](float side) {
                const float angle = (side - 0.5f) * std::numbers::pi_v<float> / 3;
                return PlaceOf(x, y, -0.18f) + Vector3{std::cos(angle), 0, std::sin(angle)};
            };
            PutLine(Color::Hex(0xFFF6DC), {corner(static_cast<float>(i)), corner(static_cast<float>(i) + 1)});
        }
}

void PutRealm() {
    PutTiles(kOwned, 0);
    PutTiles(kClaimableTiles, kClaimable);
    PutTiles(kLockedTiles, kLocked);
    PutBorder();
    for (const auto& [x, z, turn, category] : kCarts)
        Put(MeshLibrary::Find(std::string("cart/") + category), {x, 0, z}, turn, 1.45f);

    std::set<std::pair<int, int>> known;
    for (const auto* tiles : {&kOwned, &kClaimableTiles, &kLockedTiles})
        for (const Tile& tile : *tiles) known.insert({tile.x, tile.y});
    for (int y = -7; y < 16; ++y)
        for (int x = -14; x < 14; ++x)
            if (!known.contains({x, y})) Put(MeshLibrary::Find("Undiscovered"), PlaceOf(x, y, kLocked));
}

/// As the game shows the map at rest.
Camera* PutCamera(Vector3 focus) {
    SceneObject* object = SceneObject::Create("camera");
    object->SetLocalRotation(Quaternion::AroundAxis({1, 0, 0}, 50));
    object->SetLocalPosition(focus + Vector3{0, 14, -14 / std::tan(50 * std::numbers::pi_v<float> / 180)});
    return object->Add<Camera>();
}

/// The sign of a rare good on a tile, facing up.
void PutSign(const char* picture, Vector3 place) {
    SceneObject* object = SceneObject::Create("sign");
    object->SetLocalPosition(place);
    object->SetLocalRotation(Quaternion::AroundAxis({1, 0, 0}, 90));
    object->SetLocalScale({0.7f, 0.7f, 0.7f});
    object->Add<SpriteRenderer>()->SetPicture(picture);
}

/// The rim of a chosen tile.
void PutRing(int x, int y, float height) {
    std::vector<Vector3> corners;
    for (int i = 0; i <= 6; ++i) {
        const float angle = (static_cast<float>(i) + 0.5f) * std::numbers::pi_v<float> / 3;
        corners.push_back(PlaceOf(x, y, height) + 0.955f * Vector3{std::cos(angle), 0, std::sin(angle)});
    }
    auto* ring = SceneObject::Create("ring")->Add<LineRenderer>();
    ring->SetColor(Color::Hex(0xFFD23C));
    ring->SetPoints(corners);
}

class GalleryTests : public testing::Test {
protected:
    GalleryTests() {
        if (PicturesFolder()) scale_ = 2;
        Window::Main().Open({"Gallery", 360 * scale_, 640 * scale_, true});
    }
    ~GalleryTests() override { Scenes::UnloadAll(); }

    int scale_ = 1;
};

/// The colour at a place of the world, when nothing stands in the way.
Color At(const Image& picture, Vector3 place) {
    const Vector3 pixel = Camera::Main()->WorldToScreen(place);
    if (!Rect{0, 0, static_cast<float>(picture.width), static_cast<float>(picture.height)}.Contains(
            {pixel.x, pixel.y})) {
        ADD_FAILURE() << "not in the picture";
        return {};
    }
    const uint32_t value = picture.At(static_cast<int>(pixel.x), picture.height - 1 - static_cast<int>(pixel.y));
    return Color::Hex((value & 255) << 16 | (value & 0xFF00) | (value >> 16 & 255));
}

MATCHER_P(IsAbout, color, "") {
    const float difference =
        std::max({std::abs(arg.r - color.r), std::abs(arg.g - color.g), std::abs(arg.b - color.b)});
    *result_listener << "differs by " << difference;
    return difference < 0.04f;
}

TEST_F(GalleryTests, TheRealmInItsLight) {
    PutRealm();
    PutCamera({0.35f, 0, 0.3f});
    RunFrame();
    const Image picture = Renderer::TakePicture();
    Save(picture, "world");

    const Color grass = Color::Hex(0xA2CC5E), water = Color::Hex(0x55C6DA), pale = Color::Hex(0xDECCCC);
    EXPECT_THAT(At(picture, PlaceOf(0, -2, 0) + Vector3{0, 0, -0.75f}), IsAbout(grass))
        << "sunlit land shows its colour";
    EXPECT_THAT(At(picture, PlaceOf(1, -3, kClaimable)), IsAbout(Lerp(water, pale, 0.34f * kClaimable / kLocked)))
        << "low land pales";
    EXPECT_THAT(At(picture, PlaceOf(0, -2, -0.18f) + Vector3{-0.45f, 0, -0.78f}), IsAbout(Color::Hex(0xFFF6DC)))
        << "the border";
    EXPECT_LT(At(picture, PlaceOf(0, 0, 0) + Vector3{0.84f, 0, 0.1f}).g, grass.g * 0.8f) << "the castle's shadow";
}

TEST_F(GalleryTests, SignsAndSparksInTheWorld) {
    PutRealm();
    PutRing(0, 3, kClaimable);
    const Vector3 sea = PlaceOf(1, -3, kClaimable + 0.02f);
    PutSign("Hardwood", sea);
    SceneObject* fire = SceneObject::Create("fire");
    fire->SetLocalPosition({0, 1.2f, -1});
    const auto* sparks = fire->Add<Particles>();
    PutCamera({0.35f, 0, -0.5f});
    for (int i = 0; i < 60; ++i) RunFrame();
    EXPECT_GT(sparks->Count(), 10);
    const Image picture = Renderer::TakePicture();
    Save(picture, "signs");
    EXPECT_GT(At(picture, sea).r, At(picture, sea).b) << "a brown sign on blue water";
}

TEST_F(GalleryTests, EveryTileAsAPicture) {
    constexpr int kColumns = 9, kWidth = 143, kHeight = 200;
    const std::vector<std::string_view> rows[] = {
        {"Grassland", "Forest", "Mountain", "Mountain_2", "Water", "Swamp", "Ocean", "Desert", "Undiscovered"},
        {"Foodgatherer", "Farm", "Hunter", "Winery", "HerbalistHut", "FishermanHut", "Bakery", "ButcherShop",
         "FoodStore"},
        {"Woodcutter", "Sawmill", "ClayPit", "Quarry", "Kiln", "ForesterLodge", "Carpentry", "Stockpile"},
        {"Shaman", "AdeptShack", "PaperMill", "OutcastHovel", "Bookbinder", "SquidFisher", "MangroveFarm",
         "VolcanoOutpost", "Library"},
        {"Settlement", "Castle", "University", "Academy", "VillageCenter", "TradingPost", "Bridge", "TunnelPicture"},
        {"UnlockShrine", "PortalTower", "BanditSmall", "BanditMedium", "BanditLarge", "Collectible"}};
    Image sheet{kColumns * kWidth, static_cast<int>(std::size(rows)) * kHeight};
    sheet.pixels.resize(static_cast<size_t>(sheet.width * sheet.height));
    int top = 0;
    for (const auto& row : rows) {
        int left = 0;
        for (const std::string_view name : row) {
            const Mesh* mesh = MeshLibrary::Find(name);
            ASSERT_TRUE(mesh) << name;
            const Image tile = DrawMeshPicture(*mesh, kWidth, kHeight);
            EXPECT_EQ(tile.At(kWidth / 2, kHeight - 40) >> 24, 255) << name;
            EXPECT_EQ(tile.At(0, kHeight - 1) >> 24, 0) << name;
            for (int y = 0; y < kHeight; ++y)
                std::copy_n(&tile.pixels[static_cast<size_t>(y * kWidth)], kWidth,
                            &sheet.pixels[static_cast<size_t>((top + y) * sheet.width + left)]);
            left += kWidth;
        }
        top += kHeight;
    }
    Save(sheet, "tiles");
}

}  // namespace
}  // namespace engine
