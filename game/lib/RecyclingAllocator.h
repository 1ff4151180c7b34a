#pragma once
#include <cstddef>
#include <new>

namespace game {

/// Small blocks of memory that this thread gave back, for its next lists. Larger ones come from the heap as always.
namespace SpareMemory {

void* Take(size_t bytes);
void GiveBack(void* memory, size_t bytes);

}  // namespace SpareMemory

/// For short-lived lists in hot code: once a thread has made as many as it needs at a time, more cost nothing.
template <class T>
struct RecyclingAllocator {
    using value_type = T;

    RecyclingAllocator() = default;
    template <class U>
    RecyclingAllocator(const RecyclingAllocator<U>&) {}

    T* allocate(size_t count) { return static_cast<T*>(SpareMemory::Take(count * sizeof(T))); }
    void deallocate(T* memory, size_t count) { SpareMemory::GiveBack(memory, count * sizeof(T)); }

    template <class U>
    friend bool operator==(const RecyclingAllocator&, const RecyclingAllocator<U>&) {
        return true;
    }
};

}  // namespace game
