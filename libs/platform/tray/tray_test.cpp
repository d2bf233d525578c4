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
  tray.notify({"ben", std::string("a\0b\xEF\xBF\xBF", 6), "Open", DOT, 8});
  REQUIRE(eventually([&] { return desktop.notifications().size() == 2; }));
  const auto shown = desktop.notifications();
  CHECK(shown[0].title == std::string(62, 'a') + "ö");
  CHECK(shown[0].text == "&lt;img src=\"/etc/a.png\"&gt; &amp; co");
  CHECK(shown[0].button == "Open");
  CHECK(shown[1].text == "a\uFFFDb\uFFFD");

  desktop.click_notification(5);  // another program's
  desktop.click_notification(0);
  const Event clicked = next_event();
  CHECK(clicked.kind == Event::NotificationClicked);
  CHECK(clicked.which == 7);
}
