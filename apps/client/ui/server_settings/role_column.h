#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "discord/model/snowflake.h"
#include "ui/widgets/names.h"

// A column of roles and members beside the editor of the selected one.
namespace ui::server_settings {

inline constexpr uint32_t DEFAULT_ROLE_COLOUR = 0x99AAB5;
Colour role_colour(uint32_t rgb);  // 0: the default

struct ColumnEntry {
  Snowflake id;
  std::string_view name;
  uint32_t colour = 0;
};

struct RoleColumn {
  float width, gap;
  std::span<const ColumnEntry> entries;
  Snowflake selected;
};

// The column stays in view while the page scrolls. Returns the entry that was clicked, unless it is selected already.
std::optional<Snowflake> draw_beside_column(Ui&, const RoleColumn&, Body column_head, Body editor);

void line_below_row(Ui&);  // between the rows of an editor, which leave their own room below

}
