#include <chrono>
#include <ostream>
#include <thread>

#include <doctest/doctest.h>

#include "platform/tray/testing/desktop.h"
#include "platform/tray/tray.h"

namespace {

using namespace std::chrono_literals;
using tray::Event;

const tray::Icon DOT{1, {10, 20, 30, 40}};

bool eventually(auto condition) {
  for (int tries = 0; tries < 4000; ++tries, std::this_thread::sleep_for(5ms))
    if (condition()) return true;
  return false;
}

struct OnDesktop {
  tray::testing::Desktop desktop;
  tray::Tray tray{{.icon = DOT}, {"Open", "", "Q_uit"}, [] {}};

  Event next_event() {
    std::vector<Event> events;
    REQUIRE(eventually([&] { return !(events = tray.take_events()).empty(); }));
    REQUIRE(events.size() == 1);
    return events[0];
  }
};

}

TEST_CASE_FIXTURE(OnDesktop, "tray: the icon counts as shown only while a panel shows it, and returns with a new one") {
  desktop.start_panel(false);
  REQUIRE(eventually([&] { return desktop.has_icon(); }));
  CHECK(desktop.look().icon.rgba == DOT.rgba);
  CHECK_FALSE(tray.is_shown());

  desktop.stop_panel();
  desktop.start_panel();
  CHECK(eventually([&] { return tray.is_shown(); }));
  desktop.stop_panel();
  CHECK(eventually([&] { return !tray.is_shown(); }));
}

TEST_CASE_FIXTURE(OnDesktop, "tray: the panel reads the menu and the look, and its clicks come back") {
  desktop.start_panel();
  REQUIRE(eventually([&] { return tray.is_shown(); }));
  CHECK(desktop.menu() == tray::Menu{"Open", "", "Q__uit"});

  desktop.choose("");
  desktop.choose("what isn't there");
  desktop.choose("Q__uit");
  const Event chosen = next_event();
  CHECK(chosen.kind == Event::MenuItemChosen);
  CHECK(chosen.which == 2);
  desktop.click_icon();
  CHECK(next_event().kind == Event::IconClicked);

  tray.set_menu({"Öffnen"});
  tray.set_look({DOT, "Unread messages", 12});
  REQUIRE(eventually([&] { return desktop.look().count == 12; }));
  CHECK(desktop.look().description == "Unread messages");
  CHECK(desktop.menu() == tray::Menu{"Öffnen"});
}

TEST_CASE_FIXTURE(OnDesktop, "tray: whatever somebody wrote is shown as text, and a click names its notification") {
  tray.notify({std::string(62, 'a') + "ööö", "<img src=\"/etc/a.png\"> & co", "Open", DOT, 7});
  REQUIRE(eventually([&] { return desktop.notifications().size() == 1; }));
  const auto shown = desktop.notifications()[0];
  CHECK(shown.title == std::string(62, 'a') + "ö");
  CHECK(shown.text == "&lt;img src=\"/etc/a.png\"&gt; &amp; co");
  CHECK(shown.button == "Open");

  desktop.click_notification(5, 0ms);  // a notification of another program
  desktop.click_notification(0);
  const Event clicked = next_event();
  CHECK(clicked.kind == Event::NotificationClicked);
  CHECK(clicked.which == 7);

  tray.notify({"ben", std::string("a\0b\xEF\xBF\xBF", 6), "Open", DOT, 8});
  CHECK(eventually([&] { return desktop.notifications()[0].text == "a\uFFFDb\uFFFD"; }));
}

TEST_CASE_FIXTURE(OnDesktop, "tray: a click means the notification that could be read, not one that came since") {
  const auto notify = [&](const char* text, uint64_t tag) {
    tray.notify({"ben", text, "Open", DOT, tag});
    REQUIRE(eventually([&] {
      const auto shown = desktop.notifications();
      return !shown.empty() && shown[0].text == text;
    }));
  };
  notify("first", 1);
  desktop.click_notification(0, 0ms);  // meant for what was there before
  std::this_thread::sleep_for(1s);
  notify("second", 2);
  desktop.click_notification(0, 0ms);
  CHECK(next_event().which == 1);
  desktop.click_notification(0);
  CHECK(next_event().which == 2);
}

TEST_CASE_FIXTURE(OnDesktop, "tray: a notification ends with its message, and the next one is shown all the same") {
  const auto text = [&] {
    const auto shown = desktop.notifications();
    return shown.empty() ? "" : shown.back().text;
  };
  tray.notify({"ben", "first", "Open", DOT, 1});
  REQUIRE(eventually([&] { return text() == "first"; }));
  tray.end_notification();
  CHECK(eventually([&] { return text().empty(); }));
  tray.notify({"ben", "second", "Open", DOT, 2});
  tray.end_notification();
  tray.notify({"ben", "third", "Open", DOT, 3});
  CHECK(eventually([&] { return text() == "third"; }));
  tray.notify({"ben", "fourth", "Open", DOT, 4});
  REQUIRE(eventually([&] { return text() == "fourth"; }));
  tray.end_notification();
  CHECK(eventually([&] { return text().empty(); }));
}

TEST_CASE_FIXTURE(OnDesktop, "tray: a flood of notifications is one, the latest, and few of them reach the desktop") {
  constexpr uint64_t FLOOD = 2000;
  for (uint64_t i = 1; i <= FLOOD; ++i) tray.notify({"ben", std::to_string(i), "Open", DOT, i});
  REQUIRE(eventually([&] {
    const auto shown = desktop.notifications();
    return !shown.empty() && shown.back().text == std::to_string(FLOOD);
  }));
  CHECK(desktop.notifications().size() == 1);
  CHECK(desktop.heard_notifications() < FLOOD / 4);
  desktop.click_notification(0);
  CHECK(next_event().which == FLOOD);
}
