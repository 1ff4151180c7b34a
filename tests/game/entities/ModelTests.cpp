// Plays the same random changes on a context and on a naive model of its rules, and compares all that can be seen:
// the order of events and members, errors, reused entities and components. Listeners make changes of their own.

#include <gtest/gtest.h>
#include <map>
#include <random>

#include "game/entities/GameMetaStateContext.h"
#include "game/entities/framework/Errors.h"

namespace game {
namespace {

// The components that take part, by ascending index: one with a key for one entity, a plain one, a flag, and one with a
// key for many.
enum Component { kItemId, kLevel, kLockMark, kTxOrigin, kComponents };
constexpr int kIndices[] = {GameMetaStateComponentsLookup::ItemId, GameMetaStateComponentsLookup::Level,
                            GameMetaStateComponentsLookup::LockMark, GameMetaStateComponentsLookup::TxOrigin};

struct Condition {
    std::vector<int> all, any, none;
    std::vector<int> Named() const {
        std::vector<int> named = all;
        named.insert(named.end(), any.begin(), any.end());
        named.insert(named.end(), none.begin(), none.end());
        return named;
    }
};
using Match = GameMetaStateMatcher;
const std::pair<Condition, Matcher<GameMetaStateEntity>> kGroups[] = {
    {{{kItemId}, {}, {}}, Match::ItemId},  // the groups of the two indices come first
    {{{kTxOrigin}, {}, {}}, Match::TxOrigin},
    {{{kLevel}, {}, {}}, Match::Level},
    {{{kLevel, kLockMark}, {}, {}}, Match::AllOf(Match::Level, Match::LockMark)},
    {{{}, {kLevel, kTxOrigin}, {kLockMark}}, Match::AnyOf(Match::Level, Match::TxOrigin).NoneOf(Match::LockMark)},
    {{{kItemId}, {}, {kLevel}}, Match::AllOf(Match::ItemId).NoneOf(Match::Level)}};
constexpr int kGroupCount = std::size(kGroups);

enum Kind { kAdded, kRemoved, kUpdated };

/// What the test asks of both worlds. An entity is known by the number of its object, which stays when it is reused.
class World {
public:
    using Listener = std::function<void(int object, int component, int value)>;
    virtual ~World() = default;
    virtual int Create() = 0;
    virtual void Destroy(int object) = 0;
    virtual void Set(int object, int component, int value, bool replace) = 0;
    /// Replaces the component with itself.
    virtual void Publish(int object, int component) = 0;
    virtual void Remove(int object, int component) = 0;
    virtual int OldValue(int component) = 0;  // that the next new component would have; it is used up
    virtual void Listen(int listener, int group, Kind kind, Listener call) = 0;
    virtual void EndListening(int listener) = 0;
    virtual void Collect(bool clear) = 0;
    /// Everything that is not told by events.
    virtual std::string Look() = 0;
};

class RealWorld : public World {
public:
    RealWorld() {
        for (const auto& [condition, matcher] : kGroups) context_.GetGroup(matcher);
        collector_ = std::make_unique<Collector<GameMetaStateEntity>>(std::vector<Trigger<GameMetaStateEntity>>{
            {context_.GetGroup(kGroups[3].second), GroupEvent::AddedOrRemoved},
            {context_.GetGroup(kGroups[4].second)}});
    }
    int Create() override { return Number(context_.CreateEntity()); }
    void Destroy(int object) override { context_.DestroyEntity(objects_[object]); }
    void Set(int object, int component, int value, bool replace) override {
        GameMetaStateEntity& entity = *objects_[object];
        switch (component) {
            case kItemId:
                return replace ? entity.ReplaceItemId(value) : entity.AddItemId(value);
            case kLevel:
                return replace ? entity.ReplaceLevel(value) : entity.AddLevel(value);
            case kTxOrigin:
                return replace ? entity.ReplaceTxOrigin(value) : entity.AddTxOrigin(value);
            default:
                entity.isLockMark(true);
        }
    }
    void Publish(int object, int component) override {
        objects_[object]->ReplaceComponent(kIndices[component], objects_[object]->GetComponent(kIndices[component]));
    }
    void Remove(int object, int component) override { objects_[object]->RemoveComponent(kIndices[component]); }
    int OldValue(int component) override {
        if (component == kLockMark) return 0;
        return ValueOf(component, context_.GetEntities()[0]->CreateComponent(kIndices[component]));
    }
    void Listen(int listener, int group, Kind kind, Listener call) override {
        Group<GameMetaStateEntity>& heard = *context_.GetGroup(kGroups[group].second);
        const auto tell = [this, call](GameMetaStateEntity& entity, int index, void* component) {
            const int c = static_cast<int>(std::find(kIndices, kIndices + kComponents, index) - kIndices);
            call(Number(&entity), c, ValueOf(c, component));
        };
        subscriptions_[listener] =
            kind == kAdded ? heard.OnEntityAdded.Subscribe(tell)
            : kind == kRemoved
                ? heard.OnEntityRemoved.Subscribe(tell)
                : heard.OnEntityUpdated.Subscribe([tell](GameMetaStateEntity& entity, int index, void*,
                                                         void* component) { tell(entity, index, component); });
    }
    void EndListening(int listener) override { subscriptions_.erase(listener); }
    void Collect(bool clear) override {
        if (clear) return collector_->ClearCollectedEntities();
        collector_->AddEntity(*context_.GetEntities()[0]);
    }
    std::string Look() override {
        std::string seen;
        const auto list = [&](const auto& set) {
            seen += '[';
            for (GameMetaStateEntity* entity : set) seen += std::to_string(Number(entity)) + ' ';
            seen += ']';
        };
        list(context_.GetEntities());
        for (const auto& [condition, matcher] : kGroups) list(context_.GetGroup(matcher)->GetEntities());
        list(collector_->collectedEntities());
        for (int key = 0; key < 4; ++key) {
            GameMetaStateEntity* item = context_.GetEntityWithItemId(key);
            seen += item ? std::to_string(Number(item)) : "-";
            list(context_.GetEntitiesWithTxOrigin(key));
        }
        for (GameMetaStateEntity* entity : context_.GetEntities()) {
            seen += std::to_string(entity->creationIndex()) + '*' + std::to_string(entity->retainCount()) + ' ';
        }
        return seen + std::to_string(context_.reusableEntitiesCount()) + ' ' +
               std::to_string(context_.retainedEntitiesCount());
    }

private:
    int Number(GameMetaStateEntity* entity) {
        const auto [known, isNew] = numbers_.emplace(entity, static_cast<int>(objects_.size()));
        if (isNew) objects_.push_back(entity);
        return known->second;
    }
    static int ValueOf(int component, const void* instance) {
        return component == kLockMark ? 0 : *static_cast<const int*>(instance);
    }

