#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "backend/events/session.h"
#include "testing/client.h"
#include "ui/chat/channel_view.h"
#include "ui/widgets/names.h"

namespace ui {
namespace {

constexpr Snowflake GENERAL{12}, OFFICIAL{33}, REQUEST{34}, HANGOUT{16}, CHAT{22}, THREAD{900};

void draw(Context& ctx, App& app) {
  CentralPanel{}.show(ctx, [&](Ui& ui) { chat::draw_channel_view(app, ui); });
}

void draw(testing::Client& client, int frames = 2) {
  client.screen.frames(frames, [&](Context& ctx) { draw(ctx, client.app); });
}

void tell(testing::Client& client, const char* name, std::string data) {
  client.receive(backend::events::Gateway{discord::gateway::Dispatch{name, std::move(data)}});
}

}

TEST_CASE("below the messages stands the composer, or why one can't write") {
  testing::Client client;
  tell(client, "CHANNEL_UPDATE", R"({"id": "22", "type": 0, "guild_id": "20", "name": "chat", "permission_overwrites":
                                     [{"id": "20", "type": 0, "allow": "0", "deny": "2048"}]})");
  const std::pair<Snowflake, const char*> cases[] = {
      {GENERAL, "Message #general"},
      {OFFICIAL, "This chat is reserved for official Discord notifications."},
      {REQUEST, "Accept DM"},
      {HANGOUT, "Voice channels aren't supported in TalVerno yet."},
      {CHAT, "You do not have permission to send messages in this channel."}};
  for (const auto& [channel, text] : cases) {
    CAPTURE(text);
    client.open_channel(channel);
    draw(client);
    CHECK(client.screen.painted(text));
  }
}

TEST_CASE("who loses the right to write while they write can copy their words") {
  testing::Client client;
  client.open_channel(CHAT);
  app::draft(client.app, CHAT).text = "half a word";
  draw(client);
  CHECK_FALSE(client.screen.find("Copy Text"));
  tell(client, "CHANNEL_UPDATE", R"({"id": "22", "type": 0, "guild_id": "20", "name": "chat", "permission_overwrites":
                                     [{"id": "20", "type": 0, "allow": "0", "deny": "2048"}]})");
  std::string copied;
  client.screen.click("Copy Text", [&](Context& ctx) {
    draw(ctx, client.app);
    copied += ctx.output().copied_text;
  });
  CHECK(copied == "half a word");
}

TEST_CASE("a thread names its channel, which opens with a click") {
  testing::Client client;
  tell(client, "THREAD_CREATE", R"({"id": "900", "type": 11, "guild_id": "10", "parent_id": "12", "name": "ideas"})");
  client.open_channel(THREAD);
  draw(client);
  CHECK(client.screen.painted("ideas"));
  client.screen.click("general", [&](Context& ctx) { draw(ctx, client.app); });
  CHECK(app::place(client.app).channel == GENERAL);
}

TEST_CASE("a topic is cut where the header's buttons begin") {
  testing::Client client;
  tell(client, "CHANNEL_UPDATE", R"({"id": "12", "type": 0, "guild_id": "10", "name": "general",
      "topic": "What there is to say\nabout everything and nothing, at length, on one line and not a single word further than the buttons allow, however much more there would be to say about it all"})");
  draw(client);
  const auto texts = client.screen.texts();
  const auto topic =
      std::ranges::find_if(texts, [](const auto& text) { return text.text.starts_with("What there is"); });
  REQUIRE(topic != texts.end());
  CHECK(topic->text.ends_with("…"));
  CHECK(topic->rect.max.x < 1280 - 4 * 40);
}

}
