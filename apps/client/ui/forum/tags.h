#pragma once

#include <span>
#include <vector>

#include "discord/model/channel.h"
#include "ui/widgets/names.h"

// A forum's tags, with their emoji.
namespace ui::forum {

struct PillLook {
  bool selected = false;
  bool enabled = true;
  bool large = false;  // 40 high in place of 32
};
float tag_pill_width(Ui&, const ForumTag&, const PillLook& = {});
Response tag_pill(Ui&, const ForumTag&, const PillLook& = {});
void toggle_tag(std::vector<Snowflake>& chosen, Snowflake tag);

// On a card: the first three, then how many more there are. `is_raised`: they are on a picture.
void paint_tag_chips(Ui&, Vec2 left_top, std::span<const ForumTag* const>, bool is_raised = false);

}
