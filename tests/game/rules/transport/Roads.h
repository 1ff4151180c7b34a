/*
 * Sets up a small map on which only the cart systems run, and gives tests the means to build, send
 * carts and let time pass. The constructor prepares land and clock, adds and initialises the
 * systems and then builds the castle. After that, tests place buildings with Build or BuildHome,
 * hand out rounds with Send or Give, and call Play, which runs the systems frame by frame.
 */
#pragma once
#include <memory>

#include "game/entities/GameEventsContext.h"
#include "game/lib/ResourceTools.h"
#include "game/rules/frame/FreezableFeature.h"
#include "game/rules/frame/System.h"
#include "game/rules/transport/ResourceCollectorExtensions.h"
#include "tests/game/SmallMap.h"

namespace game {

class ProcessResourceCollectorFsmSystem;
class ProcessWaitingSystem;
class MoverUpdateMoveVectorSystem;
class MoveMoverSystem;
class ProcessGridMoverDestinationAdded;
class ProcessMoverDestinationRemoved;
class InvalidatePathCacheSystem;

/// The player's land on a small map, with nothing but carts on it. Loading takes a second.
class Roads : public SmallMap {
protected:
    Roads() {
        data->ResourceCollectorLoadTime = 1;
        for (const HexCoord place : game.terrainData().Data.Points()) At(place).isPlayerOwned(true);
        // PlayFrame adds to the current time, so there has to be one.
        game.SetCurrentTime(0);
        Add<ProcessResourceCollectorFsmSystem>();
        Add<ProcessWaitingSystem>();
        Add<MoverUpdateMoveVectorSystem>();
        Add<MoveMoverSystem>();
        Add<ProcessGridMoverDestinationAdded>();
        Add<ProcessMoverDestinationRemoved>();
        Add<InvalidatePathCacheSystem>();
        systems_.Initialize();
        Build({0, 0}, BuildingType::Castle);
    }

    GameEntity& Build(HexCoord place, BuildingType type, ResourceList stock = {}) {
        GameEntity& cell = At(place);
        cell.ReplaceBuilding(type);
        cell.ReplaceLevel(1);
        // Building on a cell again also replaces its stock, with nothing by default.
        cell.ReplaceResourceTable(stock.Copy());
        return cell;
    }
    /// A building with room for some carts.
    GameEntity& BuildHome(HexCoord place, int carts = 1) {
        GameEntity& home = Build(place, BuildingType::FoodStore);
        // This is only the room; the carts themselves come from Send.
        home.ReplaceResourceCollectorHome(carts);
        return home;
    }
    /// A cart with a round, which it begins at once.
    GameEntity& Send(HexCoord home, ResourceCollectorJobList round, int spawnId = 0) {
        GameEntity& cart = ResourceCollectorExtensions::CreateResourceCollector(game, home, spawnId, 0);
        Give(cart, std::move(round));
        return cart;
    }
    static void Give(GameEntity& cart, ResourceCollectorJobList round) {
        ResourceCollectorJobList& next = cart.resourceCollector().NextJobList;
        // Read before the list is overwritten, since the new round brings a version of its own.
        // Counting on from the old one, say from 3 to 4, marks the round as new even if its stops
        // are the same.
        const int version = next.Version + 1;
        next = std::move(round);
        next.Version = version;
    }

    void PlayFrame(float seconds = 1.0f / 30) {
        game.ReplaceCurrentTime(game.currentTime().Time + seconds);
        systems_.Execute();
        // Events live for one frame: the systems have seen them by now.
        contexts.gameEvents->DestroyAllEntities();
        // A reference to a cart that was marked for destruction is invalid from here on.
        for (GameEntity* gone : game.GetGroup(GameMatcher::Destroy)->GetEntities()) game.DestroyEntity(gone);
    }
    void Play(float seconds) {
        // Rounds up to whole frames, so a short remainder still plays one more.
        for (float left = seconds; left > 0; left -= 1.0f / 30) PlayFrame();
    }

    static double Stock(const GameEntity& cell, ResourceType type = ResourceType::Food) {
        return cell.resourceTable().Amount[type];
    }

private:
    template <class System>
    void Add() {
        systems_.Add(MakeSystem<System>({contexts, systems_, false}));
    }
    // Destroyed before the contexts of the base class, which it uses.
    FreezableFeature systems_{"Roads", contexts};
};

}  // namespace game
