#pragma once

#include <cstdint>
#include <string>

#include "ui/call/call_pieces.h"

// One participant of a call, as a rounded picture with a name.
namespace ui::call {

enum class TileVideo : uint8_t { None, Camera, OwnStream, WatchedStream };

struct CallTile {
  Snowflake user, channel;
  std::string name;
  std::string banner;  // the address of a still picture
  Colour colour;       // behind the banner
  TileVideo video = TileVideo::None;
  Silence silence;
  bool speaking = false;
  bool live = false;     // streams, and the user isn't watching
  bool watched = false;  // streams, and the user is
  bool is_self = false;
  bool ringing = false;
};

// Uploads no picture: only a tile that is drawn does.
CallTile build_call_tile(App&, Snowflake channel, Snowflake user, bool is_ringing = false);

Response draw_call_tile(App&, Ui&, const Rect&, const CallTile&);

}
