#pragma once

#include <optional>
#include <vector>

#include "app/app.h"
#include "ui/widgets/names.h"

// Dragging a channel or a category to another place in the list.
namespace ui::sidebar {

// The rows that the list has drawn, from the top down.
struct ChannelMarks {
  struct Row {
    Rect rect;
    Snowflake id;
    std::optional<Snowflake> category;  // its own id for a category
  };
  std::vector<Row> rows;
  std::optional<Snowflake> taken;  // a drag of it began in this frame

  void add(const Response& row, const Channel&);
};

void run_channel_drag(App&, Ui&, Snowflake guild, const ChannelMarks&);  // after the rows, in their scroll area

}
