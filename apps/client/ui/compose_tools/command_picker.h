#pragma once

#include <optional>
#include <string>

#include "ui/compose_tools/commands.h"
#include "ui/widgets/names.h"

// The list of slash commands above the message box, with a rail of their applications.
namespace ui::compose_tools {

struct CommandPicker {
  Rect above;
  const CommandEntries& all;
  const CommandEntries& matches;
  Caption notice;                           // in place of an empty list
  std::optional<std::string>& application;  // the rail's filter, by name
  size_t& selected;
  bool by_keys = false;  // the selected row is scrolled to
};

struct PickerAnswer {
  Rect rect;
  std::optional<size_t> clicked;
};
PickerAnswer draw_command_picker(Context&, const CommandPicker&);

}
