#include "game/entities/Systems.h"

#include <algorithm>
#include <cctype>
#include <chrono>
#include <numeric>

#include "engine/base/TypeName.h"
#include "game/lib/Text.h"

namespace game {

ISystem::~ISystem() = default;

std::string ISystem::Name() const {
    const std::string name = engine::TypeName(typeid(*this));
    return name.substr(name.rfind(':') + 1);
}

Systems::Systems(bool measures) : measures_(measures) {}
Systems::~Systems() = default;

Systems& Systems::Add(std::unique_ptr<ISystem> system) {
    ISystem* added = systems_.emplace_back(std::move(system)).get();
    if (auto* step = dynamic_cast<IInitializeSystem*>(added)) initializes_.push_back(step);
    if (auto* step = dynamic_cast<IExecuteSystem*>(added)) {
        executes_.push_back(step);
        paused_.push_back(false);
        timings_.emplace_back();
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
        if (!paused_[i]) measures_ ? ExecuteMeasured(i) : executes_[i]->Execute();
    }
}

/// In real time, whatever the game's clock does meanwhile.
void Systems::ExecuteMeasured(size_t index) {
    using Clock = std::chrono::steady_clock;
    const Clock::time_point start = Clock::now();
    executes_[index]->Execute();
    Timing& timing = timings_[index];
    timing.milliseconds += std::chrono::duration<double, std::milli>(Clock::now() - start).count();
    ++timing.count;
}

void Systems::Cleanup() {
    for (ICleanupSystem* system : cleanups_) system->Cleanup();
}

void Systems::TearDown() {
    for (ITearDownSystem* system : tearDowns_) system->TearDown();
}

std::string Systems::GetTimingData() const {
    std::string text;
    AddTimingData(text, 0);
    return text;
}

void Systems::AddTimingData(std::string& text, size_t depth) const {
    constexpr size_t kShown = 6;
    if (!measures_) return;
    std::vector<size_t> order(timings_.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, std::greater(), [this](size_t index) { return timings_[index].milliseconds; });
    order.resize(std::min(order.size(), kShown));
    for (const size_t index : order) {
        const auto& [milliseconds, count] = timings_[index];
        text += std::string(depth, '\t') + executes_[index]->Name() + Format(": {0} / #{1}\n", milliseconds, count);
        if (const auto* group = dynamic_cast<const Systems*>(executes_[index])) group->AddTimingData(text, depth + 1);
    }
}

void Systems::ResetTimingData() {
    if (!measures_) return;
    std::ranges::fill(timings_, Timing());
    for (IExecuteSystem* system : executes_) {
        if (auto* group = dynamic_cast<Systems*>(system)) group->ResetTimingData();
    }
}

Feature::Feature(std::string name, bool measures) : Systems(measures), name_(std::move(name)) {}

std::string Feature::Name() const {
    if (!name_.empty() || !Measures()) return name_;
    std::string spaced;
    for (const char letter : ISystem::Name()) {
        if (std::isupper(static_cast<unsigned char>(letter)) && !spaced.empty()) spaced += ' ';
        spaced += letter;
    }
    return spaced;
}

}  // namespace game
