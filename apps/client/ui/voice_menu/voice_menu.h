#pragma once

#include <cstdint>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "toolkit/types.h"

// The menus about calls and their sound; one is open at a time. Opening is an action, never done while drawing.
namespace ui::voice_menu {

enum class Kind : uint8_t {
  Input,        // of the account panel
  Output,       //
  Audio,        // of the call controls: input and output
  CallOptions,  // of the call controls
  Participant,
  Stream,
};

// For the first four, which open above a button. The code that draws the button calls keep_beside in every frame: the
// menu follows the button, and closes when it is gone.
void toggle(App&, Kind, const toolkit::Rect& button);
void keep_beside(App&, Kind, const toolkit::Rect& button);

// In a guild's channel this opens the member's menu, which has the same rows among others.
void open_participant(App&, discord::model::Snowflake user, discord::model::Snowflake channel, toolkit::Vec2 at);
void open_stream(App&, discord::model::Snowflake streamer, toolkit::Vec2 at);  // a watched one

bool is_open(App&, Kind);
void draw(App&, toolkit::Context&);

}
