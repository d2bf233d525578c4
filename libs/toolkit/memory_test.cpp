/*
 * Checks that the store tells values apart by type as well as by id, and that reading, changing,
 * swapping and taking one of them leaves the others alone.
 */
#include <string>

#include <doctest/doctest.h>

#include "toolkit/memory.h"

namespace toolkit::testing {

// Stays outside the unnamed namespace, which would give it internal linkage and leave the call
// without a definition.
void store_a_popout_of_another_file(Store&, Id);

namespace {

// input_test.cpp also has a type of this name in an unnamed namespace: the store must keep them apart.
struct Popout {
  std::string title;
};

constexpr Id ID = Id::of("row", 7);

}

TEST_CASE("the store keeps one value of each type under an id") {
  Store store;
  store.set(ID, true);
  store.set(ID, std::string("draft"));
  CHECK(store.get<bool>(ID) == true);
  CHECK(store.get<std::string>(ID) == "draft");
  CHECK_FALSE(store.get<float>(ID));

  store.get_or_insert<std::string>(ID) += "ed";
  CHECK(store.swap(ID, std::string("sent")) == "drafted");
  CHECK(store.take<std::string>(ID) == "sent");
  CHECK_FALSE(store.take<std::string>(ID));
  // The bool outlived the taking of the string; the fallback of false would fail the check.
  CHECK(store.get_or(ID, false));
}

TEST_CASE("unnamed types of two files don't share a place in the store") {
  Store store;
  store.set(ID, Popout{"pinned messages"});
  store_a_popout_of_another_file(store, ID);
  CHECK(store.get<Popout>(ID)->title == "pinned messages");
}

}
