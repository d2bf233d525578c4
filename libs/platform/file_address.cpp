#include "platform/file_address.h"

#include "base/text/encodings.h"

namespace platform {

std::optional<std::filesystem::path> path_of(std::string_view address) {
  constexpr std::string_view LOCAL = "file://";
  if (!address.starts_with(LOCAL)) return {};
  const size_t path = address.find('/', LOCAL.size());  // behind the name of this machine
  if (path == address.npos) return {};
  return text::percent_decode(address.substr(path));
}

}
