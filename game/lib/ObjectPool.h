#pragma once
#include <cstddef>
#include <functional>
#include <utility>
#include <vector>

namespace game {

/// Keeps what costs much to make for the next one who needs it, the latest first.
template <class T>
class ObjectPool {
public:
    explicit ObjectPool(std::function<T()> make, std::function<void(T&)> reset = {})
        : make_(std::move(make)), reset_(std::move(reset)) {}

    T Get() {
        if (spare_.empty()) return make_();
        T object = std::move(spare_.back());
        spare_.pop_back();
        return object;
    }
    void Push(T object) {
        if (reset_) reset_(object);
        spare_.push_back(std::move(object));
    }
    void Clear() { spare_.clear(); }
    /// Makes objects until so many are waiting.
    void Preallocate(size_t amount) {
        while (spare_.size() < amount) Push(make_());
    }

private:
    std::function<T()> make_;
    std::function<void(T&)> reset_;
    std::vector<T> spare_;
};

}  // namespace game
