#include "game/lib/RecyclingAllocator.h"

#include <array>
#include <bit>
#include <utility>

namespace game {

namespace {

constexpr size_t kSmallest = 32;
constexpr size_t kSizes = 6;  // up to 1024 bytes: a list of every resource
constexpr int kMostOfASize = 256;

struct Block {
    Block* next;
};
struct Blocks {
    Block* first = nullptr;
    int count = 0;
};

// Lists may still be given back after the thread's other objects have gone.
thread_local bool ended = false;

struct Spare {
    std::array<Blocks, kSizes> bySize;

    ~Spare() {
        ended = true;
        for (auto& [first, count] : bySize) {
            while (first) ::operator delete(std::exchange(first, first->next));
        }
    }
};

Spare& OfThisThread() {
    thread_local Spare spare;
    return spare;
}

/// 0 for up to 32 bytes, 1 for up to 64 ...
size_t SizeClass(size_t bytes) { return bytes <= kSmallest ? 0 : std::bit_width((bytes - 1) / kSmallest); }

}  // namespace

void* SpareMemory::Take(size_t bytes) {
    const size_t size = SizeClass(bytes);
    if (size >= kSizes) return ::operator new(bytes);
    if (!ended) {
        auto& [first, count] = OfThisThread().bySize[size];
        if (first) return --count, std::exchange(first, first->next);
    }
    return ::operator new(kSmallest << size);
}

void SpareMemory::GiveBack(void* memory, size_t bytes) {
    const size_t size = SizeClass(bytes);
    if (size >= kSizes || ended) return ::operator delete(memory);
    auto& [first, count] = OfThisThread().bySize[size];
    if (count == kMostOfASize) return ::operator delete(memory);
    first = new (memory) Block{first};
    ++count;
}

}  // namespace game
