#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "ui/widgets/names.h"

// The tiles of the server rail. Each place is 72 wide and 48 high, with a tile of 40 at its top.
namespace ui::sidebar {

inline constexpr Vec2 RAIL_PLACE{72, 48};
inline constexpr float TILE = 40;
Rect tile_of(const Rect& place);

// Whether the rail's next place is near enough to the visible part for its picture to be loaded, or has the keyboard.
bool is_in_reach(const Ui&, Id place);

// Takes the rail's next place.
Response rail_place(Ui&, Id, Sense = Sense::clicks());

struct RailTile {
  std::string icon;   // address of its picture
  std::string label;  // without a picture: initials, or a glyph of the icon font
  uint32_t mentions = 0;
  bool selected = false;
  bool unread = false;
  bool in_voice = false;  // somebody talks there
};
void paint_rail_tile(Ui&, const Response& place, const RailTile&);

struct MiniIcon {
  std::string icon;
  std::string initials;
};
struct FolderTile {
  Colour colour;
  std::span<const MiniIcon> servers;  // the first four show
  uint32_t mentions = 0;
  bool unread = false;
};
void paint_folder_tile(Ui&, const Response& place, const FolderTile&);

// The size in which the service is asked for an icon.
uint32_t icon_pixels(const Ui&, float points);

}
