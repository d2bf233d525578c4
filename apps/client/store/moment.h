#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace store {

// Unix milliseconds of the service's "2026-02-18T12:34:56.789000+00:00"; "Z" and whole seconds too.
std::optional<int64_t> moment_ms(std::string_view rfc3339);

}
