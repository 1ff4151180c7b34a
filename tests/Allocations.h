#pragma once
#include <atomic>
#include <cstddef>
#include <cstdint>

/// Of the sanitizers' allocator; missing in builds without one.
extern "C" [[gnu::weak]] int __sanitizer_install_malloc_and_free_hooks(void (*onMalloc)(const volatile void*, size_t),
                                                                       void (*onFree)(const volatile void*));

/// Counts the allocations of all threads while the call runs; -1 without a sanitizer.
template <class Call>
int64_t CountAllocations(Call&& call) {
    static std::atomic<int64_t> count = 0;
    static const bool counts = __sanitizer_install_malloc_and_free_hooks &&
                               __sanitizer_install_malloc_and_free_hooks([](const volatile void*, size_t) { ++count; },
                                                                         [](const volatile void*) {});
    const int64_t before = count;
    call();
    return counts ? count - before : -1;
}
