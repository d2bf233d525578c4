#include <doctest/doctest.h>

#include "app/navigation.h"
#include "base/carried.h"
#include "testing/signed_in.h"
#include "ui/media_viewer/video_window.h"

extern "C" const base::CarriedFile carried_demo_flower_mp4;

namespace ui::media_viewer {
namespace {

constexpr char PROGRESS[] = "/quests/7001/video-progress";
constexpr char COMPLETE[] = "Quest complete! Claim your reward from the Quests page.";

// The last half second of a video of twelve seconds, which has to be watched to the end.
struct Watching {
  ::testing::Server server;
  ::testing::SignedIn ana{server, "ana"};

  void watch(std::optional<Snowflake> quest) {
    server.ask("ana", "POST", "/quests/7001/enroll");
    ana.app.ctx().put_bytes("bytes://film.mp4", std::string(carried_demo_flower_mp4.text()));
    open_video_window(ana.app,
                      {.title = "Film", .address = "bytes://film.mp4", .seconds = 12, .start = 11.5, .quest = quest});
  }
};

}

TEST_CASE("watch time is reported every five seconds, at the end, and on closing if it is worth it") {
  const struct {
    WatchTime time;
    bool is_closing;
    std::optional<double> due;
  } CASES[] = {{{4.9, 0, 30}, false, {}}, {{5.1, 0, 30}, false, 5.1}, {{31, 28, 30}, false, 30},
               {{40, 30, 30}, false, {}}, {{10.8, 10, 30}, true, {}}, {{11.5, 10, 30}, true, 11.5},
               {{3, 20, 30}, true, {}}};
  for (const auto& [time, is_closing, due] : CASES) {
    CAPTURE(time.position);
    CHECK(due_report(time, is_closing) == due);
  }
}

TEST_CASE_FIXTURE(Watching, "a video played to its end completes the quest, once") {
  app::open_home_page(ana.app, app::HomePage::Quests);
  server.settle();
  const size_t asked = server.seen("/quests/@me").size();
  watch(Snowflake{7001});
  REQUIRE(server.until([&] { return ana.shows(COMPLETE); }));
  server.settle();
  CHECK(server.seen("/quests/@me").size() == asked + 1);  // the page behind has loaded them again
  ana.key(Key::Escape);
  CHECK(server.seen(PROGRESS).size() == 1);
}

TEST_CASE_FIXTURE(Watching, "a quest isn't called complete when the service refuses the watch time") {
  server.fault(PROGRESS, {.status = 403});
  watch(Snowflake{7001});
  REQUIRE(server.until([&] { return !server.seen(PROGRESS).empty(); }));
  CHECK_FALSE(ana.shows(COMPLETE));
}

TEST_CASE_FIXTURE(Watching, "a video that can't be fetched says so") {
  open_video_window(ana.app, {.title = "Film", .address = "bytes://nowhere.mp4", .seconds = 12});
  CHECK(ana.shows("Couldn't download the video: unknown address"));
}

TEST_CASE_FIXTURE(Watching, "a video without a quest tells the service nothing") {
  watch({});
  REQUIRE(server.until([&] { return ana.shows("0:12 / 0:12  ·  Picture only, no sound yet"); }));
  ana.click("Close");
  CHECK(server.seen("/quests/").empty());
}

}
