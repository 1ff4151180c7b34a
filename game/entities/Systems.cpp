#include "game/entities/Systems.h"

#include "engine/base/TypeName.h"

namespace game {

ISystem::~ISystem() = default;

std::string ISystem::Name() const {
    const std::string name = engine::TypeName(typeid(*this));
    return name.substr(name.rfind(':') + 1);
}

Systems::Systems() = default;
Systems::~Systems() = default;

Systems& Systems::Add(std::unique_ptr<ISystem> system) {
    ISystem* added = systems_.emplace_back(std::move(system)).get();
    if (auto* step = dynamic_cast<IInitializeSystem*>(added)) initializes_.push_back(step);
    if (auto* step = dynamic_cast<IExecuteSystem*>(added)) {
        executes_.push_back(step);
        paused_.push_back(false);
    }
    if (auto* step = dynamic_cast<ICleanupSystem*>(added)) cleanups_.push_back(step);
    if (auto* step = dynamic_cast<ITearDownSystem*>(added)) tearDowns_.push_back(step);
    return *this;
}

void Systems::Initialize() {
    for (IInitializeSystem* system : initializes_) system->Initialize();
}

void Systems::Execute() {
    for (size_t i = 0; i < executes_.size(); ++i) {
        if (!paused_[i]) executes_[i]->Execute();
    }
}

void Systems::Cleanup() {
    for (ICleanupSystem* system : cleanups_) system->Cleanup();
}

void Systems::TearDown() {
    for (ITearDownSystem* system : tearDowns_) system->TearDown();
}

Feature::Feature(std::string name) : name_(std::move(name)) {}

}  // namespace game
