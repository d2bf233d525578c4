#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>

#include "discord/model/activity.h"
#include "ui/widgets/names.h"

// The second line of a person's row: what they are doing, and their custom status.
namespace ui {

struct ActivitySummary {
  struct Line {
    const char* icon = "";
    std::string text;
  };
  struct Custom {
    std::optional<std::string> emoji;  // the address of its picture
    std::string text;
  };
  std::optional<Line> activity;
  std::optional<Custom> custom;
  size_t more = 0;  // activities beside the first

  bool empty() const { return !activity && !custom; }
};

ActivitySummary activity_summary(std::span<const Activity>);
void paint_presence_line(Ui&, Vec2 left_center, const ActivitySummary&, Colour, float width);

}
