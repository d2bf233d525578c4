#pragma once

#include "app/app.h"
#include "discord/model/relationship.h"
#include "ui/widgets/names.h"

namespace ui::friends {

struct Person {
  Snowflake id;
  RelationshipType relation;
  auto operator<=>(const Person&) const = default;
};

const User& user_of(const store::Store&, Snowflake);  // an empty record while they are unknown

// Returns whether the pointer is over the row: then the next row leaves out its line.
bool draw_friend_row(App&, Ui&, const Person&, bool with_line);

// Picture and decoration at the left of a row of 62.
Rect paint_person(Ui&, const Rect& row, const User&, bool moving);
inline constexpr float PERSON_ROW = 62;

}
