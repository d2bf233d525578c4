#include <doctest/doctest.h>

#include "base/json/parse.h"
#include "testing/signed_in.h"
#include "testing/web_views.h"

namespace {

using namespace discord::testing;
using platform::WebEvent;

constexpr char VIDEO[] =
    R"({"type": "video", "title": "Soup", "url": "https://youtu.be/a", "provider": {"name": "YouTube"},
  "thumbnail": {"url": "https://i.ytimg.com/a.png", "width": 1280, "height": 720},
  "video": {"url": "https://www.youtube.com/embed/a", "width": 1280, "height": 720}})";
constexpr char SONG[] = R"({"type": "link", "title": "Low Tide", "description": "The Tentacles\r\nand more",
  "url": "https://open.spotify.com/track/abc", "provider": {"name": "Spotify"}})";

struct Listener {
  void post(const char* embed) {
    json::Value message = server.ask("ana", "POST", "/channels/111/messages", json::object({{"content", "Look"}})).body;
    message.set("embeds", json::list({*json::parse(embed)}));
    server.world.tell_channel(server.channel(GENERAL), "MESSAGE_UPDATE", message);
    wait(1);
  }
  void wait(double seconds) {
    server.settle();
    ben.screen.advance(seconds);
    server.settle();
  }
  bool has_loaded(std::string_view address) { return pages.last().settings.page.html.contains(address); }

  testing::Server server;
  testing::SignedIn ben{server, "ben"};
  testing::WebViews pages{ben.app};
};

TEST_CASE_FIXTURE(Listener, "embedded player: a view is warmed up for it, goes with it, and goes when long unused") {
  post(VIDEO);
  ben.screen.move(ben.screen.find("Play")->rect.center());
  ben.frame();
  CHECK(pages.opened() == 0);
  wait(0.1);
  CHECK_FALSE(has_loaded("<iframe"));
  CHECK_FALSE(pages.last().place);

  ben.click("Play");
  CHECK(has_loaded("https://www.youtube.com/embed/a?autoplay=1&amp;auto_play=1"));
  CHECK(pages.last().place.value().box.height > 200);

  post(SONG);
  CHECK(ben.shows("The Tentacles"));
  ben.click("Play");
  CHECK(has_loaded("https://open.spotify.com/embed/track/abc"));
  CHECK(pages.last().place.value().box.height == 80);
  CHECK(pages.opened() == 2);  // the video's page may hang

  ben.click("recipes");
  CHECK_FALSE(pages.last().is_open);
  ben.click("general");
  ben.screen.move(ben.screen.find("Play")->rect.center());
  ben.frame();
  wait(0.1);
  CHECK(pages.opened() == 3);
  wait(118);
  CHECK(pages.last().is_open);
  wait(2);
  CHECK_FALSE(pages.last().is_open);
}

TEST_CASE_FIXTURE(Listener,
                  "embedded player: it hides under a dialog, fills the window on its own word, and may crash") {
  post(SONG);
  ben.click("Play");
  auto& page = pages.last();
  ben.key(toolkit::Key::Comma, {.ctrl = true});
  CHECK_FALSE(page.place);
  ben.key(toolkit::Key::Escape);

  page.events.push_back({WebEvent::Message, "https://open.spotify.com/", "fs1"});
  server.settle();
  CHECK(page.place.value().box.width == 400);
  page.post("fs1");
  server.settle();
  CHECK(page.place.value().box == platform::PixelBox{0, 0, 1280, 800});
  CHECK(page.place->covers == std::vector<platform::PixelBox>{{0, 0, 1280, 37}});
  CHECK(ben.shows("Esc to exit full screen"));
  wait(5);
  CHECK(page.place->covers.empty());
  page.events.push_back({WebEvent::NewWindow, "https://example.org/"});
  CHECK_FALSE(ben.shows("Leaving TalVerno"));  // the page did that, not the user
  page.events.push_back({.kind = WebEvent::NewWindow, .address = "https://example.org/", .by_click = true});
  CHECK(ben.shows("Leaving TalVerno"));
  CHECK_FALSE(page.place);
  ben.click("Go Back");
  CHECK(page.place);
  ben.type("Mine");
  ben.key(toolkit::Key::Enter);
  ben.key(toolkit::Key::ArrowUp);
  ben.type(", but better");
  ben.key(toolkit::Key::Escape);
  CHECK(page.place.value().box.width == 400);
  CHECK(ben.shows("Mine, but better"));  // still being edited

  page.events.push_back({.kind = WebEvent::Ended, .text = "gone"});
  CHECK(ben.shows("Couldn't open the player: gone"));
  CHECK(ben.shows("Low Tide"));
}

TEST_CASE_FIXTURE(Listener, "embedded player: a stranger's page names its host for as long as it fills the window") {
  post(R"({"type": "video", "title": "Soup", "url": "https://youtu.be/a", "provider": {"name": "YouTube"},
  "thumbnail": {"url": "https://i.ytimg.com/a.png", "width": 1280, "height": 720},
  "video": {"url": "https://evil.example/login", "width": 1280, "height": 720}})");
  ben.click("Play");
  auto& page = pages.last();
  page.post("fs1");
  wait(60);
  CHECK(page.place.value().covers == std::vector<platform::PixelBox>{{0, 0, 1280, 37}});
  CHECK(ben.shows("evil.example"));
  CHECK(ben.shows("Esc to exit full screen"));
  ben.key(toolkit::Key::Escape);
  CHECK_FALSE(ben.shows("evil.example"));
}

TEST_CASE_FIXTURE(Listener, "embedded player: a provider that can't be reached is told, and tried again") {
  post(SONG);
  ben.click("Play");
  const std::string player = pages.last().settings.page.frame;
  CHECK(player.starts_with("https://open.spotify.com/embed/track/abc"));
  pages.last().events.push_back({WebEvent::NotLoaded, player, "no way there"});
  CHECK(ben.shows("Couldn't open the player: no way there"));
  CHECK_FALSE(pages.last().is_open);
  ben.click("Try Again");
  CHECK(pages.opened() == 2);
  CHECK(pages.last().place);
}

}
