#pragma once

#include <cstdint>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

namespace toolkit {
class Context;
}

// The window above the message box in which one picks a GIF, a sticker or an emoji for the open channel.
namespace ui::expression {

enum class Tab : uint8_t { Gifs, Stickers, Emoji };

// The picker stands above the message box, which tells its place in every frame. A click on the buttons that open the
// picker doesn't count as one outside of it, which would close it.
struct PickerAnchor {
  toolkit::Rect message_box, buttons;
  static constexpr auto lives = app::Lives::Channel;
};

void toggle_picker(App&, discord::model::Snowflake channel, Tab);  // on another tab: goes there
void close_picker(App&);
bool is_picker_open(App&, Tab);
void draw_picker(App&, toolkit::Context&);  // a frame piece

}
