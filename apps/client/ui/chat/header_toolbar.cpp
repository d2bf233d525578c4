#include "ui/chat/header_toolbar.h"

#include "ui/chat/side_panels.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"

namespace ui::chat {
namespace {

Response tool(Ui& ui, const char* icon, const char* tooltip, bool active) {
  return icon_button(ui, icon, {.box = 32, .glyph = 20, .tooltip = tooltip, .active = active});
}

void draw_member_toggle(App& app, Ui& ui, const Channel& channel) {
  auto& panels = app.state<SidePanels>();
  if (!channel.guild_id && channel.type != ChannelType::GroupDm) return;
  bool& shown = channel.guild_id ? panels.members : panels.group_members;
  if (tool(ui, icons::PEOPLE, shown ? "Hide Member List" : "Show Member List", shown).clicked()) shown = !shown;
}

// clang-format off: one line each, or branches that add some side by side won't merge
constexpr void (*TOOLS[])(App&, Ui&, const Channel&) = {
    draw_member_toggle,
};
// clang-format on

}

void draw_header_toolbar(App& app, Ui& ui, const Channel& channel) {
  ui.spacing().x = 8;
  for (const auto draw : TOOLS) draw(app, ui, channel);
}

}
