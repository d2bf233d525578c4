#include <doctest/doctest.h>

#include "discord/model/poll.h"
#include "store/message_words.h"

TEST_CASE("a poll, an application's card and a forward have words of their own, files have none") {
  using discord::model::Message, discord::model::Poll;
  Message forward;
  forward.message_snapshots.push_back({Message{.content = "the soup"}});
  CHECK(store::words_of({.content = "hello", .poll = Poll{.question = {.text = "Soup?"}}}) == "hello");
  CHECK(store::words_of({.content = " ", .poll = Poll{.question = {.text = "Soup?"}}}) == "Soup?");
  CHECK(store::words_of(forward) == "the soup");
  CHECK(store::words_of({.components = {{.components = {{.content = "the pie"}}}}}) == "the pie");
  CHECK(store::words_of({.components = {{.components = {{.content = "the end"}}, .spoiler = true}}}).empty());
  CHECK(store::words_of({}).empty());
}