    GameMetaStateContext context_;
    std::unique_ptr<Collector<GameMetaStateEntity>> collector_;
    std::vector<GameMetaStateEntity*> objects_;
    std::map<GameMetaStateEntity*, int> numbers_;
    std::map<int, engine::Subscription> subscriptions_;
};

class NaiveWorld : public World {
    struct Set_ {  // members by place; a new one takes the place freed last
        std::vector<int> places, freed;
        std::vector<int> List() const {
            std::vector<int> members;
            std::ranges::copy_if(places, std::back_inserter(members), [](int member) { return member >= 0; });
            return members;
        }
        bool Has(int member) const { return std::ranges::find(places, member) != places.end(); }
        bool Add(int member) {
            if (Has(member)) return false;
            if (freed.empty()) {
                places.push_back(member);
            } else {
                places[freed.back()] = member;
                freed.pop_back();
            }
            return true;
        }
        bool Remove(int member) {
            const auto place = std::ranges::find(places, member);
            if (place == places.end()) return false;
            *place = -1;
            freed.push_back(static_cast<int>(place - places.begin()));
            if (List().empty()) *this = {};
            return true;
        }
    };
    struct Object {
        int creationIndex = 0, holders = 0;
        bool enabled = false;
        std::map<int, int*> components;
    };
    struct Heard {
        int listener;
        std::shared_ptr<bool> alive;
        Listener call;
    };
    struct Group_ {
        Set_ members;
        std::vector<Heard> heard[3];
    };

public:
    NaiveWorld() {
        for (int group : {0, 1}) {
            const auto index = [this, group](bool add) {
                return [this, group, add](int object, int, int key) { Index(group, key, object, add); };
            };
            Listen(-1, group, kAdded, index(true));
            Listen(-1, group, kRemoved, index(false));
        }
        const auto collect = [this](int object, int, int) { Gather(object); };
        Listen(-1, 3, kAdded, collect);
        Listen(-1, 3, kRemoved, collect);
        Listen(-1, 4, kAdded, collect);
    }

