#include <gmock/gmock.h>

#include "engine/base/Log.h"
#include "engine/device/Window.h"
#include "engine/paint/Atlas.h"
#include "engine/paint/Contrast.h"
#include "engine/paint/PaintBatch.h"
#include "engine/paint/PaintPass.h"
#include "engine/paint/Painter.h"
#include "engine/paint/SvgReader.h"
#include "engine/render/Renderer.h"
#include "engine/text/TextLayout.h"

namespace engine {
namespace {

constexpr Color kRed{1, 0, 0}, kGreen{0, 1, 0}, kBlue{0, 0, 1};

float Area(const std::vector<PaintVertex>& vertices) {
    float twice = 0;
    for (size_t quad = 0; quad < vertices.size(); quad += 4) {
        for (size_t i = 0; i < 4; ++i) {
            const Vector3 a = vertices[quad + i].position, b = vertices[quad + (i + 1) % 4].position;
            twice += a.x * b.y - b.x * a.y;
        }
    }
    return twice / 2;
}

TEST(PaintBatchTests, ClippingKeepsWhatLiesInside) {
    const auto corner = [](float x, float y) {
        return PaintVertex{.position = {x, y, 0}, .texture = {x * 2, y * 3}, .color = x > 5 ? ~0u : 0u};
    };
    const std::vector<PaintVertex> quad{corner(0, 0), corner(10, 0), corner(10, 10), corner(0, 10)};
    const float turn = std::sqrt(0.5f);
    const struct {
        Rect clip;
        PaintPlace place;
        float area;
    } kCases[] = {
        {{-1, -1, 20, 20}, {}, 100},
        {{10, 0, 5, 5}, {}, 0},
        {{5, 5, 20, 20}, {}, 25},
        {{2, 3, 4, 5}, {}, 20},
        {{0, 0, 10, 10}, {.origin = {5, 5, 0}, .right = {2, 0, 0}}, 25},
        // A square that stands on its corner in the middle of the rectangle and loses all four.
        {{-6, -6, 12, 12}, {.origin = {0, -10 * turn, 0}, .right = {turn, turn, 0}, .up = {-turn, turn, 0}}, 95.41f},
    };
    for (const auto& [clip, place, area] : kCases) {
        PaintBatch batch;
        batch.Add(quad, place, clip);
        const std::vector<PaintVertex> left(batch.Vertices().begin(), batch.Vertices().end());
        EXPECT_NEAR(Area(left), area, 0.01f);
        for (const PaintVertex& vertex : left) {
            const Vector3 p = place.origin + place.right * (vertex.texture.x / 2) + place.up * (vertex.texture.y / 3);
            EXPECT_NEAR((p - vertex.position).Length(), 0, 1e-3f);
        }
    }
}

TEST(SvgReaderTests, ReadsPicturesAndTellsFaults) {
    constexpr std::string_view kFile = R"(<svg><!-- <symbol> -->
<symbol id="disc" viewBox="0 0 64 64" stroke="#0000FF" stroke-width="8"><circle cx="32" cy="32" r="20" fill="#FF0000"/></symbol>
<symbol id="broken" viewBox="0 0 64 64"><path d="M0 0L8 x"/></symbol>
<symbol id="group" viewBox="0 0 64 32"><g fill="#00FF00"><rect width="32" height="32"/></g><path d="M40 0 40 32" stroke="#FF0000"/></symbol>
<use href="#disc"/><symbol id="open" viewBox="0 0 1 1"></svg>)";
    std::map<std::string, VectorPicture> pictures;
    std::vector<std::string> faults;
    ReadSvg(
        kFile, [&](std::string name, VectorPicture picture) { pictures[name] = std::move(picture); },
        [&](int line, const std::string& fault) { faults.push_back(std::to_string(line) + " " + fault); });
    EXPECT_THAT(faults, testing::ElementsAre(testing::StartsWith("3 broken"), testing::StartsWith("5 open")));
    ASSERT_EQ(pictures.size(), 2);

    const Image disc = pictures["disc"].Draw(32, 32);
    EXPECT_EQ(disc.At(16, 16), 0xFF0000FFu);
    EXPECT_EQ(disc.At(6, 16), 0xFFFF0000u);  // the rim is 4 pixels wide around x = 6
    EXPECT_EQ(disc.At(2, 16), 0u);
    double covered = 0;
    for (const uint32_t pixel : disc.pixels) covered += (pixel >> 24) / 255.0;
    EXPECT_NEAR(covered, std::numbers::pi * 12 * 12, 4);

