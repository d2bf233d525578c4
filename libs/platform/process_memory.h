#pragma once

#include <cstddef>

namespace process_memory {

size_t resident_bytes();  // 0: unknown

// In bytes; all 0 if they are unknown.
struct Usage {
  size_t resident = 0, most_resident = 0;
  size_t without_files = 0;                  // the part of `resident` that is heap and stacks
  size_t committed = 0, most_committed = 0;  // by the allocator
};
Usage usage();

// Releases the memory pages with code and constants of the program and its libraries, since the system maps many more
// of them than are used. Pages that are still needed come back by themselves, usually from the system's file cache.
void release_file_pages();

void give_back();  // releases the file pages, and unused memory of the allocator

// Each thread has a heap of its own. A long-lived thread calls this whenever it runs out of work. Within a second of
// the last call it costs almost nothing; every 15 seconds, or after request_trim(), it is thorough.
void collect_thread_heap();
void request_trim();  // of the heaps of all threads that call collect_thread_heap

// For a thread that will have no work for a while: collects its heap thoroughly at once, which takes some milliseconds.
void give_back_thread_heap();

}
