#pragma once

#include <cstdint>
#include <string_view>

#include "discord/model/channel.h"
#include "ui/widgets/names.h"

// One row of the channel list.
namespace ui::sidebar {

inline constexpr float ROW_BUTTON_STEP = 20;

float channel_row_height();
Id channel_row_id(Snowflake channel);  // also of a thread, a conversation, a favourite

struct RowState {
  std::string_view name;
  std::string_view kind;  // what its icon says, for screen readers
  uint32_t mentions = 0;
  bool selected = false;
  bool unread = false;
  bool muted = false;
  bool draggable = false;
  int buttons = 0;  // the caller draws them at the end, in place of the pills
};

// A voice channel that takes only so many people.
struct UserLimit {
  size_t people = 0;
  uint32_t most = 0;  // 0: no limit
};

struct PluginMarks;

// Draws a channel's or thread's row where the caller has placed it, and returns its response.
Response channel_row(Ui&, const Rect&, Id, const RowState&, const char* icon, const UserLimit& = {},
                     const PluginMarks* = nullptr);
Response thread_row(Ui&, const Rect&, Id, const RowState&, bool is_last);

// The count of mentions. `center`: the middle of the row's end.
void paint_mention_pill(Painter&, Vec2 center, uint32_t count);  // 0: nothing

}
