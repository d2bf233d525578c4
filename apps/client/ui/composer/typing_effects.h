#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "local/prefs/chat.h"
#include "toolkit/painter.h"

// Letters that jump and change colour while one types, if the user likes that. The settings show them, too.
namespace ui::composer::typing_effects {

// Since when each character of a text is there.
struct History {
  std::u32string characters;
  std::vector<double> appeared;
  double changed_at = 0;  // 0: not since it began
  size_t change_end = 0;  // behind the last inserted character
  bool started = false;

  void update(std::string_view text, double now);
};

struct Motion {  // of one letter
  toolkit::Vec2 by;
  float scale = 1, opacity = 1;
};
Motion motion_of(const prefs::Typing&, const History&, size_t character, double now);

bool wanted(const prefs::Typing&);
bool moving(const prefs::Typing&, const History&, double now);  // letters still are

void paint(toolkit::Painter&, toolkit::Vec2 at, const toolkit::GalleyRef&, const prefs::Typing&, const History&,
           toolkit::Colour plain, double now, bool animated);

}
