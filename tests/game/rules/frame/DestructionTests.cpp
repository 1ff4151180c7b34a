/*
 * Checks that a flagged entity outlives the frame in which its flag is seen and goes in the next
 * one, even if another flagged entity was destroyed by hand in between.
 */
#include "tests/game/Realm.h"

namespace game {
namespace {

TEST(Destruction, WhatMustGoStaysForTheRestOfTheFrame) {
    Realm realm;
    GameContext& game = *realm.contexts.game;
    const EntityRef<GameEntity> cart = game.CreateEntity(), other = game.CreateEntity();
    cart->isDestroy(true);
    other->isDestroy(true);
    realm.PlayFrames(1);
    ASSERT_TRUE(cart.Get());
    EXPECT_TRUE(cart->isDestroy());
    game.DestroyEntity(other.Get());  // somebody was faster
    const EntityRef<GameEntity> reused = game.CreateEntity();
    realm.PlayFrames(1);
    EXPECT_FALSE(cart.Get());
    EXPECT_TRUE(reused.Get());
}

}  // namespace
}  // namespace game
