/*
 * Draws one big page and several small ones with the same record, and checks the lookup on each
 * and the memory at the end.
 */
#include <doctest/doctest.h>

#include "toolkit/layers.h"
#include "toolkit/widget_records.h"

using namespace toolkit;

TEST_CASE("after a page of thousands of widgets, small ones are remembered in little room") {
  PassRecord record;
  const auto draw = [&](uint64_t count) {
    record.clear();
    for (uint64_t i = 1; i <= count; ++i) record.find_or_add({i}, PANEL_LAYER).placed = true;
    for (uint64_t i = 1; i <= count; ++i) REQUIRE(record.find({i}) == &record.widgets[i - 1]);
    CHECK_FALSE(record.has({count + 1}));
  };
  // One small page isn't enough, since clear() judges by the page before it.
  for (const uint64_t count : {10'000, 300, 300, 300, 300, 300, 300}) draw(count);
  CHECK(record.widgets.capacity() <= 1024);
}
