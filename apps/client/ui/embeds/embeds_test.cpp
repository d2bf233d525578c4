#include <doctest/doctest.h>
#include <fmt/format.h>

#include "app/pages.h"
#include "backend/commands/requests.h"
#include "base/json/parse.h"
#include "base/json/reader.h"
#include "local/prefs/applied.h"
#include "store/messages.h"
#include "testing/client.h"
#include "ui/embeds/components.h"
#include "ui/embeds/embed_list.h"
#include "ui/embeds/inline_video.h"
#include "ui/embeds/media_plan.h"
#include "ui/interactions/interactions.h"

namespace ui::embeds {
namespace {

constexpr Snowflake LINKS{14};

struct Screen {
  testing::Client client;
  Message message;

  explicit Screen(std::string_view json) : message(json::parse_as<Message>(json).value()) {
    message.id = {99};
    message.channel_id = LINKS;
    client.open_channel(LINKS);
    store::apply_message_create(client.app.store(), message);
  }

  void draw(Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      draw_embeds(client.app, ui, message);
      draw_components(client.app, ui, message);
    });
  }
  void frame() {
    client.screen.frames(2, [this](Context& ctx) { draw(ctx); });
  }
  void click(std::string_view label) {
    client.screen.click(label, [this](Context& ctx) { draw(ctx); });
  }
};

}

TEST_CASE("which media an embed shows follows from its kind and their sizes") {
  const struct {
    const char *embed, *large, *thumbnail, *video, *poster;
  } CASES[] = {
      {R"({"type":"article","thumbnail":{"url":"t","width":9,"height":9}})", "t", "", "", ""},
      {R"({"type":"link","thumbnail":{"url":"t","proxy_url":"p","width":9,"height":9}})", "", "t", "", "p"},
      {R"({"type":"link","thumbnail":{"url":"t","width":0,"height":9}})", "", "", "", ""},
      {R"({"type":"article","image":{"url":"i","width":9,"height":9},"thumbnail":{"url":"t","width":9,"height":9}})",
       "i", "", "", ""},
      {R"({"type":"video","video":{"url":"v","proxy_url":"https://p/v?a","width":9,"height":9}})", "", "", "v",
       "https://p/v?a&format=webp"},
      {R"({"type":"video","video":{"url":"http://v","width":9,"height":9},"thumbnail":{"url":"t","width":9,"height":9}})",
       "", "t", "", "t"},
      {R"({"type":"video","provider":{"name":"Sketchfab"},"video":{"url":"https://v","width":9,"height":9},)"
       R"("thumbnail":{"url":"t","width":9,"height":9}})",
       "", "t", "", "t"},
  };
  for (const auto& [json, large, thumbnail, video, poster] : CASES) {
    CAPTURE(json);
    const Embed embed = json::parse_as<Embed>(json).value();
    const MediaPlan plan = plan_media(embed);
    const auto address = [](const EmbedMedia* media) { return media ? media->url : ""; };
    CHECK(address(plan.large) == large);
    CHECK(address(plan.thumbnail) == thumbnail);
    CHECK(address(plan.video) == video);
    CHECK(plan.poster == poster);
  }
}