    int Create() override {
        int object = static_cast<int>(objects_.size());
        if (reusable_.empty()) {
            objects_.emplace_back();
        } else {
            object = reusable_.back();
            reusable_.pop_back();
        }
        objects_[object].creationIndex = nextIndex_++;
        objects_[object].enabled = true;
        objects_[object].holders = 1;
        live_.Add(object);
        return object;
    }
    void Destroy(int object) override {
        if (!live_.Remove(object)) throw ContextDoesNotContainEntityException("");
        objects_[object].enabled = false;
        for (int component = 0; component < kComponents; ++component) {
            if (objects_[object].components.contains(component)) TakeAway(object, component);
        }
        Release(object);
    }
    void Set(int object, int component, int value, bool replace) override {
        if (component == kLockMark) {
            if (!objects_[object].components.contains(component)) Store(object, component, nullptr, false);
            return;
        }
        int* instance = Take(component);
        *instance = value;
        Store(object, component, instance, replace);
    }
    void Publish(int object, int component) override {
        if (!objects_[object].components.contains(component)) throw EntityDoesNotHaveComponentException("");
        Store(object, component, objects_[object].components[component], true);
    }
    void Remove(int object, int component) override {
        if (!objects_[object].enabled) throw EntityIsNotEnabledException("");
        if (!objects_[object].components.contains(component)) throw EntityDoesNotHaveComponentException("");
        TakeAway(object, component);
    }
    int OldValue(int component) override {
        int* instance = component == kLockMark ? nullptr : Take(component);
        return instance ? *instance : 0;
    }
    void Listen(int listener, int group, Kind kind, Listener call) override {
        groups_[group].heard[kind].push_back({listener, std::make_shared<bool>(true), std::move(call)});
    }
    void EndListening(int listener) override {
        for (Group_& group : groups_) {
            for (std::vector<Heard>& heard : group.heard) {
                for (const Heard& one : heard) *one.alive &= one.listener != listener;
                std::erase_if(heard, [](const Heard& one) { return !*one.alive; });
            }
        }
    }
    void Collect(bool clear) override {
        if (!clear) return Gather(live_.List()[0]);
        for (int object : collected_.List()) Release(object);
        collected_ = {};
    }
    std::string Look() override {
        std::string seen;
        const auto list = [&](const Set_& set) {
            seen += '[';
            for (int object : set.List()) seen += std::to_string(object) + ' ';
            seen += ']';
        };
        list(live_);
        for (const Group_& group : groups_) list(group.members);
        list(collected_);
        for (int key = 0; key < 4; ++key) {
            seen += items_.contains(key) ? std::to_string(items_[key]) : "-";
            list(origins_[key]);
        }
        for (int object : live_.List()) {
            seen +=
                std::to_string(objects_[object].creationIndex) + '*' + std::to_string(objects_[object].holders) + ' ';
        }
        const size_t retained = objects_.size() - reusable_.size() - live_.List().size();
        return seen + std::to_string(reusable_.size()) + ' ' + std::to_string(retained);
    }

private:
    struct Telling {
        NaiveWorld& world;
        int object;
        Telling(NaiveWorld& w, int changed) : world(w), object(changed) { ++world.objects_[object].holders; }
        ~Telling() { world.Release(object); }
    };

