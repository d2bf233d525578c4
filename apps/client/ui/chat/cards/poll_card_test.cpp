#include <algorithm>

#include <doctest/doctest.h>

#include "backend/commands/requests.h"
#include "base/json/parse.h"
#include "base/json/reader.h"
#include "local/prefs/applied.h"
#include "store/messages.h"
#include "testing/client.h"
#include "text/format/local_time.h"
#include "ui/chat/cards/poll_card.h"
#include "ui/chat/notices/poll_result.h"
#include "ui/rich_text/inline_spans.h"
#include "ui/server_events/event_card.h"

namespace ui::chat {

TEST_CASE("one ticks an answer, votes, sees the shares and takes the vote back") {
  constexpr Snowflake CHANNEL{13}, ID{99};
  testing::Client client;
  client.open_channel(CHANNEL);
  auto sent = json::parse_as<Message>(
      R"({"id":"99","channel_id":"13","author":{"id":"1001","username":"pebble"},"timestamp":"","content":"",)"
      R"("poll":{"question":{"text":"Tea?"},"answers":[{"answer_id":1,"poll_media":{"text":"Yes"}},)"
      R"({"answer_id":2,"poll_media":{"text":"No"}}],)"
      R"("results":{"is_finalized":false,"answer_counts":[{"id":1,"count":1,"me_voted":false}]}}})");
  store::apply_message_create(client.app.store(), sent.value());
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx,
                        [&](Ui& ui) { draw_poll(client.app, ui, *store::message(client.app.store(), CHANNEL, ID)); });
  };
  const auto answers = [&] { return to_text((*client.sent<commands::HttpRequest>().body)["answer_ids"]); };
  client.screen.click("Vote", draw);
  CHECK_FALSE(client.has_sent<commands::HttpRequest>());

  client.screen.click("Yes", draw);
  client.screen.click("No", draw);  // only one may be chosen
  client.screen.frame(draw);
  CHECK(client.screen.find("Yes")->value == "off");
  CHECK(client.screen.find("No")->value == "on");
  client.screen.click("Vote", draw);
  CHECK(answers() == R"(["2"])");
  client.screen.frame(draw);
  CHECK(client.screen.painted("50%"));
  CHECK(client.screen.painted("2 votes"));
  const Poll& poll = *store::message(client.app.store(), CHANNEL, ID)->poll;
  CHECK(spoken_answer(poll, poll.answers[1]) == "No: 1 vote, Selected");

  client.screen.click("Remove Vote", draw);
  CHECK(answers() == "[]");
  client.screen.frame(draw);
  CHECK(client.screen.find("Vote"));
}

TEST_CASE("a poll is as tall after a vote as for who sees it then") {
  Message message;
  message.poll = Poll{.answers = {{.answer_id = 1, .poll_media = {.text = "Yes"}}}};
  const auto height_in = [&](testing::Client& client) {
    float height = 0;
    for (int i = 0; i < 5; ++i)
      client.screen.frame([&](Context& ctx) {
        CentralPanel{}.show(ctx, [&](Ui& ui) {
          const float top = ui.cursor().y;
          draw_poll(client.app, ui, message);
          height = ui.cursor().y - top;
        });
      });
    return height;
  };
  testing::Client voter, late;
  height_in(voter);
  apply_vote(*message.poll, 1, true, true);
  CHECK(height_in(voter) == height_in(late));
}

TEST_CASE("an answer of several lines stays within its row") {
  constexpr std::string_view LONG = "Bread that was baked this morning, with all the butter";
  testing::Client client;
  Message message;
  message.poll = Poll{.answers = {{.answer_id = 1, .poll_media = {.text = std::string(LONG)}}}};
  client.screen.frame([&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      ui.set_width(220);
      draw_poll(client.app, ui, message);
    });
  });
  const auto texts = client.screen.texts();
  const auto answer = std::ranges::find(texts, LONG, [](const auto& text) { return std::string_view(text.text); });
  REQUIRE(answer != texts.end());
  CHECK(client.screen.find(LONG)->rect.contains(answer->rect));
}

TEST_CASE("in Streamer Mode, polls, events and earlier versions of a message hide the codes of invites") {
  const std::string invite = "discord.gg/aB-3";
  Message message{.edit_history = {{.content = invite}}};
  message.poll = Poll{.question = {.text = invite}, .answers = {{.answer_id = 1, .poll_media = {.text = invite}}}};
  message.embeds = {{.type = "poll_result",
                     .fields = {{.name = "poll_question_text", .value = invite},
                                {.name = "victor_answer_text", .value = invite},
                                {.name = "victor_answer_votes", .value = "1"}}}};
  const prefs::Applied before = prefs::applied();
  prefs::set_applied({.streamer = {.streamer_mode = true}});
  testing::Client client;
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      rich_text::draw_edited_marker(ui, message);
      draw_poll(client.app, ui, message);
      draw_poll_result(client.app, ui, message);
      server_events::draw_event_card(client.app, ui, {}, {.name = invite, .location = invite});
    });
  };
  client.screen.frame(draw);
  client.screen.move(client.screen.texts().front().rect.center());
  client.screen.frames(60, draw);  // until the tooltip shows
  std::string all;
  for (const auto& part : client.screen.texts()) all += part.text + '\n';
  CHECK(all.contains("Previous versions"));
  CHECK_FALSE(all.contains("aB-3"));
  prefs::set_applied(before);
}

TEST_CASE("what is left of a poll is told in its largest unit") {
  const struct {
    int64_t seconds;
    const char* text;
  } CASES[] = {{-1, "Poll closed"}, {30, "1m left"}, {3 * 3600 + 60, "3h left"}, {2 * 86400 + 60, "2d left"}};
  for (const auto& [seconds, text] : CASES) {
    Poll poll{.expiry = format::timestamp_of(format::now_ms() + seconds * 1000)};
    CHECK(poll_time_left(poll) == text);
  }
  CHECK(poll_time_left(Poll{}).empty());
}

}
