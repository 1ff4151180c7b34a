#include <cstdlib>
#include <filesystem>
#include <set>

#include "engine/render/Renderer.h"
#include "engine/storage/Files.h"
#include "engine/ui/DropDown.h"
#include "tests/engine/ui/InterfaceFixture.h"

namespace engine {
namespace {

struct Size {
    const char* name;
    int width, height;
};
constexpr Size kSizes[] = {{"portrait", 720, 1280}, {"landscape", 1280, 720}, {"small", 360, 640}};

using GalleryTest = InterfaceFixture;

/// With WAINWRIGHT_PICTURES=FOLDER the pictures are kept, for the eye.
TEST_F(GalleryTest, EveryWidgetAndSkinIsDrawnAtThreeSizes) {
    Template::Read("gallery.ui", Files::Read("tests/engine/ui/gallery.ui").value());
    const char* folder = std::getenv("WAINWRIGHT_PICTURES");
    for (const char* page :
         {"GalleryWidgets", "GallerySkins", "GallerySheet", "GalleryTexts", "GallerySettings", "GalleryQuests"}) {
        SceneObject* gallery = Template::Instantiate(page, canvas);
        if (auto* choose = gallery->GetInChildren<DropDown>()) choose->SetOptions({"Question", "Problem"});
        for (const Size& size : kSizes) {
            Window::Main().Resize(size.width, size.height);
            for (int i = 0; i < 3; ++i) RunFrame();
            const Image picture = Renderer::TakePicture();
            if (!Window::Main().CanDraw()) GTEST_SKIP() << "this machine has no graphics driver";
            ASSERT_EQ(picture.width, size.width);
            std::set<uint32_t> colors;
            for (size_t i = 0; i < picture.pixels.size(); i += 17) colors.insert(picture.pixels[i]);
            EXPECT_GT(colors.size(), 200u) << page;  // letters and pictures, not only boxes
            if (folder)
                SavePng(picture, std::filesystem::path(folder) / (std::string(page) + "-" + size.name + ".png"));
        }
        gallery->Destroy();
    }
    EXPECT_THAT(errors, testing::ElementsAre());
}

}  // namespace
}  // namespace engine
