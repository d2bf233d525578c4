#pragma once

#include <cstddef>

// What a decoder may do once it has a stranger's file: compute, and answer its client. No file, no connection, no other
// process.
namespace sandbox {

void enter(size_t most_memory);  // in bytes, beside what is mapped by now

}
