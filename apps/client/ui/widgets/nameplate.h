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

// The picture that somebody wears behind his name, in its colour. Nothing for who has none.
void paint_nameplate(Ui&, const Rect& row, float radius, const User&, const NameplateLook&);

}
