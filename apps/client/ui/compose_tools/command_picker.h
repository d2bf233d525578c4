#pragma once

#include <optional>
#include <string>

#include "ui/compose_tools/commands.h"
#include "ui/widgets/names.h"

// The list of slash commands above the message box, with a column of icons for their applications.
namespace ui::compose_tools {

struct CommandPicker {
  Rect above;
  const CommandEntries& all;
  const CommandEntries& matches;
  Caption notice;                           // shown in place of an empty list
  std::optional<std::string>& application;  // the application that was picked in the column, by name
  size_t& selected;
  bool by_keys = false;  // keys moved the selection: scroll to it
};

struct PickerAnswer {
  Rect rect;
  std::optional<size_t> clicked;
};
PickerAnswer draw_command_picker(Context&, const CommandPicker&);

}
