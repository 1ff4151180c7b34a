#include <fstream>
#include <gmock/gmock.h>
#include <unistd.h>

#include "engine/Frame.h"
#include "engine/base/Log.h"
#include "engine/device/Window.h"
#include "engine/render/Camera.h"
#include "engine/render/Collider.h"
#include "engine/render/CullingGroup.h"
#include "engine/render/LineRenderer.h"
#include "engine/render/MeshLibrary.h"
#include "engine/render/Shader.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/Scenes.h"
#include "engine/storage/Resources.h"
#include "engine/ui/Template.h"
#include "tests/Allocations.h"
#include "tests/SilentGraphics.h"

namespace engine {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

MATCHER_P(IsNear, place, "") { return (arg - place).Length() < 1e-3f; }

class RenderTests : public testing::Test {
protected:
    RenderTests() {
        Window::Main().Open({"Test", 200, 400, true});
        std::filesystem::remove_all(OwnResources());
        hook_ = Log::Hook([this](const Log::Entry& entry) { log.push_back(entry.text); });
    }
    ~RenderTests() override {
        Scenes::UnloadAll();
        Resources::SetFolder("assets");
        std::filesystem::remove_all(OwnResources());
    }

    /// Ten above the ground, looking straight down with north at the top.
    static Camera* PutCamera(Vector3 place = {0, 10, 0}) {
        SceneObject* object = SceneObject::Create("camera");
        object->SetLocalPosition(place);
        object->SetLocalRotation(Quaternion::AroundAxis({1, 0, 0}, 90));
        return object->Add<Camera>();
    }

    static std::filesystem::path OwnResources() {
        return std::filesystem::path(testing::TempDir()) / ("render" + std::to_string(getpid()));
    }
    static void WriteResource(const std::string& name, std::string_view text) {
        const auto folder = OwnResources();
        std::filesystem::create_directories((folder / name).parent_path());
        std::ofstream(folder / name) << text;
        Resources::SetFolder(folder);
    }

