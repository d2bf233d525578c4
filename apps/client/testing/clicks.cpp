#include "testing/clicks.h"

#include <algorithm>
#include <stdexcept>

namespace testing {

void scroll_and_click(SignedIn& client, std::string_view label) {
  constexpr int FRAMES_TO_REST = 40;
  if (const toolkit::WidgetNode* control = client.screen.find(label)) {
    const toolkit::Vec2 place = control->rect.center();
    const float middle = client.screen.ctx().screen_rect().center().y;
    client.screen.move({place.x, middle});
    client.frame();
    client.screen.wheel({0, middle - place.y});
    for (int i = 0; i < FRAMES_TO_REST; ++i) client.frame();
  }
  client.click(label);
}

void click_last(SignedIn& client, std::string_view label) {
  const auto controls = client.screen.widgets();
  const auto last = std::ranges::find(controls.rbegin(), controls.rend(), label, &toolkit::WidgetNode::label);
  if (last == controls.rend()) throw std::runtime_error("no widget is called \"" + std::string(label) + '"');
  client.screen.move(last->rect.center());
  client.frame();
  client.screen.press();
  client.frame();
  client.screen.release();
  client.frame();
}

}
