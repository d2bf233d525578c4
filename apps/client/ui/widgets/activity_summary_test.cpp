/*
 * Checks how activities are merged, worded and painted, and that client_platforms leaves out
 * offline devices. The first case tests the summary as data, then paints one in a client's frame
 * and looks at what text reached the screen.
 */
#include <doctest/doctest.h>

#include "testing/client.h"
#include "ui/widgets/activity_summary.h"
#include "ui/widgets/platform_icons.h"

namespace ui {

TEST_CASE("what a person does, in one line") {
  const Activity game{.type = ActivityType::Playing, .name = "Chess", .application_id = Snowflake{1}};
  const Activity again{.type = ActivityType::Playing, .name = "Chess 2", .application_id = Snowflake{1}};
  const Activity music{.type = ActivityType::Listening, .name = "Spotify", .state = "Ann; Ben"};
  const Activity stream{.type = ActivityType::Streaming, .name = "Twitch", .details = "Speedrun"};
  const Activity words{.type = ActivityType::Custom, .name = "Custom Status", .state = "  tea  "};
  const Activity blank{.type = ActivityType::Custom, .state = "  "};

  // Reads the activity unchecked, so each list given here needs one that is not a custom status.
  const auto text = [](std::initializer_list<Activity> list) {
    return activity_summary(std::vector(list)).activity->text;
  };
  CHECK(text({game}) == "Chess");
  CHECK(text({music}) == "Ann, Ben");
  CHECK(text({stream}) == "Speedrun");
  // The two games share an id and count once, which leaves the game and the music: one beside the
  // first.
  CHECK(activity_summary(std::vector{game, again, music}).more == 1);
  CHECK(activity_summary(std::vector{blank}).empty());
  const ActivitySummary both = activity_summary(std::vector{words, game});
  CHECK(both.custom->text == "tea");
  CHECK(both.activity->text == "Chess");

  testing::Client client;
  client.screen.frame([&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) { paint_presence_line(ui, {20, 20}, both, {255, 255, 255, 255}, 400); });
  });
  CHECK(client.screen.painted("tea"));
  // The status text "tea" displaces the game's name.
  CHECK_FALSE(client.screen.painted("Chess"));
}

TEST_CASE("devices that are offline are not listed") {
  const auto platforms = client_platforms({.desktop = "idle", .mobile = "offline", .web = "online"});
  // Stops the case here on a wrong size, before platforms[1] is read.
  REQUIRE(platforms.size() == 2);
  CHECK(platforms[1].name == "Web");
}

}
