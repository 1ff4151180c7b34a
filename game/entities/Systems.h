#pragma once
#include <memory>
#include <string>
#include <vector>

namespace game {

/// A step of the game's logic. A system has any of the four steps below.
struct ISystem {
    virtual ~ISystem();
    /// For logs and measurements: the name of its class, or the one that a group was given.
    virtual std::string Name() const;
};
struct IInitializeSystem : virtual ISystem {
    virtual void Initialize() = 0;
};
struct IExecuteSystem : virtual ISystem {
    virtual void Execute() = 0;
};
/// Runs each frame after all systems have executed.
struct ICleanupSystem : virtual ISystem {
    virtual void Cleanup() = 0;
};
struct ITearDownSystem : virtual ISystem {
    virtual void TearDown() = 0;
};

/// Runs its systems in the order in which they were added, step by step. It is a system itself, so groups nest. One
/// that is made to measure knows how long each of its systems has executed.
class Systems : public IInitializeSystem, public IExecuteSystem, public ICleanupSystem, public ITearDownSystem {
public:
    explicit Systems(bool measures = false);
    ~Systems() override;

    Systems& Add(std::unique_ptr<ISystem> system);

    /// The group's own system of that class, or none.
    template <class System>
    System* Find() const {
        for (const auto& system : systems_) {
            if (auto* found = dynamic_cast<System*>(system.get())) return found;
        }
        return nullptr;
    }

    void Initialize() override;
    void Execute() override;
    void Cleanup() override;
    void TearDown() override;

    const std::vector<IExecuteSystem*>& ExecuteSystems() const { return executes_; }
    /// One for each of ExecuteSystems; a paused one does not execute. Its other steps go on.
    std::vector<bool>& SystemsPaused() { return paused_; }

    /// A line for each of the six systems that took longest, with their milliseconds and how often they ran. What is in
    /// a group follows it, a tab farther in. Empty for a group that does not measure.
    std::string GetTimingData() const;
    void ResetTimingData();

protected:
    bool Measures() const { return measures_; }

private:
    struct Timing {
        double milliseconds = 0;
        int count = 0;
    };

    void ExecuteMeasured(size_t index);
    void AddTimingData(std::string& text, size_t depth) const;

    const bool measures_;
    std::vector<Timing> timings_;  // one for each of ExecuteSystems
    std::vector<std::unique_ptr<ISystem>> systems_;
    std::vector<IInitializeSystem*> initializes_;
    std::vector<IExecuteSystem*> executes_;
    std::vector<ICleanupSystem*> cleanups_;
    std::vector<ITearDownSystem*> tearDowns_;
    std::vector<bool> paused_;
};

class Feature : public Systems {
public:
    /// One that measures and has no name is called after its class.
    explicit Feature(std::string name, bool measures = false);
    std::string Name() const override;

private:
    const std::string name_;
};

}  // namespace game
