#pragma once

namespace allocator {

// From now on freed memory goes back to the system at once. Not from the beginning: OpenGL takes and frees the same
// block a hundred times while it starts, and would pay for its pages each time.
void start_is_over();

}
