#include "appshell/warm_heap.h"

#include <cstddef>

#include <pthread.h>

namespace appshell {
namespace {

// The allocator takes the smallest gap that fits, so much less would lie unused behind what is left of its first 32
// MiB. From 16 MiB on it would go back to the system.
constexpr size_t BYTES = 15 << 20;
constexpr size_t PAGE = 4096;

}

WarmHeap::WarmHeap()
    : memory_(std::make_unique_for_overwrite<volatile char[]>(BYTES)), toucher_([this](std::stop_token stop) {
        pthread_setname_np(pthread_self(), "talverno-warm");
        for (size_t at = 0; at < BYTES && !stop.stop_requested(); at += PAGE) memory_[at] = 0;
      }) {}

}
