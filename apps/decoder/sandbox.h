#pragma once

#include <cstddef>
#include <optional>

// What a decoder may do once it has a stranger's file: compute, and answer its client. No file, no connection, no other
// process.
namespace sandbox {

// Bytes beside what is mapped by now, and seconds on the processor; none: as many as it likes.
void enter(size_t most_memory, std::optional<unsigned> most_seconds);

}
