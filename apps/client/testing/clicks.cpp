#include "testing/clicks.h"

#include <stdexcept>
#include <string>

#include "toolkit/widget_details.h"

namespace testing {

std::optional<toolkit::Rect> place_of(SignedIn& client, std::string_view label) {
  client.settle();
  std::optional<toolkit::Rect> place;
  for (const auto& control : client.screen.widgets())
    if (control.label == label && control.kind != toolkit::WidgetNode::Label && !is_part(control) &&
        !is_only_spoken(control))
      place = control.rect;
  return place;
}

void scroll_to(SignedIn& client, std::string_view label) {
  constexpr int MOST_TURNS = 40;
  constexpr float SEARCH_STEP = 300;  // a long list only creates its visible rows
  const toolkit::Rect window = client.screen.ctx().screen_rect();
  const toolkit::Vec2 middle = window.center();
  for (int turn = 0; turn < MOST_TURNS; ++turn) {
    const auto place = place_of(client, label);
    if (place && place->min.y > window.min.y + 60 && place->max.y < window.max.y - 100) return;
    const toolkit::Vec2 at = place ? place->center() : middle + toolkit::Vec2{0, SEARCH_STEP};
    client.screen.move({at.x, middle.y});
    client.frame();
    client.screen.wheel({0, middle.y - at.y});
    client.frame();
    client.screen.advance(1);
    if (place && place_of(client, label) == place) return;  // the page can't scroll any further
  }
}

void click_last(SignedIn& client, std::string_view label) {
  const auto place = place_of(client, label);
  if (!place) throw client.screen.missing(label);
  client.screen.move(place->center());
  client.frame();
  client.screen.press();
  client.frame();
  client.screen.release();
  client.settle();
}

void scroll_and_click(SignedIn& client, std::string_view label) {
  scroll_to(client, label);
  click_last(client, label);
}

}
