#pragma once
#include <vector>

#include "engine/base/Event.h"
#include "game/entities/Systems.h"

namespace game {

/// Keeps something up to date: when what it watches has changed, it updates in its next turn, once however many changes
/// there were.
class UpdatingSystem : public IInitializeSystem, public IExecuteSystem, public ITearDownSystem {
public:
    void Initialize() override {
        listening_.clear();
        isDirty_ = true;
        Watch();
    }
    void Execute() override {
        if (!isDirty_ || !IsWanted()) return;
        Update();
        isDirty_ = false;
    }
    void TearDown() override { listening_.clear(); }

protected:
    /// Listens, by Keep, to what calls for an update.
    virtual void Watch() = 0;
    virtual void Update() = 0;
    /// While it is not, changes wait.
    virtual bool IsWanted() const { return true; }

    void Keep(engine::Subscription subscription) { listening_.push_back(std::move(subscription)); }
    void MarkDirty() { isDirty_ = true; }
    /// A listener for any event.
    auto Marking() {
        return [this](auto&&...) { isDirty_ = true; };
    }

private:
    std::vector<engine::Subscription> listening_;
    bool isDirty_ = false;
};

}  // namespace game
