#pragma once

#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "app/wishes/settings.h"
#include "testing/signed_in.h"

namespace ui::server_settings {

// The kitchen's owner, for tests of tabs that are longer than the window.
struct Owner {
  Owner() { kitchen().set("features", json::list()); }

  void open(const char* tab) {
    ana.app.later(app::wishes::OpenServerSettings{discord::testing::KITCHEN, tab});
    server.settle();
  }

  // The one drawn last: the sidebar or the channel list behind the window may have the same name.
  std::optional<toolkit::Rect> place_of(std::string_view label) {
    server.settle();
    std::optional<toolkit::Rect> place;
    for (const auto& control : ana.screen.widgets())
      if (control.label == label && control.kind != toolkit::WidgetNode::Label) place = control.rect;
    return place;
  }

  // Scrolls the page until that control is clear of the window's edges and of the unsaved-changes bar.
  void reach(std::string_view label) {
    for (int turn = 0; turn < 40; ++turn) {
      const auto place = place_of(label);
      if (place && place->min.y > 60 && place->max.y < 700) break;
      ana.screen.move({440, 400});
      ana.screen.wheel({0, place && place->min.y <= 60 ? 300.f : -300.f});
      ana.frame();
      ana.screen.advance(1);
    }
  }

  // In a dialog or an open list, where nothing has to be scrolled.
  void pick(std::string_view label) {
    const auto place = place_of(label);
    if (!place) throw std::runtime_error("no control is called " + std::string(label));
    ana.screen.move(place->center());
    ana.frame();
    ana.screen.press();
    ana.frame();
    ana.screen.release();
    server.settle();
  }

  void click(std::string_view label) {
    reach(label);
    pick(label);
  }

  json::Value last_body(std::string_view method, std::string_view path) {
    json::Value body;
    for (const auto& seen : server.seen(path))
      if (seen.method == method && seen.path == path) body = json::parse(seen.body).value();
    return body;
  }

  json::Value& kitchen() { return server.guild(discord::testing::KITCHEN).record; }

  testing::Server server;
  testing::SignedIn ana{server, "ana"};
};

}
