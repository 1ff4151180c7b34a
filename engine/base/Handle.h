#pragma once
#include <type_traits>
#include <utility>

namespace engine {

/// What handles can point to. Used by the main thread alone.
class Tracked {
public:
    Tracked(const Tracked&) = delete;
    Tracked& operator=(const Tracked&) = delete;

protected:
    Tracked() = default;
    ~Tracked() { Forget(); }

    /// From here on every handle answers none, although the object may still stand.
    void Forget() {
        forgotten_ = true;
        if (!life_) return;
        life_->target = nullptr;
        Release(std::exchange(life_, nullptr));
    }

private:
    template <class T>
    friend class Handle;

    struct Life {
        Tracked* target;
        int owners;
    };

    Life* Share() {
        if (forgotten_) return nullptr;
        if (!life_) life_ = new Life{this, 1};
        ++life_->owners;
        return life_;
    }
    static void Release(Life* life) {
        if (life && --life->owners == 0) delete life;
    }

    Life* life_ = nullptr;
    bool forgotten_ = false;
};

/// Points to a scene object, a component or another tracked object, and to none once that has been destroyed.
/// Whoever keeps one of them for longer than a call keeps a handle.
template <class T>
class Handle {
public:
    Handle() = default;
    Handle(std::nullptr_t) {}
    Handle(T* target) : life_(target ? static_cast<Tracked*>(target)->Share() : nullptr) {}
    Handle(const Handle& other) : life_(other.life_) {
        if (life_) ++life_->owners;
    }
    Handle(Handle&& other) noexcept : life_(std::exchange(other.life_, nullptr)) {}
    Handle& operator=(Handle other) noexcept {
        std::swap(life_, other.life_);
        return *this;
    }
    ~Handle() { Tracked::Release(life_); }

    T* Get() const { return life_ ? static_cast<T*>(life_->target) : nullptr; }
    T* operator->() const { return Get(); }
    T& operator*() const { return *Get(); }
    explicit operator bool() const { return Get() != nullptr; }
    friend bool operator==(const Handle& a, const Handle& b) { return a.Get() == b.Get(); }
    friend bool operator==(const Handle& a, const T* b) { return a.Get() == b; }

private:
    Tracked::Life* life_ = nullptr;
};

}  // namespace engine
