#include "media/avatar_colours.h"

#include <mutex>
#include <string>
#include <unordered_map>

namespace media {
namespace {

constexpr size_t MOST = 512;

struct Colours {
  std::mutex mutex;
  std::unordered_map<std::string, toolkit::Colour> by_address;
};
Colours& colours() {
  static Colours& colours = *new Colours;  // decoding may go on while the program ends
  return colours;
}

}

void remember_avatar_colour(std::string_view address, std::array<uint8_t, 3> rgb) {
  const std::lock_guard lock(colours().mutex);
  auto& known = colours().by_address;
  if (known.size() > MOST) known.clear();
  known.insert_or_assign(std::string(address), toolkit::Colour{rgb[0], rgb[1], rgb[2], 255});
}

std::optional<toolkit::Colour> avatar_colour(std::string_view address) {
  const std::lock_guard lock(colours().mutex);
  const auto found = colours().by_address.find(std::string(address));
  return found == colours().by_address.end() ? std::nullopt : std::optional(found->second);
}

}
