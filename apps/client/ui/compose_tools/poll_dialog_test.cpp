#include <algorithm>
#include <cstdlib>

#include <doctest/doctest.h>

#include "app/messages/drafts.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "base/json/parse.h"
#include "testing/signed_in.h"
#include "ui/compose_tools/poll_dialog.h"
#include "ui/widgets/names.h"

namespace {

using namespace ui;
using discord::testing::GENERAL;

struct Poller {
  ::testing::Server server;
  ::testing::SignedIn ana{server, "ana"}, ben{server, "ben"};

  Poller() {
    compose_tools::open_poll_dialog(ana.app, GENERAL);
    server.settle();
  }

  bool is_open() { return ana.screen.find("Allow Multiple Answers"); }

  auto answers() {
    return std::ranges::count_if(ana.screen.widgets(), [](const WidgetNode& widget) {
      return widget.kind == WidgetNode::Button && widget.label == "Remove answer";
    });
  }
};

}

TEST_CASE_FIXTURE(Poller, "a poll is written by keyboard, survives a refusal, and can be voted on") {
  ana.type("  Soup?");
  CHECK(ana.shows("7 / 300"));
  ana.click("Post");
  ana.click("Add an emoji");
  ana.type("octopus");
  ana.key(Key::Enter);
  ana.click("Type your answer");
  ana.type("Yes please ");
  ana.click("Add another answer");
  ana.type(" Not today");
  ana.click("24 hours");
  ana.click("8 hours");
  ana.click("Allow Multiple Answers");
  if (const char* folder = std::getenv("PICTURES")) ana.save_picture(std::string(folder) + "/poll.png");

  const std::string path = "/channels/111/messages";
  server.fault(path, {.status = 403, .code = 50013, .method = "POST"});
  ana.click("Post");
  CHECK(is_open());
  ana.click("Post");
  CHECK(!is_open());

  std::vector<json::Value> posted;
  for (const auto& request : server.seen(path))
    if (request.method == "POST" && request.path == path) posted.push_back(*json::parse(request.body));
  REQUIRE(posted.size() == 2);
  CHECK(json::to_text(posted[1]["poll"]) ==
        R"({"allow_multiselect":true,"answers":[{"poll_media":{"emoji":{"name":"🐙"},"text":"Yes please"}},)"
        R"({"poll_media":{"text":"Not today"}}],"duration":8,"layout_type":1,"question":{"text":"Soup?"}})");

  for (const char* answer : {"Yes please", "Not today"}) ben.click(answer);
  ben.click("Vote");
  const json::Value& counts = server.channel(GENERAL).messages.back()["poll"]["results"]["answer_counts"];
  REQUIRE(counts.items().size() == 2);
  for (const json::Value& each : counts.items()) CHECK(each["count"].integer() == 1);

  ::testing::SignedIn ben_again{server, "ben"};
  CHECK(ben_again.shows("Remove Vote"));
}

TEST_CASE_FIXTURE(Poller, "a poll that is refused comes back, also if Escape was pressed while it was on its way") {
  using discord::testing::Fate, discord::testing::Seen;
  ana.type("Soup?");
  ana.click("Type your answer");
  ana.type("Yes");
  server.weather = [](const Seen& one) { return one.method == "POST" ? Fate::LateRequest : Fate::Fine; };
  ana.click("Post");
  ana.key(Key::Escape);
  ana.screen.advance(1);
  server.settle();
  CHECK_FALSE(is_open());
  bool is_refused = false;
  SUBCASE("refused") {
    is_refused = true;
    server.fault("/channels/111/messages", {.status = 403, .method = "POST"});
  }
  SUBCASE("posted") {}
  server.weather = {};
  server.release();
  server.settle();
  CHECK(is_open() == is_refused);
}

TEST_CASE_FIXTURE(Poller, "who types on after Enter or Tab comes from a poll's question through its answers") {
  Key key{};
  SUBCASE("Enter") {
    key = Key::Enter;
  }
  SUBCASE("Tab") {
    key = Key::Tab;
  }
  for (const char* text : {"Soup?", "Yes I do", "No"}) {
    ana.type(text);
    ana.key(key);
  }
  if (key == Key::Enter) ana.type("Perhaps");  // in a third answer
  ana.click("Post");
  CHECK(ben.shows("Yes I do"));
  CHECK(ben.shows("No"));
  CHECK(ben.shows("Perhaps") == (key == Key::Enter));
}

TEST_CASE_FIXTURE(Poller, "a poll keeps between two and ten answers") {
  ana.click("Type your answer");
  ana.type("Maybe");
  ana.click("Remove answer");
  CHECK(answers() == 2);
  CHECK(!ana.shows("Maybe"));
  for (int i = 0; i < 8; ++i) {
    ana.app.ctx().request_focus(ana.screen.find("Add another answer")->id);
    server.settle();
    ana.key(Key::Enter);
  }
  CHECK(answers() == 10);
  CHECK(!ana.screen.find("Add another answer"));
}

TEST_CASE_FIXTURE(Poller, "half a poll shows with its channel alone, and survives a reload") {
  ana.type("Soup?");
  app::open_channel(ana.app, discord::testing::RECIPES);
  server.settle();
  ana.screen.advance(1);  // until the dialog has faded out
  CHECK_FALSE(ana.shows("Soup?"));
  app::open_channel(ana.app, GENERAL);
  CHECK(ana.shows("Soup?"));
  ana.key(Key::R, {.ctrl = true, .command = true});
  CHECK(ana.shows("Soup?"));

  drafts::Drafts drafts;
  drafts[GENERAL] = app::draft(ana.app, GENERAL);
  CHECK(drafts::parse(drafts::to_text(drafts))[GENERAL].poll->question == "Soup?");
}

TEST_CASE("a poll to somebody new is written on while their conversation is made") {
  using discord::testing::Fate, discord::testing::Seen;
  ::testing::Server server;
  ::testing::SignedIn dan{server, "dan"};
  server.weather = [](const Seen& seen) {
    return seen.path.contains("/@me/channels") ? Fate::LateRequest : Fate::Fine;
  };
  app::message_user(dan.app, server.person("eve").id);
  dan.click("Add to Message");
  dan.click("Create Poll");
  dan.type("Soup or salad?");
  dan.key(Key::Enter);
  dan.type("Soup");
  server.release();
  server.settle();
  dan.type(" with bread");
  const auto& poll = app::draft(dan.app, *app::place(dan.app).channel).poll;
  REQUIRE(poll);
  CHECK(poll->question == "Soup or salad?");
  CHECK(poll->answers[0].text == "Soup with bread");
}

TEST_CASE_FIXTURE(Poller, "a click beside a poll closes it while nothing stands in it") {
  app::draft(ana.app, GENERAL).poll->answers[0].emoji = ReactionEmoji{.name = "🐙"};
  ana.click("general");
  CHECK(is_open());
  app::draft(ana.app, GENERAL).poll->answers[0].emoji.reset();
  ana.click("general");
  CHECK(!is_open());
}