    int* Take(int component) {
        std::vector<int*>& spare = spare_[component];
        if (spare.empty()) return instances_.emplace_back(std::make_unique<int>(0)).get();
        int* instance = spare.back();
        spare.pop_back();
        return instance;
    }
    void Store(int object, int component, int* instance, bool replace) {
        if (!objects_[object].enabled) throw EntityIsNotEnabledException("");
        const bool has = objects_[object].components.contains(component);
        if (has && !replace) throw EntityAlreadyHasComponentException("");
        if (component == kItemId && items_.contains(*instance) && items_[*instance] != object) {
            throw EntityIndexException("");
        }
        int* previous = std::exchange(objects_[object].components[component], instance);
        if (!has) return Settle(object, component, instance);

        const Telling telling(*this, object);
        for (int group = 0; group < kGroupCount; ++group) {
            if (!Names(group, component) || !groups_[group].members.Has(object)) continue;
            Tell(groups_[group].heard[kRemoved], object, component, previous);
            Tell(groups_[group].heard[kAdded], object, component, instance);
            Tell(groups_[group].heard[kUpdated], object, component, instance);
        }
        if (previous && previous != instance) spare_[component].push_back(previous);
    }
    void TakeAway(int object, int component) {
        int* previous = objects_[object].components[component];
        objects_[object].components.erase(component);
        Settle(object, component, previous);
        if (previous) spare_[component].push_back(previous);
    }
    /// All groups first, then their events.
    void Settle(int object, int component, int* instance) {
        const Telling telling(*this, object);
        std::vector<std::vector<Heard>> told;
        for (int group = 0; group < kGroupCount; ++group) {
            if (!Names(group, component)) continue;
            if (!Matches(group, object)) {
                if (!groups_[group].members.Remove(object)) continue;
                Release(object);
                told.push_back(groups_[group].heard[kRemoved]);
            } else if (objects_[object].enabled && groups_[group].members.Add(object)) {
                ++objects_[object].holders;
                told.push_back(groups_[group].heard[kAdded]);
            }
        }
        for (const auto& heard : told) Tell(heard, object, component, instance);
    }
    static void Tell(std::vector<Heard> heard, int object, int component, int* instance) {
        for (const Heard& one : heard) {
            if (*one.alive) one.call(object, component, instance ? *instance : 0);
        }
    }
    static bool Names(int group, int component) {
        const std::vector<int> named = kGroups[group].first.Named();
        return std::ranges::find(named, component) != named.end();
    }
    bool Matches(int group, int object) {
        const Condition& condition = kGroups[group].first;
        const auto has = [&](int component) { return objects_[object].components.contains(component); };
        return std::ranges::all_of(condition.all, has) && std::ranges::none_of(condition.none, has) &&
               (condition.any.empty() || std::ranges::any_of(condition.any, has));
    }
    void Index(int group, int key, int object, bool add) {
        if (add && !HoldsKey(object, group == 0 ? kItemId : kTxOrigin, key)) return;
        if (group == 0) {
            if (add && items_.contains(key) && items_[key] != object) throw EntityIndexException("");
            if (add && items_.emplace(key, object).second) ++objects_[object].holders;
            if (!add && items_.contains(key) && items_[key] == object) {
                items_.erase(key);
                Release(object);
            }
        } else if (add) {
            objects_[object].holders += origins_[key].Add(object);
        } else if (origins_[key].Remove(object)) {
            Release(object);
        }
    }
    bool HoldsKey(int object, int component, int key) {
        const auto held = objects_[object].components.find(component);
        return held != objects_[object].components.end() && *held->second == key;
    }
    void Gather(int object) { objects_[object].holders += collected_.Add(object); }
    void Release(int object) {
        if (--objects_[object].holders == 0) reusable_.push_back(object);
    }

