#include <doctest/doctest.h>

#include "voice/share/source_id.h"

using voice::share::parse_source_id;

TEST_CASE("source id: a kind and a number above zero, and nothing else") {
  CHECK(to_string(*parse_source_id("display:1")) == "display:1");
  CHECK(to_string(*parse_source_id("window:+7")) == "window:7");
  CHECK(to_string(*parse_source_id("camera:18446744073709551615")) == "camera:18446744073709551615");
  for (const std::string text : {"display:0", "display:", "display", "display:-1", "display:1x", "Display:1",
                                 "screen:1", "window:3:4", "camera:18446744073709551616"})
    CHECK_MESSAGE(!parse_source_id(text), text);
}
