#include <doctest/doctest.h>

#include "shellglue/event_order.h"

using namespace toolkit;
using shellglue::EventOrder;

namespace {

std::string texts(const std::vector<Event>& events) {
  std::string all;
  for (const Event& event : events) all += std::get<event::Text>(event).text;
  return all;
}

TEST_CASE(
    "event order: what a method writes stands before the key that ended the word, and what follows the key after") {
  std::vector<Event> arrived;
  EventOrder order(arrived);
  order.add(event::Text{"a"});
  for (const char* key : {"k", " "}) {
    order.ask();
    order.add(event::Text{key}, EventOrder::Of::Key);
  }
  order.add(event::Text{"b"});
  CHECK(texts(arrived) == "a");

  order.answer(true);
  CHECK(texts(arrived) == "a");
  order.add(event::Text{"글"}, EventOrder::Of::Method);
  order.answer(false);
  order.answer(false);  // to nothing
  CHECK(texts(arrived) == "a글 b");
  order.add(event::Text{"c"}, EventOrder::Of::Key);
  CHECK(texts(arrived) == "a글 bc");
}

}
