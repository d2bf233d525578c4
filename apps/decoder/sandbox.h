#pragma once

#include <cstddef>
#include <optional>

// Takes almost all rights from a decoder before it gets a stranger's file. It can still compute and answer its client,
// but open no file, no connection and no other process.
namespace sandbox {

// `most_memory`: bytes in addition to what is mapped now. `most_seconds`: of processor time; none: without a limit.
void enter(size_t most_memory, std::optional<unsigned> most_seconds);

}