    std::vector<Object> objects_;
    Set_ live_, collected_;
    std::vector<int> reusable_;
    int nextIndex_ = 0;
    Group_ groups_[kGroupCount];
    std::map<int, int> items_;
    std::map<int, Set_> origins_;
    std::vector<std::unique_ptr<int>> instances_;
    std::vector<int*> spare_[kComponents];
};

/// Makes random changes and writes down what happens. Two players with one seed make the same changes as long as their
/// worlds tell them the same.
class Player {
public:
    Player(World& world, uint32_t seed) : world_(world), random_(seed) {
        Note("create", [&] { return Create(); });
    }

    std::string Step() {
        log_.clear();
        Change();
        return std::move(log_) + "| " + world_.Look();
    }

private:
    int Pick(int bound) { return static_cast<int>(random_() % static_cast<uint32_t>(bound)); }
    int Create() {
        const int object = world_.Create();
        objects_ = std::max(objects_, object + 1);
        return object;
    }

    template <class Act>
    void Note(const char* what, Act act) {
        log_ += what;
        log_ += '(';
        try {
            if constexpr (std::is_void_v<decltype(act())>) {
                act();
            } else {
                log_ += std::to_string(act());
            }
        } catch (const TavrelException& error) {
            log_ += typeid(error).name();
        }
        log_ += ") ";
    }

    void Change() {
        const int object = Pick(objects_), component = Pick(kComponents), value = Pick(4), listener = Pick(8);
        switch (Pick(16)) {
            case 0:
                return Note("create", [&] { return Create(); });
            case 1:
                return object > 0 ? Note("destroy", [&] { world_.Destroy(object); }) : void();
            case 2:
                return Note("remove", [&] { world_.Remove(object, component); });
            case 3:
                return Note("publish", [&] { world_.Publish(object, component); });
            case 4:
                return Note("old", [&] { return world_.OldValue(component); });
            case 5:
                return Note("collect", [&] { world_.Collect(false); });
            case 6:
                return Note("clear", [&] { world_.Collect(true); });
            case 7:
                return Note("end", [&] { world_.EndListening(listener); });
            case 8: {
                const int group = Pick(kGroupCount), kind = Pick(3);
                world_.EndListening(listener);
                return world_.Listen(listener, group, static_cast<Kind>(kind), [=, this](int o, int c, int v) {
                    log_ += '<' + std::to_string(listener) + ':' + std::to_string(o) + ',' + std::to_string(c) + '=' +
                            std::to_string(v) + "> ";
                    if (depth_ == 3 || Pick(3) > 0) return;
                    ++depth_;
                    Change();
                    --depth_;
                });
            }
            case 9:
            case 10:
            case 11:
                return Note("add", [&] { world_.Set(object, component, value, false); });
            default:
                return Note("replace", [&] { world_.Set(object, component, value, true); });
        }
    }

    World& world_;
    std::mt19937 random_;
    std::string log_;
    int objects_ = 1, depth_ = 0;
};

TEST(EntityModel, AgreesWithANaiveModel) {
    const char* wanted = std::getenv("ENTITY_MODEL_STEPS");
    const int steps = wanted ? std::atoi(wanted) : 4'000;
    for (uint32_t seed = 1; seed <= 10; ++seed) {
        RealWorld real;
        NaiveWorld naive;
        Player realPlayer(real, seed), naivePlayer(naive, seed);
        for (int step = 0; step < steps / 10; ++step) {
            const std::string expected = naivePlayer.Step();
            ASSERT_EQ(realPlayer.Step(), expected) << "seed " << seed << ", step " << step;
        }
    }
}

}  // namespace
}  // namespace game