TEST_CASE("a GIF embed shows its thumbnail until the GIF has loaded") {
  Screen screen(R"({"id":"99","channel_id":"14","author":{"id":"1001","username":"pebble"},"timestamp":"",)"
                R"("content":"","embeds":[{"type":"gifv","image":{"url":"https://a/cat.gif","width":90,"height":90},)"
                R"("thumbnail":{"url":"https://a/thumbnail.png","width":90,"height":90}}]})");
  const auto asked_for = [&](std::string_view name) {
    screen.frame();
    for (const std::string& address : screen.client.screen.image_requests())
      if (address.contains(name)) return address;
    return std::string();
  };
  CHECK(asked_for("thumbnail") != "");
  screen.client.screen.serve(asked_for("cat"), {90, 90});
  CHECK(asked_for("thumbnail") == "");
}

TEST_CASE("a video that failed can be started again with the next connection") {
  testing::Client client;
  const auto frames = [&] { client.screen.frames(3, [&](Context& ctx) { draw_full_screen_video(client.app, ctx); }); };
  play_video(client.app, "nowhere");
  frames();
  REQUIRE(playing_video(client.app, "nowhere"));
  app::gateway_returned(client.app);
  frames();
  CHECK_FALSE(playing_video(client.app, "nowhere"));
}

TEST_CASE("a GIF embed that has a video doesn't fetch the GIF as well") {
  Screen screen(R"({"id":"99","channel_id":"14","author":{"id":"1001","username":"pebble"},"timestamp":"",)"
                R"("content":"","embeds":[{"type":"gifv","image":{"url":"https://a/cat.gif","width":90,"height":90},)"
                R"("video":{"url":"https://a/film.mp4","width":90,"height":90},)"
                R"("thumbnail":{"url":"https://a/thumbnail.png","width":90,"height":90}}]})");
  screen.frame();
  const auto asked = screen.client.screen.image_requests();
  CHECK(std::ranges::any_of(asked, [](const std::string& address) { return address.contains("thumbnail"); }));
  CHECK(std::ranges::none_of(asked, [](const std::string& address) { return address.contains("cat.gif"); }));
}

TEST_CASE("a card whose link stands between spoiler bars opens with a click and takes none before") {
  Screen screen(R"({"id":"99","channel_id":"14","author":{"id":"1001","username":"pebble"},"timestamp":"",)"
                R"("content":"||https://example.com/end||","embeds":[{"type":"link","url":"https://example.com/end/",)"
                R"("title":"The end"}]})");
  screen.frame();
  REQUIRE(screen.client.screen.find("SPOILER"));
  const Rect covered = screen.client.screen.find("SPOILER")->rect;
  screen.click("The end");  // the cover is above
  screen.frame();
  CHECK_FALSE(screen.client.screen.find("SPOILER"));
  CHECK(screen.client.screen.find("The end")->rect.intersects(covered));
}

TEST_CASE("a component's pictures that are marked as spoilers are uncovered one by one") {
  Screen screen(R"({"id":"99","channel_id":"14","author":{"id":"1004","username":"bot"},"timestamp":"","components":[)"
                R"({"type":11,"media":{"url":"thumbnail"},"spoiler":true},)"
                R"({"type":12,"items":[{"media":{"url":"alone","width":200,"height":80},"spoiler":true}]},)"
                R"({"type":12,"items":[{"media":{"url":"open"}},{"media":{"url":"tile"},"spoiler":true}]}]})");
  screen.frame();
  CHECK(screen.client.screen.find("open"));
  CHECK_FALSE(screen.client.screen.find("tile"));
  for (int covers = 3; covers > 0; --covers) {
    REQUIRE(screen.client.screen.find("SPOILER"));
    screen.click("SPOILER");
    screen.frame();
  }
  CHECK_FALSE(screen.client.screen.find("SPOILER"));
  CHECK(screen.client.screen.find("tile"));
}

TEST_CASE("a card of an application that is marked as a spoiler opens with a click") {
  Screen screen(R"({"id":"99","channel_id":"14","author":{"id":"1004","username":"bot"},"timestamp":"","components":[)"
                R"({"type":17,"spoiler":true,"components":[{"type":1,"components":[)"
                R"({"type":2,"style":1,"label":"Vote","custom_id":"v"}]}]},)"
                R"({"type":13,"spoiler":true,"name":"the end.pdf","file":{"url":"https://a/b/the_end.pdf?ex=1"}}]})");
  screen.frame();
  screen.click("Vote");  // the cover is above
  CHECK_FALSE(screen.client.has_sent<commands::HttpRequest>());
  screen.click("the end.pdf");
  screen.frame();
  CHECK_FALSE(screen.client.screen.find("SPOILER"));
  screen.click("Vote");
  CHECK(screen.client.has_sent<commands::HttpRequest>());
}

TEST_CASE("a gallery shows all that it holds, and plays its videos") {
  Screen screen(
      R"({"id":"99","channel_id":"14","author":{"id":"1004","username":"bot"},"timestamp":"","components":[)"
      R"({"type":12,"items":[{"media":{"url":"1"}},{"media":{"url":"2"}},{"media":{"url":"3"}},)"
      R"({"media":{"url":"4"}},{"media":{"url":"5"}},{"media":{"url":"f.mp4","content_type":"video/mp4"}}]}]})");
  screen.frame();
  for (const char* picture : {"1", "2", "3", "4", "5"}) CHECK(screen.client.screen.find(picture));
  screen.click("Play");
  CHECK(playing_video(screen.client.app, "f.mp4"));
}

TEST_CASE("a card's author is a link for the keyboard too, and no stop for it without an address") {
  Screen screen(
      R"({"id":"99","channel_id":"14","author":{"id":"1004","username":"bot"},"timestamp":"","content":"",)"
      R"("embeds":[{"author":{"name":"Nobody"}},{"author":{"name":"Ada","url":"https://example.com/ada"}}]})");
  screen.frame();
  screen.client.screen.key(Key::Tab);
  screen.frame();
  screen.client.screen.key(Key::Enter);
  std::string opened;
  screen.client.screen.frame([&](Context& ctx) {
    screen.draw(ctx);
    if (const auto link = std::exchange(ctx.output().open_url, {})) opened = link->url;
  });
  CHECK(opened == "https://example.com/ada");
}

TEST_CASE("no text of a card shows an invite's code to those who watch a stream") {
  Screen screen(R"({"id":"99","channel_id":"14","author":{"id":"5","username":"bot","bot":true},"timestamp":"",)"
                R"("content":"","embeds":[{"type":"rich","author":{"name":"By discord.gg/aB-3"},)"
                R"("title":"discord.gg/aB-3","description":"discord.gg/aB-3",)"
                R"("footer":{"text":"More at discord.gg/aB-3"}}]})");
  const prefs::Applied before = prefs::applied();
  prefs::set_applied({.streamer = {.streamer_mode = true}});
  screen.frame();
  CHECK(screen.client.screen.find("By discord.gg/•••"));
  for (const auto& part : screen.client.screen.texts()) CHECK_FALSE(part.text.contains("aB-3"));
  prefs::set_applied(before);
}

TEST_CASE("a select menu shows the placeholder that it has, and takes keys once the mouse has opened it") {
  const auto menu = [](std::string_view placeholder) {
    return fmt::format(R"({{"id":"99","channel_id":"14","author":{{"id":"1004","username":"bot"}},"timestamp":"",)"
                       R"("components":[{{"type":1,"components":[{{"type":3,"custom_id":"way",{}"options":[)"
                       R"({{"label":"Left","value":"l"}},{{"label":"Right","value":"r"}}]}}]}}]}})",
                       placeholder);
  };
  Screen empty(menu(R"("placeholder":"",)"));
  empty.frame();
  CHECK_FALSE(empty.client.screen.find("Make a selection"));

  Screen screen(menu(""));
  screen.frame();
  screen.click("Make a selection");
  screen.frame();
  for (const Key key : {Key::ArrowDown, Key::ArrowDown, Key::Enter}) {
    screen.client.screen.key(key);
    screen.frame();
  }
  CHECK((*screen.client.sent<commands::HttpRequest>().body)["data"]["values"] == json::list({"r"}));
}

TEST_CASE("a button asks its application once, and tells when that failed") {
  Screen screen(R"({"id":"99","channel_id":"14","author":{"id":"1004","username":"bot"},"timestamp":"","content":"",)"
                R"("components":[{"type":1,"components":[{"type":2,"style":1,"label":"Refresh","custom_id":"refresh"},)"
                R"({"type":2,"style":2,"label":"Copy","custom_id":"copy"}]}]})");
  screen.click("Refresh");
  const auto asked = screen.client.sent<commands::HttpRequest>();
  CHECK(asked.path == "/interactions");
  const json::Value& body = *asked.body;
  CHECK(body["application_id"].text() == "1004");
  CHECK(body["data"]["custom_id"].text() == "refresh");
  CHECK(body["data"]["values"].is_null());
  CHECK(interactions::waiting(screen.client.app, {99}, "copy") == interactions::Waiting::ForAnother);

  screen.client.forget_sent();
  screen.click("Copy");
  CHECK_FALSE(screen.client.has_sent<commands::HttpRequest>());

  CHECK_FALSE(interactions::finish(screen.client.app, "another's", false));
  CHECK(interactions::finish(screen.client.app, body["nonce"].text(), false));
  CHECK(interactions::has_failed(screen.client.app, {99}));
  screen.click("Copy");
  CHECK(screen.client.has_sent<commands::HttpRequest>());
  CHECK_FALSE(interactions::has_failed(screen.client.app, {99}));
}

TEST_CASE("a button that is a link opens its page") {
  Screen screen(R"({"id":"99","channel_id":"14","author":{"id":"1004","username":"bot"},"timestamp":"","content":"",)"
                R"("components":[{"type":1,"components":[{"type":2,"style":5,"label":"Recipe",)"
                R"("url":"https://example.com/soup"}]}]})");
  std::string opened;
  screen.client.screen.click("Recipe", [&](Context& ctx) {
    screen.draw(ctx);
    if (const auto& link = ctx.output().open_url) opened = link->url;
  });
  CHECK(opened == "https://example.com/soup");
}

TEST_CASE("a button waits no longer for a form that can't be read") {
  Screen screen(R"({"id":"99","channel_id":"14","author":{"id":"1004","username":"bot"},"timestamp":"","content":"",)"
                R"("components":[{"type":2,"style":1,"label":"Survey","custom_id":"survey"}]})");
  screen.click("Survey");
  const json::Value nonce = (*screen.client.sent<commands::HttpRequest>().body)["nonce"];
  const std::string answer = to_text(json::object({{"channel_id", "14"}, {"nonce", nonce}, {"application", 5}}));
  json::Reader form(answer);
  interactions::form_arrived(screen.client.app, form);
  CHECK(interactions::waiting(screen.client.app, {99}, "survey") == interactions::Waiting::No);
  CHECK_FALSE(interactions::has_failed(screen.client.app, {99}));
}

TEST_CASE("an option of a list is sent and closes the list") {
  Screen screen(R"({"id":"99","channel_id":"14","author":{"id":"1004","username":"bot"},"timestamp":"","content":"",)"
                R"("components":[{"type":1,"components":[{"type":3,"custom_id":"size","placeholder":"How large?",)"
                R"("options":[{"label":"Small","value":"s"},{"label":"Large","value":"l"}]}]}]})");
  SUBCASE("by mouse") {
    screen.click("How large?");
    screen.frame();
    screen.click("Large");
  }
  SUBCASE("by keyboard") {
    screen.frame();
    for (const Key key : {Key::Tab, Key::Enter, Key::ArrowDown, Key::ArrowDown, Key::Enter}) {
      screen.client.screen.key(key);
      screen.frame();
      screen.frame();
    }
  }
  const auto asked = screen.client.sent<commands::HttpRequest>();
  CHECK(to_text((*asked.body)["data"]) == R"({"component_type":3,"custom_id":"size","values":["l"]})");
  screen.frame();
  CHECK_FALSE(screen.client.screen.find("Large"));
}

TEST_CASE("several options of a list are sent together once it closes, and none after Escape") {
  Screen screen(R"({"id":"99","channel_id":"14","author":{"id":"1004","username":"bot"},"timestamp":"","content":"",)"
                R"("components":[{"type":1,"components":[{"type":3,"custom_id":"pings","min_values":0,"max_values":2,)"
                R"("options":[{"label":"Events","value":"e","default":true},{"label":"News","value":"n"},)"
                R"({"label":"Games","value":"g"}]}]}]})");
  screen.click("Events");
  screen.frame();
  screen.click("Games");
  screen.click("News");  // one too many
  CHECK_FALSE(screen.client.has_sent<commands::HttpRequest>());
  bool is_sent = true;
  SUBCASE("by its button") {
    screen.click("Done");
  }
  SUBCASE("by a press beside it") {
    screen.client.screen.move({1200, 700});
    screen.client.screen.press();
  }
  SUBCASE("by Escape") {
    screen.client.screen.key(Key::Escape);
    is_sent = false;
  }
  screen.frame();
  screen.frame();
  CHECK_FALSE(screen.client.screen.find("Games"));
  REQUIRE(screen.client.has_sent<commands::HttpRequest>() == is_sent);
  if (is_sent) CHECK((*screen.client.sent<commands::HttpRequest>().body)["data"]["values"] == json::list({"e", "g"}));
}

TEST_CASE("a list that is closed without a choice sends nothing, also if its application has edited it meanwhile") {
  for (const int most : {1, 2}) {
    CAPTURE(most);
    Screen screen(fmt::format(
        R"({{"id":"99","channel_id":"14","author":{{"id":"1004","username":"bot"}},"timestamp":"","content":"",)"
        R"("components":[{{"type":1,"components":[{{"type":3,"custom_id":"repeat","max_values":{},"options":[)"
        R"({{"label":"Once","value":"o","default":true}},{{"label":"For ever","value":"f"}}]}}]}}]}})",
        most));
    screen.click("Once");
    screen.frame();
    auto& options = screen.message.components[0].components[0].options;
    std::swap(options[0].is_default, options[1].is_default);
    screen.message.edited_timestamp = "now";
    screen.frame();
    screen.client.screen.move({1200, 700});
    screen.client.screen.press();
    screen.frame();
    CHECK_FALSE(screen.client.has_sent<commands::HttpRequest>());
  }
}

TEST_CASE("one more option of a list is sent with those that its application has taken before") {
  Screen screen(R"({"id":"99","channel_id":"14","author":{"id":"1004","username":"bot"},"timestamp":"","content":"",)"
                R"("components":[{"type":1,"components":[{"type":3,"custom_id":"pings","min_values":0,"max_values":2,)"
                R"("options":[{"label":"News","value":"n"},{"label":"Games","value":"g"}]}]}]})");
  const auto choose = [&](std::string_view label, bool is_taken) {
    screen.click("Make a selection");
    screen.frame();
    screen.click(label);
    screen.click("Done");
    screen.frame();
    const json::Value asked = *screen.client.sent<commands::HttpRequest>().body;
    interactions::finish(screen.client.app, asked["nonce"].text(), is_taken);
    return asked["data"]["values"];
  };
  CHECK(choose("Games", true) == json::list({"g"}));
  CHECK(choose("News", false) == json::list({"g", "n"}));
  CHECK(choose("News", true) == json::list({"g", "n"}));
  screen.message.edited_timestamp = "now";
  CHECK(choose("News", true) == json::list({"n"}));
}

}
