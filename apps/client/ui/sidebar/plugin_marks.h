#pragma once

#include <string>

#include "app/app.h"
#include "discord/model/channel.h"
#include "ui/sidebar/channel_rows.h"

// What plug-ins put behind a channel's name.
namespace ui::sidebar {

struct PluginMarks {
  bool nsfw = false;   // BetterNsfwTag
  std::string typing;  // TypingIndicator: who is; empty: no dots

  float width() const;
};

PluginMarks plugin_marks(App&, const Channel&, const RowState&);
void paint_plugin_marks(Ui&, Id row, Vec2 left_center, const PluginMarks&);

}
