#pragma once

#include <cstddef>

namespace process_memory {

size_t resident_bytes();  // 0: it can't be read

// Lets go of the code and constants of the program and its libraries. The system maps far more around each page than
// is read; it keeps them as cached files while it has room, and what is still in use comes back from there by itself.
void release_file_pages();

void give_back();  // those pages, and what the allocator holds without need

}
