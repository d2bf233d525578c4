#pragma once

#include <cstddef>

namespace process_memory {

size_t resident_bytes();  // 0: it can't be read

// In bytes; all 0 when they can't be read.
struct Usage {
  size_t resident = 0, most_resident = 0;
  size_t without_files = 0;                  // of the resident ones: the heap and the stacks
  size_t committed = 0, most_committed = 0;  // by the allocator
};
Usage usage();

// Lets go of the code and constants of the program and its libraries. The system maps far more around each page than
// is read; it keeps them as cached files while it has room, and what is still in use comes back from there by itself.
void release_file_pages();

void give_back();  // the file pages, and what the allocator holds without need

// Each thread has a heap of its own. One that lives long calls this when it runs out of work: it costs next to nothing
// within a second of the last time, and is thorough every 15 seconds or after a request.
void collect_thread_heap();
void request_trim();  // of the heaps of all threads that call collect_thread_heap

// For a thread that rests: collects its heap at once, and thoroughly. Takes some milliseconds.
void give_back_thread_heap();

}
