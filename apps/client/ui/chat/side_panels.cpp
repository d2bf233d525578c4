#include "ui/chat/side_panels.h"

#include "style/palette.h"
#include "ui/chat/new_thread_panel.h"
#include "ui/group_dm/members_panel.h"
#include "ui/members/member_list.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::chat {
namespace {

void show(App& app, Ui& ui, const char* id, Body body) {
  constexpr float WIDTH = 264;
  const Panel panel{.side = Panel::Right,
                    .id = Id::of(id),
                    .size = WIDTH,
                    .min = WIDTH,
                    .max = WIDTH,
                    .line = false,
                    .frame = Frame{.fill = panel_fill(app.palette(), app.palette().bg_primary)}};
  panel.show(ui, body);
}

}

void draw_side_panel(App& app, Ui& ui, const Channel& channel) {
  if (new_thread::is_open(app)) return;
  const SidePanels& wanted = app.state<SidePanels>();
  if (channel.type == ChannelType::GroupDm && wanted.group_members)
    show(app, ui, "group_member_list", [&](Ui& ui) { group_dm::draw_members_panel(app, ui, channel); });
  else if (channel.guild_id && holds_messages(channel.type) && wanted.members)
    show(app, ui, "member_list", [&](Ui& ui) { members::draw_member_list(app, ui); });
}

}
