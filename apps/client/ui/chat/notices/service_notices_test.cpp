#include <doctest/doctest.h>
#include <fmt/format.h>

#include "backend/commands/requests.h"
#include "base/json/parse.h"
#include "base/json/reader.h"
#include "store/messages.h"
#include "testing/client.h"
#include "ui/chat/message/message_body.h"
#include "ui/settings_frame/window.h"

namespace ui::chat {
namespace {

constexpr Snowflake CHANNEL{13}, ID{99};

// A message in the demo's own server, whose embed describes an event in its fields.
class Notice {
 public:
  Notice(int type, std::string_view embed, std::string_view fields) {
    client.open_channel(CHANNEL);
    std::string list;
    for (std::string_view rest = fields; !rest.empty();) {
      const std::string_view field = rest.substr(0, rest.find('|'));
      rest.remove_prefix(std::min(field.size() + 1, rest.size()));
      const size_t colon = field.find(':');
      list += fmt::format(R"({}{{"name":"{}","value":"{}"}})", list.empty() ? "" : ",", field.substr(0, colon),
                          field.substr(colon + 1));
    }
    const std::string record = fmt::format(
        R"({{"id":"99","channel_id":"13","guild_id":"10","type":{},"author":{{"id":"1001","username":"pebble"}},)"
        R"("timestamp":"2026-01-02T03:04:05Z","content":"","message_reference":{{"message_id":"5","channel_id":"13"}},)"
        R"("embeds":[{{"type":"{}","description":"free *money*","fields":[{}]}}]}})",
        type, embed, list);
    store::apply_message_create(client.app.store(), json::parse_as<Message>(record).value());
    client.screen.frame(draw);
  }
  bool shows(std::string_view text) const { return client.screen.painted(text); }

  testing::Client client;
  std::function<void(Context&)> draw = [this](Context& ctx) {
    CentralPanel{}.show(
        ctx, [&](Ui& ui) { draw_message_body(client.app, ui, *store::message(client.app.store(), CHANNEL, ID), {}); });
  };
};

}

TEST_CASE("a closed poll tells who won and with how much") {
  const struct {
    const char *fields, *title, *votes;
  } CASES[] = {
      {"total_votes:3|victor_answer_votes:+2|victor_answer_text:Tea", "Tea", "Winning answer • 67%"},
      {"total_votes:1|victor_answer_votes:-1|victor_answer_text:Tea", "There was no winner", "1 vote"},
      {"", "There was no winner", "0 votes"},
  };
  for (const auto& [fields, title, votes] : CASES) {
    const Notice notice(46, "poll_result", fields);
    CHECK(notice.shows(title));
    CHECK(notice.shows(votes));
    CHECK(notice.shows("View Poll"));
  }
}

TEST_CASE("a blocked message stands with the rule it broke") {
  const Notice notice(24, "auto_moderation_message",
                      "channel_id:12|rule_name:Spam|keyword:money|timeout_duration:3600");
  CHECK(notice.shows("AutoMod has blocked a message in #general"));
  CHECK(notice.shows("Rule: Spam  •  Keyword: money  •  Timed out for 1h"));
  CHECK(Notice(24, "auto_moderation_message", "decision_outcome:flagged").shows("AutoMod has flagged a message"));
}

TEST_CASE("after a mention raid the server's managers lift the restrictions") {
  Notice notice(24, "auto_moderation_notification", "notification_type:mention_raid");
  CHECK(notice.shows("Unusual Mention Activity Detected"));
  notice.client.screen.click("Remove Restrictions", notice.draw);
  CHECK(notice.client.sent<commands::HttpRequest>().path == "/guilds/10/auto-moderation/clear-mention-raid");
  CHECK(Notice(24, "auto_moderation_notification", "notification_type:foo_bar").shows("foo bar"));
}

TEST_CASE("an AutoMod alert leads the server's managers to its settings") {
  Notice notice(24, "auto_moderation_notification", "notification_type:raid");
  CHECK_FALSE(notice.shows("Remove Restrictions"));
  notice.client.screen.click("Configure Settings", notice.draw);
  notice.client.screen.frames(3, [&](toolkit::Context& ctx) { ui::settings_frame::draw(notice.client.app, ctx); });
  CHECK(notice.client.screen.painted("Safety Setup"));
}

}