    std::vector<std::string> log;

private:
    Subscription hook_;
};

TEST_F(RenderTests, PlacesLeadFromTheWorldToTheScreenAndBack) {
    EXPECT_EQ(Camera::Main(), nullptr);
    const Camera* camera = PutCamera();
    ASSERT_EQ(Camera::Main(), camera);
    EXPECT_THAT(camera->WorldToScreen({0, 0, 0}), IsNear(Vector3{100, 200, 10}));
    EXPECT_GT(camera->WorldToScreen({1, 0, 0}).x, 100) << "east is on the right";
    EXPECT_GT(camera->WorldToScreen({0, 0, 1}).y, 200) << "north is at the top";
    EXPECT_LT(camera->WorldToScreen({0, 20, 0}).z, 0) << "behind the camera";

    const Vector3 point{1.5f, 2, -2};
    const Vector3 pixel = camera->WorldToScreen(point);
    EXPECT_THAT(camera->ScreenToWorld(pixel), IsNear(point));
    const Ray ray = camera->ScreenRay({pixel.x, pixel.y});
    EXPECT_THAT(ray.At((point - ray.origin).Length()), IsNear(point));

    const Vector4 clip = camera->WorldToClip() * Vector4{point.x, point.y, point.z, 1};
    const Vector3 place = camera->WorldToViewport(point);
    EXPECT_THAT((Vector3{clip.x / clip.w, clip.y / clip.w, 0}), IsNear(Vector3{place.x * 2 - 1, place.y * 2 - 1, 0}));
}

TEST_F(RenderTests, WhoComesIntoViewOrLeavesItIsTold) {
    std::vector<std::string> told;
    const auto say = [&](std::string_view who, bool isVisible) {
        told.push_back(std::string(who) + (isVisible ? "+" : "-"));
    };
    auto* line = SceneObject::Create("line")->Add<LineRenderer>();
    line->SetPoints(std::array{Vector3{-0.5f, 0, 0}, Vector3{0.5f, 0, 0}});
    const Subscription listening = line->visibilityChanged.Subscribe([&](bool isVisible) { say("line", isVisible); });
    CullingGroup group({{{0, 0, 0}, 1}, {{30, 0, 0}, 1}},
                       [&](int index, bool isVisible) { say(std::to_string(index), isVisible); });

    RunFrame();
    EXPECT_THAT(told, IsEmpty()) << "without a camera";
    Camera* camera = PutCamera();
    RunFrame();
    RunFrame();
    EXPECT_THAT(std::exchange(told, {}), ElementsAre("0+", "line+"));
    EXPECT_THAT(group.Visible(), ElementsAre(0));

    camera->Object().SetPosition({30, 10, 0});
    RunFrame();
    EXPECT_THAT(std::exchange(told, {}), ElementsAre("0-", "1+", "line-"));
    line->Object().SetPosition({30, 0, 0});
    RunFrame();
    line->Object().SetActive(false);
    RunFrame();
    EXPECT_THAT(told, ElementsAre("line+", "line-"));
}

TEST_F(RenderTests, ARayHitsTheNearestCellOfItsLayer) {
    const auto put = [](const char* layer, Vector3 place) {
        SceneObject* object = SceneObject::Create("cell");
        object->SetLayer(layer);
        object->SetLocalPosition(place);
        return object->Add<Collider>();
    };
    const Collider* cell = put("Cell", {});
    const Collider* low = put("Cell", {0, -3, 0});
    put("Other", {0, 1, 0});
    const Vector3 down{0, -1, 0};
    EXPECT_EQ(Collider::Hit({{0, 10, 0}, down}, 50, "Cell"), cell);
    EXPECT_EQ(Collider::Hit({{0, 10, 0}, down}, 9, "Cell"), nullptr) << "too far";
    EXPECT_EQ(Collider::Hit({{0, 10, 0.98f}, down}, 50, "Cell"), cell) << "the northern corner";
    EXPECT_EQ(Collider::Hit({{0.85f, 10, 0.6f}, down}, 50, "Cell"), nullptr) << "beside the north-eastern side";
    EXPECT_EQ(Collider::Hit({{-5, -1, 0}, {1, 0, 0}}, 50, "Cell"), cell);
    EXPECT_EQ(Collider::Hit({{-5, -4, 0}, {1, 0, 0}}, 50, "Cell"), low);
    cell->Object().SetActive(false);
    EXPECT_EQ(Collider::Hit({{0, 10, 0}, down}, 50, "Cell"), low);
}

TEST_F(RenderTests, TemplatesHoldWhatStandsInTheWorld) {
    Template::Read(
        "world.ui",
        "Hut: Object layer=Cell + Mesh(Forest_Farm) + Collider\n  sign: Object position=0,1,0 + Sprite(Food)\n");
    const SceneObject* hut = Template::Instantiate("Hut");
    EXPECT_THAT(log, IsEmpty());
    const Bounds bounds = hut->Get<MeshRenderer>()->WorldBounds();
    EXPECT_GT(bounds.center.y + bounds.extents.y, 0.5f);
    EXPECT_EQ(hut->Find("sign")->Get<SpriteRenderer>()->Picture(), "Food");
    EXPECT_EQ(Collider::Hit({{0, 5, 0}, {0, -1, 0}}, 50, "Cell"), hut->Get<Collider>());
}

TEST_F(RenderTests, ABrokenMeshFileNamesThePlaceAndShowsAStandIn) {
    struct {
        const char* line;
        const char* problem;
    } const cases[] = {
        {"blob red 0 0 0 1", "no solid \"blob\""},
        {"box red 0 0 0 1 1", "too few or too many"},
        {"box red 0 0 0 1 1 1 0 0 0", "too few or too many"},
        {"box red 0 0 zero 1 1 1", "\"zero\" is no number"},
        {"box red 0 0 inf 1 1 1", "\"inf\" is no number"},
        {"box mauve 0 0 0 1 1 1", "no colour \"mauve\""},
        {"use house 0 0 0", "no part \"house\""},
        {"use broken7 0 0 0", "no part \"broken7\""},
        {"tile Lake Lava", "no colour \"LavaTop\""},
        {"part good0", "already"},
        {"colour pale FF", "no colour"},
    };
    int number = 0;
    for (const auto& [line, problem] : cases) {
        const std::string suffix = std::to_string(number++), file = "meshes/broken" + suffix + ".txt";
        WriteResource(file, "colour red FF0000\npart good" + suffix + "\n  box red 0 0 0 1 1 1\npart broken" + suffix +
                                "\n  " + line + "\n");
        log.clear();
        MeshLibrary::Load(file);
        ASSERT_EQ(log.size(), 1) << line;
        EXPECT_THAT(log[0], HasSubstr(file + ":5: "));
        EXPECT_THAT(log[0], HasSubstr(problem));
        EXPECT_TRUE(MeshLibrary::Find("good" + suffix));
        const bool wasSolid =
            !std::string_view(line).starts_with("tile") && !std::string_view(line).starts_with("part");
        EXPECT_EQ(MeshLibrary::Find("broken" + suffix)->ChunkCount(), wasSolid ? 1 : 0) << line;
    }
    EXPECT_EQ(MeshLibrary::Find("nothing"), nullptr);
    EXPECT_EQ(MeshLibrary::Find("nothing_more"), nullptr);
}

TEST_F(RenderTests, ABrokenShaderNamesThePlaceAndShowsPink) {
    WriteResource("shaders/broken.vert", "#version 330 core\nvoid main() {\n  gl_Position = nonsense;\n}\n");
    WriteResource("shaders/broken.frag", "#version 330 core\nout vec4 c;\nvoid main() { c = vec4(0); }\n");
    const Subscription drawing = Renderer::Join(Pass::Screen, [](const PassView&) {
        Shader::Get("broken").Use();
        GLuint layout = 0;
        glGenVertexArrays(1, &layout);
        glBindVertexArray(layout);
        glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
    });
    const Image picture = Renderer::TakePicture();
    EXPECT_THAT(log, testing::Contains(testing::AllOf(HasSubstr("shaders/broken.vert"), HasSubstr("nonsense"))));
    EXPECT_EQ(picture.At(1, picture.height - 2), 0xFFFF00FF);
}

TEST_F(RenderTests, AFrameThatLooksLikeTheLastIsNotDrawn) {
    const Camera* camera = PutCamera();
    auto* line = SceneObject::Create("line")->Add<LineRenderer>();
    line->SetPoints(std::array{Vector3{-0.5f, 0, 0}, Vector3{0.5f, 0, 0}});
    Renderer::Draw();
    const SilentGraphics silent;
    const auto isDrawn = [&] {
        const int before = silent.DrawCalls();
        RunFrame(1.0 / 50);
        Renderer::DrawChanges(Renderer::Pace::Smooth);
        return silent.DrawCalls() > before;
    };
    isDrawn();
    EXPECT_FALSE(isDrawn());

    ParameterBlock red;
    red.Set(ParameterId("_Color"), Color{1, 0, 0});
    const struct {
        const char* what;
        std::function<void()> change;
    } kChanges[] = {
        {"moved",
         [&] {
             line->Object().SetLocalPosition({0.1f, 0, 0});
         }},
        {"coloured", [&] { line->SetParameters(red); }},
        {"another mesh", [&] { line->SetWidth(0.3f); }},
        {"the camera",
         [&] {
             camera->Object().SetLocalPosition({0, 9, 0});
         }},
        {"gone", [&] { line->Object().SetActive(false); }},
    };
    for (const auto& [what, change] : kChanges) {
        change();
        EXPECT_TRUE(isDrawn()) << what;
        EXPECT_FALSE(isDrawn()) << what;
    }

    Renderer::KeepPicture(2);
    EXPECT_FALSE(isDrawn());
    EXPECT_TRUE(isDrawn()) << "what has changed meanwhile";
}

TEST_F(RenderTests, AWindowThatNobodyUsesIsDrawnCalmlyAndByTheProcessorRarely) {
    static const char* graphics;
    static const auto ask = glGetString;
    glGetString = [](GLenum what) {
        return what == GL_RENDERER ? reinterpret_cast<const GLubyte*>(graphics) : ask(what);
    };
    int pictures = 0;
    const Subscription counting = Renderer::Join(Pass::Screen, [&](const PassView&) { ++pictures; });
    const auto picturesInTenSeconds = [&](const char* drawnBy) {
        graphics = drawnBy;
        pictures = 0;
        for (int frame = 0; frame < 500; ++frame) {
            RunFrame(1.0 / 50);
            Renderer::Touch();
            Renderer::DrawChanges(Renderer::Pace::Calm);
        }
        return pictures;
    };
    EXPECT_EQ(picturesInTenSeconds("a graphics card"), 125) << "every fourth";
    EXPECT_NEAR(picturesInTenSeconds("llvmpipe"), 10, 1);
    glGetString = ask;
}

struct Counted : WorldGraphic {
    int times = 0;
    void AddTo(PaintBatch&, const Camera&) override { ++times; }
};

TEST_F(RenderTests, ARoofHidesPicturesButNoSigns) {
    PutCamera();
    auto* roof = SceneObject::Create("roof")->Add<LineRenderer>();
    roof->SetWidth(2);
    roof->SetColor({0, 1, 0, 1});
    roof->SetPoints(std::array{Vector3{-1, 2, 0}, Vector3{1, 2, 0}});
    SceneObject* below = SceneObject::Create("picture");
    below->SetLocalRotation(Quaternion::AroundAxis({1, 0, 0}, 90));
    auto* picture = below->Add<SpriteRenderer>();
    picture->SetTint({1, 0, 0, 1});
    const auto isSeen = [] {
        RunFrame();
        const Image image = Renderer::TakePicture();
        return (image.At(image.width / 2, image.height / 2) & 0xFFFF) == 0xFF;
    };
    EXPECT_FALSE(isSeen());
    picture->SetSortingOrder(1);
    EXPECT_TRUE(isSeen());

    const auto* counted = SceneObject::Create("counted")->Add<Counted>();
    RunFrame();
    Renderer::DrawChanges(Renderer::Pace::Smooth);
    EXPECT_EQ(counted->times, 1);
}

TEST_F(RenderTests, OfTwoPicturesAtOnePlaceTheNewerIsSeen) {
    PutCamera();
    std::array<SceneObject*, 2> pictures;
    for (size_t i = 0; i < pictures.size(); ++i) {
        pictures[i] = SceneObject::Create("picture");
        pictures[i]->SetLocalRotation(Quaternion::AroundAxis({1, 0, 0}, 90));
        pictures[i]->Add<SpriteRenderer>()->SetTint(i == 0 ? Color{1, 0, 0, 1} : Color{0, 1, 0, 1});
    }
    for (const uint32_t seen : {0x00FF00u, 0x0000FFu, 0x00FF00u}) {
        RunFrame();
        const Image image = Renderer::TakePicture();
        EXPECT_EQ(image.At(image.width / 2, image.height / 2) & 0xFFFFFF, seen);
        SceneObject* const covered = pictures[seen == 0x00FF00u ? 0 : 1];
        covered->SetActive(false);
        covered->SetActive(true);
    }
}

TEST_F(RenderTests, ASteadyFrameAllocatesNothing) {
    PutCamera();
    for (int i = 0; i < 100; ++i)
        SceneObject::Create("line")->Add<LineRenderer>()->SetPoints(
            std::array{Vector3{-0.5f, 0, 0}, Vector3{0.5f, 0, 0}});
    const auto play = [] {
        RunFrame();
        Renderer::Draw();
    };
    play();
    const SilentGraphics silent;
    play();
    EXPECT_LE(CountAllocations(play), 0);
    EXPECT_GT(silent.DrawCalls(), 0);
}

}  // namespace
}  // namespace engine
