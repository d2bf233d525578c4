#include "ui/chat/side_panels.h"

#include "style/palette.h"
#include "ui/chat/new_thread_panel.h"
#include "ui/group_dm/members_panel.h"
#include "ui/members/member_list.h"
#include "ui/profile/dm_panel.h"
#include "ui/search/search.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::chat {
namespace {

constexpr float LIST = 264, PROFILE = 320;

void show(Ui& ui, const char* id, float width, Body body) {
  const Panel panel{.side = Panel::Right,
                    .id = Id::of(id),
                    .size = width,
                    .line = false,
                    .frame = Frame{.fill = panel_fill(palette::current(), palette::current().bg_primary)}};
  panel.show(ui, body);
}

}

bool has_room_for_profile(Ui& ui) {
  constexpr float LEAST = 1132;
  return ui.ctx().screen_rect().width() >= LEAST;
}

void measure_room(App& app, Ui& ui) {
  constexpr float NARROWEST_CHAT = 400;
  app.state<SidePanels>().has_room = ui.available_width() >= NARROWEST_CHAT + LIST;
}

void draw_side_panel(App& app, Ui& ui, const Channel& channel) {
  if (new_thread::is_open(app) || search::shown_search(app)) return;
  const SidePanels& wanted = app.state<SidePanels>();
  if (channel.type == ChannelType::GroupDm && wanted.group_members && wanted.has_room)
    show(ui, "group_member_list", LIST, [&](Ui& ui) { group_dm::draw_members_panel(app, ui, channel); });
  else if (channel.guild_id && holds_messages(channel.type) && wanted.members && wanted.has_room)
    show(ui, "member_list", LIST, [&](Ui& ui) { members::draw_member_list(app, ui); });
  else if (channel.type == ChannelType::Dm && !channel.recipients.empty() && wanted.profile && has_room_for_profile(ui))
    show(ui, "dm_profile_panel", PROFILE, [&](Ui& ui) { profile::draw_dm_panel(app, ui, channel.recipients[0]); });
}

}
