#include "game/lib/RecyclingAllocator.h"

#include <array>
#include <bit>
#include <sanitizer/asan_interface.h>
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

/// Nobody may touch spare blocks: the address sanitizer is told so, and again what each user may touch.
Block* TakeFirst(Block*& first) {
    ASAN_UNPOISON_MEMORY_REGION(first, sizeof(Block));
    return std::exchange(first, first->next);
}

// Lists may still be given back after the thread's other objects have gone, also by a thread that has never made any.
thread_local bool keepsSpare = false, ended = false;

struct Spare {
    std::array<Blocks, kSizes> bySize;

    Spare() { keepsSpare = true; }
    ~Spare() {
        keepsSpare = false;
        ended = true;
        for (auto& [first, count] : bySize) {
            while (first) ::operator delete(TakeFirst(first));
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
        if (first) {
            --count;
            void* const memory = TakeFirst(first);
            ASAN_UNPOISON_MEMORY_REGION(memory, bytes);
            return memory;
        }
    }
    return ::operator new(kSmallest << size);
}

void SpareMemory::GiveBack(void* memory, size_t bytes) {
    const size_t size = SizeClass(bytes);
    if (size >= kSizes || !keepsSpare) return ::operator delete(memory);
    auto& [first, count] = OfThisThread().bySize[size];
    if (count == kMostOfASize) return ::operator delete(memory);
    ASAN_UNPOISON_MEMORY_REGION(memory, sizeof(Block));
    first = new (memory) Block{first};
    ASAN_POISON_MEMORY_REGION(memory, kSmallest << size);
    ++count;
}

}  // namespace game
