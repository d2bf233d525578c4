/*
 * Adds texts in place of real key events and compares what has arrived, joined into one string,
 * after the answers.
 */
#include <doctest/doctest.h>

#include "shellglue/event_order.h"

using namespace toolkit;
using shellglue::EventOrder;
using enum EventOrder::Asked;

namespace {

std::string texts(const std::vector<Event>& events) {
  std::string all;
  // Throws for other kinds of events, so the cases add texts alone.
  for (const Event& event : events) all += std::get<event::Text>(event).text;
  return all;
}

TEST_CASE(
    "event order: what a method writes stands before the key that ended the word, and what follows the key after") {
  std::vector<Event> arrived;
  EventOrder order(arrived);
  order.add(event::Text{"a"});
  for (const char* key : {"k", " "}) {
    order.next_key();
    order.ask(Method);
    order.add(event::Text{key}, EventOrder::Of::Key);
  }
  order.add(event::Text{"b"});
  CHECK(texts(arrived) == "a");

  // Drops "k", the event of key 1. Key 2 is still in question, so " " and "b" wait.
  order.answer(Method, true);
  CHECK(texts(arrived) == "a");
  // Counts as following key 1, for which no question is open, so it passes at once.
  order.add(event::Text{"글"}, EventOrder::Of::Method);
  order.answer(Method, false);
  order.answer(Method, false);  // an answer without a question
  CHECK(texts(arrived) == "a글 b");
  order.add(event::Text{"c"}, EventOrder::Of::Key);
  CHECK(texts(arrived) == "a글 bc");
}

TEST_CASE("event order: a key that a screen reader takes does nothing, and one taken from an input method neither") {
  std::vector<Event> arrived;
  EventOrder order(arrived);
  for (const char* key : {"a", "b", "c"}) {
    order.next_key();
    order.ask(Reader);
    order.ask(Method);
    order.add(event::Text{key}, EventOrder::Of::Key);
  }
  order.answer(Method, false);
  order.answer(Method, true);
  // The method has answered for keys 1 and 2, so this counts as following key 2 and waits for the
  // reader's answers to both.
  order.add(event::Text{"한"}, EventOrder::Of::Method);
  CHECK(texts(arrived).empty());
  order.answer(Reader, false);
  CHECK(texts(arrived) == "a");
  // Key 2's own "b" was dropped before, so just the method's text comes free.
  order.answer(Reader, false);
  CHECK(texts(arrived) == "a한");
  order.answer(Reader, true);
  order.answer(Method, false);
  CHECK(texts(arrived) == "a한");
}

}
