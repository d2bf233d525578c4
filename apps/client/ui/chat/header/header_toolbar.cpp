/*
 * Runs a table of drawers over a row that grows from the right, so the first in the table stands
 * nearest to the edge. The drawers defined here look at the channel and the app's state, and
 * return without using any width if their button doesn't apply. The panel toggles flip a flag in
 * the shared SidePanels at once, while popouts, dialogs and calls are put off with app.later until
 * the drawing is over.
 */
#include "ui/chat/header/header_toolbar.h"

#include "calls/camera.h"
#include "calls/ringing.h"
#include "store/notification_settings.h"
#include "style/palette.h"
#include "ui/chat/header/notification_menu.h"
#include "ui/chat/header/pins.h"
#include "ui/chat/header/threads.h"
#include "ui/chat/side_panels.h"
#include "ui/group_dm/invite_dialog.h"
#include "ui/search/search_bar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/tooltips.h"

namespace ui::chat {
namespace {

constexpr Vec2 TOOL{32, 32};

// A toolbar button is lit while its panel or popout is open.
Response tool(Ui& ui, const char* icon, const char* name, bool active) {
  const auto& colours = palette::current();
  return icon_button(ui, icon,
                     {.size = TOOL,
                      .glyph = 20,
                      .tooltip = name,
                      .active = active,
                      .fill = NO_FILL,
                      .ink = Shades{colours.text_muted, colours.header_primary}});
}

// No tooltip while the popout is open: it would cover the popout.
Response popout_tool(Ui& ui, const char* icon, const char* name, bool open) {
  const Response button = tool(ui, icon, open ? "" : name, open);
  // The name is given here in any case, so that the button keeps it while the tooltip is empty.
  return button.describe(WidgetNode::Button, i18n::translate(name));
}

void draw_unavailable_tool(Ui& ui, const char* icon, const char* name) {
  constexpr float TO_SPARE = 320;
  if (ui.available_width() < TO_SPARE) return;  // leaves the room to buttons that can be used
  const Response place = ui.allocate(TOOL);
  paint_icon(ui.painter(), place.rect.center(), icon, 20, palette::current().text_muted.scaled(0.5f));
  tooltip(place, name);
}

void draw_member_toggle(App& app, Ui& ui, const Channel& channel) {
  auto& panels = app.state<SidePanels>();
  // A Dm has only one other person, so it gets the profile toggle instead of a member list.
  if (!holds_messages(channel.type) || channel.type == ChannelType::Dm) return;
  // Returns before the flag is touched, so the user's choice is kept until there is room again.
  if (!panels.has_room) return draw_unavailable_tool(ui, icons::PEOPLE, "Show Member List (Unavailable)");
  // Servers and groups have a flag each, so hiding the list in one kind leaves the other as it
  // was. The reference makes the click write straight into the shared state.
  bool& shown = channel.guild_id ? panels.members : panels.group_members;
  if (tool(ui, icons::PEOPLE, shown ? "Hide Member List" : "Show Member List", shown).clicked()) shown = !shown;
}

void draw_profile_toggle(App& app, Ui& ui, const Channel& channel) {
  if (channel.type != ChannelType::Dm || channel.recipients.empty()) return;
  bool& shown = app.state<SidePanels>().profile;
  if (!has_room_for_profile(ui))
    return draw_unavailable_tool(ui, icons::PROFILE_PANEL, "Show User Profile (Unavailable)");
  if (tool(ui, icons::PROFILE_PANEL, shown ? "Hide User Profile" : "Show User Profile", shown).clicked())
    shown = !shown;
}

void draw_add_people(App& app, Ui& ui, const Channel& channel) {
  const bool is_group = channel.type == ChannelType::GroupDm;
  // Bots and system accounts can't be taken into a group, so a Dm with one of them gets no button.
  const bool with_person = channel.type == ChannelType::Dm && !channel.recipients.empty() &&
                           !channel.recipients[0].bot && !channel.recipients[0].system;
  if (!is_group && !with_person) return;
  const char* name = is_group ? "Invite to Group DM" : "Add Friends to DM";
  if (tool(ui, icons::ADD_PEOPLE, name, group_dm::is_adding_people(app, channel.id)).clicked())
    app.later([id = channel.id](App& app) { group_dm::open_add_people(app, id); });
}

void draw_pins_button(App& app, Ui& ui, const Channel& channel) {
  if (!holds_messages(channel.type)) return;
  const Response button = popout_tool(ui, icons::PIN, "Pinned Messages", pins::is_open(app));
  // The place is passed on in every frame and not with the click, because pins::toggle takes no
  // rect and the popout is placed by the last one noted.
  pins::note_button(app, button.rect);
  if (button.clicked()) app.later([id = channel.id](App& app) { pins::toggle(app, id); });
}

void draw_call_buttons(App& app, Ui& ui, const Channel& channel) {
  // Leaves out server channels and conversations whose first recipient is a system account. A
  // conversation without recipients keeps its buttons.
  if (channel.guild_id || (!channel.recipients.empty() && channel.recipients[0].system)) return;
  const bool is_in_call = voice_call::is_in(app, channel.id);
  // The camera's state isn't tied to a channel, so is_in_call must hold as well, or the button
  // would be lit in every conversation during a video call.
  if (tool(ui, icons::CAMERA, "Start Video Call", is_in_call && camera::is_on(app)).must_be_seen().clicked())
    app.later([id = channel.id](App& app) { voice_call::start_video_call(app, id); });
  if (tool(ui, icons::CALL, is_in_call ? "Show Call" : "Start Voice Call", is_in_call).must_be_seen().clicked())
    app.later([id = channel.id](App& app) { voice_call::start_call(app, id); });
}

// The service has notification settings of a thread only for its members.
void draw_bell(App& app, Ui& ui, const Channel& channel) {
  if (!channel.guild_id || (is_thread(channel.type) && !app.store()->joined_threads.contains(channel.id))) return;
  const char* bell = store::channel_notifications(app.store(), channel.id).muted ? icons::MUTED : icons::NOTIFICATIONS;
  const Response button = popout_tool(ui, bell, "Notification Settings", notification_menu::is_open(app));
  // The rect is copied along with the id, since button no longer exists when the action runs.
  if (button.clicked())
    app.later([id = channel.id, rect = button.rect](App& app) { notification_menu::toggle(app, id, rect); });
}

void draw_threads_button(App& app, Ui& ui, const Channel& channel) {
  // A thread can't have threads of its own, so it has no such button.
  if (!channel.guild_id || !holds_messages(channel.type) || is_thread(channel.type)) return;
  const Response button = popout_tool(ui, icons::THREADS, "Threads", threads::is_open(app));
  if (button.clicked()) app.later([id = channel.id, rect = button.rect](App& app) { threads::toggle(app, id, rect); });
}

// clang-format off: one line each, or branches that add some side by side won't merge
constexpr void (*TOOLS[])(App&, Ui&, const Channel&) = {
    search::draw_search_bar,
    draw_member_toggle,
    draw_profile_toggle,
    draw_add_people,
    draw_pins_button,
    draw_call_buttons,
    draw_bell,
    draw_threads_button,
};
// clang-format on

}

void draw_header_toolbar(App& app, Ui& ui, const Channel& channel) {
  constexpr float NARROWEST_TITLE = 120, GAP = 8;
  ui.spacing().x = GAP;
  // A tool is drawn only while 120 + 32 + 8 = 160 are free, so that one more button with its gap
  // leaves 120 for the title. With 159 it is passed over, and so are those after it, as a skipped
  // tool uses no width and the test gives the same answer again.
  for (const auto draw : TOOLS)
    if (ui.available_width() >= NARROWEST_TITLE + TOOL.x + GAP) draw(app, ui, channel);
}

}
