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

TEST_CASE("where embeds don't show, one speaks for a message without words") {
  using discord::model::Embed;
  const Embed picture{.title = " "}, card{.description = "the pie"}, named{.author = {{.name = "the cook"}}},
      table{.fields = {{.name = "Oven", .value = "warm"}}};
  CHECK(store::words_or_card({.content = "hello", .embeds = {card}}) == "hello");
  CHECK(store::words_or_card({.embeds = {picture, card}}) == "the pie");
  CHECK(store::words_or_card({.embeds = {named}}) == "the cook");
  CHECK(store::words_or_card({.embeds = {table}}) == "Oven");
  CHECK(store::words_or_card({.embeds = {picture}}).empty());
}
