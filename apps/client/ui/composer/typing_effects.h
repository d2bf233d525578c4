#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "local/prefs/chat.h"
#include "toolkit/painter.h"

// Letters that jump and change colour while they are typed, if the user wants that. The settings show a preview.
namespace ui::composer::typing_effects {

// When each character of a text appeared.
struct History {
  std::u32string characters;
  std::vector<double> appeared;
  double changed_at = 0;  // 0: no change since the start
  size_t change_end = 0;  // behind the last inserted character
  bool started = false;

  void update(std::string_view text, double now);
};

struct Motion {
  toolkit::Vec2 by;
  float scale = 1, opacity = 1;
};
Motion motion_of(const prefs::Typing&, const History&, size_t character, double now);

bool wanted(const prefs::Typing&);
bool moving(const prefs::Typing&, const History&, double now);  // some letters are still moving

void paint(toolkit::Painter&, toolkit::Vec2 at, const toolkit::GalleyRef&, const prefs::Typing&, const History&,
           toolkit::Colour plain, double now, bool animated);

}
