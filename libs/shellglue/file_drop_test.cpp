/*
 * Plays SDL's part with made-up drop events and checks which numbers and contents come out. Times
 * are passed in as plain seconds, so no case has to wait.
 */
#include <SDL.h>
#include <doctest/doctest.h>

#include "shellglue/file_drop.h"
#include "shellglue/words_in_drop.h"

using shellglue::FileDrop, toolkit::event::Arrival;

namespace {

void hand_over(FileDrop& drop, const char* path, double now) {
  // The path is duplicated with SDL's allocator because translate() frees it. The completing event
  // carries a null file.
  SDL_Event event{};
  event.drop = {.type = SDL_DROPFILE, .file = SDL_strdup(path)};
  drop.translate(event, now);
  event.drop = {.type = SDL_DROPCOMPLETE};
  drop.translate(event, now);
}

}

TEST_CASE("dropped files come with the number that they got when they were let go") {
  FileDrop drop;
  // doctest runs the case once for each SUBCASE, with the shared checks after it.
  SUBCASE("X11 tells when") {
    drop.let_go(0);
  }
  SUBCASE("Wayland brings them at once") {
    hand_over(drop, "/tmp/soup.txt", 0);
  }
  const auto number = drop.take_new();
  REQUIRE(number);
  CHECK_FALSE(drop.take_new());
  auto arrivals = drop.take_arrivals(5);
  // Empty if only let_go() was called: the files then follow after 5 seconds, within the patience
  // of 10.
  if (arrivals.empty()) {
    hand_over(drop, "/tmp/soup.txt", 5);
    arrivals = drop.take_arrivals(5);
  }
  REQUIRE(arrivals.size() == 1);
  const auto& arrival = std::get<Arrival>(arrivals[0]);
  CHECK(arrival.number == number);
  CHECK(arrival.content.value().files.at(0).name == "soup.txt");
  CHECK_FALSE(drop.take_new());
}

TEST_CASE("dropped files for which nobody waits any more go nowhere, and the next ones come") {
  FileDrop drop;
  drop.let_go(0);
  CHECK(drop.take_new());
  // 11 seconds exceed the patience of 10, so the number is answered without content.
  const auto given_up = drop.take_arrivals(11);
  REQUIRE(given_up.size() == 1);
  CHECK_FALSE(std::get<Arrival>(given_up[0]).content);
  // The late files end the drop that was given up and get neither a number nor an Arrival.
  hand_over(drop, "/tmp/late.txt", 12);
  CHECK_FALSE(drop.take_new());
  CHECK(drop.take_arrivals(12).empty());
  drop.let_go(20);
  hand_over(drop, "/tmp/soup.txt", 20);
  CHECK(drop.take_arrivals(20).size() == 1);
}

TEST_CASE("of what was dropped, addresses of web pages are words") {
  // The comment and the file's address are left out, and \r\n becomes a \n between the lines, with
  // none at the end.
  CHECK(shellglue::words_in_drop("# a comment\r\nhttps://example.org/a\r\nfile:///tmp/b\r\nhttps://example.org/c\r\n",
                                 true) == "https://example.org/a\nhttps://example.org/c");
  FileDrop drop;
  SDL_Event event{};
  event.drop = {.type = SDL_DROPTEXT, .file = SDL_strdup("https://example.org/a")};
  // Starts the drop by itself, as let_go() wasn't called.
  drop.translate(event, 0);
  event.drop = {.type = SDL_DROPCOMPLETE};
  drop.translate(event, 0);
  const auto arrivals = drop.take_arrivals(0);
  REQUIRE(arrivals.size() == 1);
  CHECK(std::get<Arrival>(arrivals[0]).content.value().text == "https://example.org/a");
}
