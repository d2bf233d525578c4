/*
 * Turns JSON text into an Animation, refusing text that is too long, malformed or has no usable
 * frames, size or list of layers.
 */
#include "imaging/lottie/document.h"

#include "base/json/parse.h"

namespace lottie {

Result<Animation> parse(std::string_view document) {
  constexpr size_t LARGEST = 2 << 20;  // the service allows half a megabyte; in memory it is up to fifty times larger
  if (document.size() > LARGEST) return std::unexpected(base::Error{"the Lottie animation is too big to show"});
  auto root = json::parse(document);
  if (!root) return std::unexpected(root.error());
  // A missing key or one that isn't a number takes the default, so a list under "layers" is all
  // that a document must have.
  const auto read = [&](const char* key, double otherwise) { return (*root)[key].number().value_or(otherwise); };
  Animation animation{.frame_rate = read("fr", 60),
                      .begin = read("ip", 0),
                      .end = read("op", 60),
                      .width = read("w", 512),
                      .height = read("h", 512)};
  const bool sound = animation.frame_rate > 0 && animation.begin < animation.end && animation.width > 0 &&
                     animation.height > 0 && (*root)["layers"].kind() == json::Kind::List;
  if (!sound) return std::unexpected(base::Error{"not a Lottie animation"});
  // Moved last, since the checks above still read from root.
  animation.root = std::move(*root);
  return animation;
}

}
