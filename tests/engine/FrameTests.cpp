/*
 * Runs a component that asks for a draw in the middle of its frame and counts how often the
 * drawing callback is called.
 */
#include <gtest/gtest.h>

#include "engine/Frame.h"
#include "engine/scene/SceneObject.h"
#include "engine/scene/Scenes.h"

namespace engine {
namespace {

struct LongWork final : Component {
    void OnFrame() override { DrawInBetween(); }
};

TEST(FrameTests, LongWorkIsDrawnInBetweenWhereFramesAreDrawn) {
    SceneObject::Create("work")->Add<LongWork>();
    int drawn = 0;
    RunFrame(0.01, [&] { ++drawn; });
    EXPECT_EQ(drawn, 2);
    // The callback from the earlier call isn't kept: the count stays 2 in a frame without one and
    // outside a frame.
    RunFrame(0.01);
    DrawInBetween();
    EXPECT_EQ(drawn, 2);
    Scenes::UnloadAll();
}

}  // namespace
}  // namespace engine