    const Image group = pictures["group"].Draw(64, 32);
    EXPECT_EQ(group.At(16, 16), 0xFF00FF00u);
    EXPECT_EQ(group.At(39, 16), 0x80000080u);  // half a pixel on either side
}

TEST(AtlasTests, StartsAnewWhenItIsFull) {
    Atlas atlas;
    const int first = atlas.Generation();
    for (int size = 200; atlas.Generation() == first && size < 1000; ++size) atlas.Picture("Food", size, size);
    EXPECT_EQ(atlas.Generation(), first + 1);
    const Atlas::Piece piece = atlas.Picture("missing", 32, 32);
    EXPECT_EQ(atlas.Texture().At(static_cast<int>(piece.corner.x) + 3, static_cast<int>(piece.corner.y) + 16),
              0xFF9A32F0u);
}

TEST(AtlasTests, PicturesOfPixelsAreReplaced) {
    Atlas atlas;
    const auto pixel = [&] {
        const Atlas::Piece piece = atlas.Picture("tile", 1, 1);
        return atlas.Texture().At(static_cast<int>(piece.corner.x), static_cast<int>(piece.corner.y));
    };
    atlas.AddPicture("tile", {2, 1, {0xFF000000, 0xFF0000FF}});
    EXPECT_EQ(pixel(), 0xFF000080u);
    atlas.AddPicture("tile", {1, 1, {0xFFFFFFFF}});
    EXPECT_EQ(pixel(), 0xFFFFFFFFu);
}

TEST(ContrastTests, ColorsBecomeReadableOnTheirSurface) {
    const Color kPanel = Color::Hex(0x3A2A2D), kPaper = Color::Hex(0xFFF4E0);
    const Color kDarkGreen = Color::Hex(0x117711), kGood = Color::Hex(0x8CE63A);
    EXPECT_EQ(Readable(kGood, kPanel), kGood);
    EXPECT_GE(Contrast(Readable(kDarkGreen, kPanel), kPanel), 4.5f);
    EXPECT_GE(Contrast(Readable(kGood, kPaper), kPaper), 4.5f);
    EXPECT_GT(Readable(kDarkGreen, kPanel).g, Readable(kDarkGreen, kPanel).r);  // still green
}

/// Paints into a picture of 100 x 100 pixels.
class PaintPassTests : public testing::Test {
protected:
    void SetUp() override {
        Window::Main().Open({.title = "", .width = 100, .height = 100, .headless = true});
        if (!Window::Main().CanDraw()) GTEST_SKIP() << "no graphics driver";
    }
    Image Paint(const PaintPlace& place = {}, const std::optional<Rect>& clip = {}) {
        PaintBatch batch;
        batch.Add(vertices, place, clip);
        PaintPass pass(atlas);
        const Subscription joined =
            Renderer::Join(Pass::Screen, [&](const PassView& view) { pass.Draw(batch, view.toClip); });
        return Renderer::TakePicture();
    }
    static Color At(const Image& image, int x, int y) {
        const uint32_t pixel = image.At(x, image.height - 1 - y);
        return Color::Hex((pixel & 255) << 16 | (pixel & 0xFF00) | (pixel >> 16 & 255));
    }

    Atlas atlas;
    std::vector<PaintVertex> vertices;
    Painter painter{vertices, atlas, 1};
};

TEST_F(PaintPassTests, BoxesHaveRimsCornersAndGradients) {
    painter.Box({0, 0, 100, 100}, {.top = Color{0, 0, 0}});
    painter.Box({10, 10, 80, 80},
                {.top = kGreen, .bottom = kBlue, .radius = Corners(40, 0), .rimWidth = 5, .rim = kRed});
    const Image image = Paint();
    EXPECT_EQ(At(image, 12, 12), kRed);
    EXPECT_EQ(At(image, 87, 50), kRed);
    EXPECT_EQ(At(image, 14, 86), (Color{0, 0, 0}));  // cut off by the round corner
    EXPECT_EQ(At(image, 9, 50), (Color{0, 0, 0}));
    EXPECT_GT(At(image, 50, 80).g, 0.8f);
    EXPECT_GT(At(image, 50, 20).b, 0.8f);
}

TEST_F(PaintPassTests, KeptVerticesFadeMoveAndAreClipped) {
    painter.Box({0, 0, 50, 50}, {.top = Color{}});
    const Image image = Paint({.origin = {20, 20, 0}, .alpha = 0.5f}, Rect{0, 0, 60, 100});
    const Color background = At(image, 10, 30);
    EXPECT_NEAR(At(image, 30, 30).r, 0.5f + background.r / 2, 0.02f);
    EXPECT_EQ(At(image, 65, 30), background);
}

TEST_F(PaintPassTests, BoxesMayBeTurnedOutOfTheScreen) {
    painter.Box({0, 0, 80, 80}, {.top = kGreen});
    const Image image = Paint({.origin = {10, 10, 0}, .right = {0.5f, 0, 0.866f}});
    EXPECT_EQ(At(image, 45, 50), kGreen);
    EXPECT_NE(At(image, 55, 50), kGreen);
}

TEST_F(PaintPassTests, TextAndPicturesShowWhereTheyWerePlaced) {
    painter.Box({0, 0, 100, 100}, {.top = Color{0, 0, 0}});
    TextLayout text;
    text.Set("<color=#0F0>I</color><sprite name=nowhere>", {.face = FontFace::Black, .size = 60});
    text.Fit({100, 100});
    painter.Text(text, {0, 0});
    const Image image = Paint();
    EXPECT_EQ(At(image, static_cast<int>(text.Glyphs()[0].pen.x) + 9, 50), kGreen);
    const Vector2 sprite = text.Sprites()[0].rect.Center();
    EXPECT_GT(At(image, static_cast<int>(sprite.x) - 25, static_cast<int>(sprite.y)).r, 0.9f);
}

}  // namespace
}  // namespace engine
