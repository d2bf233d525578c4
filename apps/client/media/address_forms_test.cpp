/*
 * Checks the address formats against fixed examples. Each animation address is turned into its key
 * and back into its file, so loader_key and bytes_uri are held to each other; frame addresses are
 * tried with good and bad numbers.
 */
#include <doctest/doctest.h>

#include "media/address_forms.h"

using namespace video;

TEST_CASE("an animation's key leads back to its file") {
  const struct {
    std::string_view address, key, file;
  } CASES[] = {
      {"a/b.png", "a/b.png", "a/b.png"},
      {"a/b.gif", "a/b.gif?", "a/b.gif"},
      {"a/b.gif?x=y.gif", "a/b.gif?x=y.gif&", "a/b.gif?x=y.gif"},
      {"a/b.gif?size=48#x.gif", "a/b.gif?size=48#x.gif~", "a/b.gif?size=48"},
      {"a/b.gif#@effect=64", "a/b.gif?#@effect=64", "a/b.gif"},
      {"a.gif#b.gif#c", "a.gif?#b.gif~#c", "a.gif"},
  };
  for (const auto& [address, key, file] : CASES) {
    CHECK(loader_key(address) == key);
    CHECK(bytes_uri(loader_key(address)) == file);
  }
}

TEST_CASE("a frame's address names its animation and its number") {
  const auto last = parse_frame_uri("a#vframe=1#vframe=+2");
  REQUIRE(last);
  CHECK(last->key == "a#vframe=1");
  CHECK(last->frame == 2);
  // In turn: no marker, no digits, a lone plus, a minus, and one more than a uint64_t can hold.
  for (const auto* wrong : {"x", "x#vframe=", "x#vframe=+", "x#vframe=-1", "x#vframe=18446744073709551616"})
    CHECK_FALSE(parse_frame_uri(wrong));

  CHECK(net_images::frame_source_uri("a.gif#3") == "a.gif");
  CHECK_FALSE(net_images::frame_source_uri("a.png#3"));
  CHECK_FALSE(net_images::frame_source_uri("a.gif"));
}
