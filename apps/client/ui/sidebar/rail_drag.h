#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "app/app.h"
#include "discord/model/snowflake.h"
#include "discord/settings_proto/folder_moves.h"
#include "ui/widgets/names.h"

// Dragging servers and folders to another place in the rail.
namespace ui::sidebar {

using discord::settings_proto::Placement;

struct Dragged {
  enum Kind : uint8_t { Nothing, Server, Folder } kind = Nothing;
  uint64_t id = 0;
};

struct DropTarget {
  enum Kind : uint8_t { Server, Folder, OpenFolder } kind;
  Rect place;
  uint64_t id;               // of the server or folder
  uint64_t first_guild = 0;  // in an open folder
};

struct FolderBlock {
  Rect outer, inner;  // an open one with its servers
  uint64_t id;
};

// What the rail's items note as they are drawn.
struct RailMarks {
  std::vector<Rect> mentions;
  std::vector<DropTarget> targets;
  std::vector<FolderBlock> folders;
  Dragged taken;  // a drag began on it
};

bool is_dragging(App&);

struct Drop {
  Placement placement;
  uint64_t target;
  Rect indicator;
};
std::optional<Drop> find_drop(const Dragged&, const RailMarks&, float pointer_y);

// Call it after the items were drawn. Returns how far the rail should scroll because the pointer is near an edge.
float run_drag(App&, Ui&, const RailMarks&, const Rect& viewport);

}
