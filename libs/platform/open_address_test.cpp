#include <doctest/doctest.h>

#include "platform/open_address.h"

TEST_CASE("an address that the program to open it would take for an option isn't opened") {
  for (const char* address : {"", "--help"}) {
    bool has_failed = false;
    platform::open_address(address, [&] { has_failed = true; });
    CHECK(has_failed);
  }
}
