#pragma once

#include <cstdint>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

namespace toolkit {
class Context;
}

// The window above the message box for picking a GIF, a sticker or an emoji for the open channel.
namespace ui::expression {

enum class Tab : uint8_t { Gifs, Stickers, Emoji };

// The message box sets this in every frame, so that the picker stays above it. A click on the buttons that open the
// picker doesn't count as one outside, which would close it.
struct PickerAnchor {
  toolkit::Rect message_box, buttons;
  static constexpr auto lives = app::Lives::Channel;
};

void toggle_picker(App&, discord::model::Snowflake channel, Tab);  // on another tab: goes there
void close_picker(App&);
bool is_picker_open(App&, Tab);
void draw_picker(App&, toolkit::Context&);  // a frame piece

}
