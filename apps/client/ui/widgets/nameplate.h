#pragma once

#include "ui/widgets/names.h"

namespace discord::model {
struct User;
}

namespace ui {

struct NameplateLook {
  enum Row : uint8_t { Account, Conversation, Member } row = Member;
  bool hovered = false, selected = false;
};

// The picture that a person has chosen to show behind their name, in its colour. Paints nothing if they have none.
void paint_nameplate(Ui&, const Rect& row, float radius, const User&, const NameplateLook&);

}
