#pragma once

namespace process_memory {

// Lets go of the code and constants of the program and its libraries. The system maps far more around each page than
// is read; it keeps them as cached files while it has room, and what is still in use comes back from there by itself.
void release_file_pages();

}
