/*
 * Builds the rows about one person in a call: mentioning them, how loud they and their stream are
 * for the user, and what a moderator may impose on them. What is offered depends on the store, the
 * preferences and the current call at the moment of building, and the actions carry the ids they
 * need. Rows that don't apply are mostly left out, so the lists can be empty.
 */
#include "ui/voice_menu/person_items.h"

#include <algorithm>
#include <utility>

#include "app/messages/chat_orders.h"
#include "app/messages/chat_sight.h"
#include "app/messages/drafts.h"
#include "app/navigation.h"
#include "app/people/voice_moderation.h"
#include "app/requests.h"
#include "calls/connection.h"
#include "calls/golive/streams.h"
#include "calls/preferences.h"
#include "discord/routes/members.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "store/users.h"
#include "store/voice_states.h"

namespace ui::voice_menu {
namespace {

using store::Imposed;

constexpr SliderRange VOLUME{.to = voice::LOUDEST_PERCENT};

// Forums and pages have none.
bool has_message_box(App& app) {
  const app::Place& place = app::place(app);
  // A channel that the store doesn't know counts as having a message box; only a known one can be
  // ruled out, by its type or by permission.
  if (!place.channel || place.home) return false;
  const Channel* open = store::channel(app.store(), *place.channel);
  return !open || (!is_forum(open->type) && store::can_send_messages(app.store(), open->id));
}

void mention(App& app, Snowflake user) {
  const auto channel = app::place(app).channel;
  // Looked up again here because the open channel may have changed since the row was built.
  if (!channel) return;
  const std::string& written = app::draft(app, *channel).text;
  // Keeps the mention apart from the word before it: after "hi" the text becomes "hi <@5> ", while
  // after "hi " or in an empty box no space is added in front.
  const std::string space = written.empty() || written.ends_with(' ') ? "" : " ";
  app::reveal_chat(app);
  app.state<app::ComposerOrders>() = {.focus = true, .insert = space + "<@" + to_string(user) + "> ", .at_end = true};
}

MenuItem impose_item(App& app, const char* label, Snowflake guild, Snowflake user, Imposed what, bool is_on) {
  // Asks for the opposite of the state the row showed, so a second run before the menu is rebuilt
  // asks for the same thing again.
  return check_item(app, {label, is_on, [=](App& app) { app::impose(app, guild, user, what, !is_on); }});
}

// Silences them for this user only, through the voice preferences, unlike impose_item, which goes
// through the guild.
MenuItem local_mute_item(App& app, Snowflake user) {
  const bool is_muted = is_locally_muted(app.state<prefs::VoicePrefs>(), user);
  return check_item(app, {"Mute the Sound", is_muted, [=](App& app) {
                            prefs::set_locally_muted(app, user, !is_muted);
                            prefs::save_voice(app);
                          }});
}

}

MenuItem mention_item(App& app, Snowflake user) {
  // The row stays in the menu without a message box, but disabled.
  return {.label = "Mention", .action = [=](App& app) { mention(app, user); }, .enabled = has_message_box(app)};
}

// Both have to be in the same call: the person is looked up among the members of the channel the
// user's own call is in, not of the channel the menu was opened for. The user's own entry gets
// Deafen and nothing else, as there is no volume to set for oneself.
std::vector<MenuItem> listening_items(App& app, Snowflake user) {
  const voice_call::VoiceCall* call = voice_call::current(app);
  if (!call || std::ranges::count(store::voice_members(app.store(), call->channel), user) == 0) return {};
  if (store::is_me(app.store(), user)) return {deafen_item(app)};
  std::vector<MenuItem> items{
      slider_item(app, "User Volume", user_percent(app.state<prefs::VoicePrefs>(), user), VOLUME,
                  [=](App& app, float percent) { prefs::set_user_percent(app, user, percent); })};
  // The stream's volume is kept apart from the voice's, and its slider appears only while the
  // stream is being watched.
  if (golive::find_watched(app, user)) items.push_back(stream_volume_item(app, user));
  items.push_back(local_mute_item(app, user));
  return items;
}

// Also used alone, by the menu of a watched stream.
MenuItem stream_volume_item(App& app, Snowflake streamer) {
  return slider_item(app, "Stream Volume", stream_percent(app.state<prefs::VoicePrefs>(), streamer), VOLUME,
                     [=](App& app, float percent) { prefs::set_stream_percent(app, streamer, percent); });
}

std::vector<MenuItem> moderating_items(App& app, Snowflake user, Snowflake channel) {
  const auto guild = store::guild_of(app.store(), channel);
  // Permissions are asked for this channel, not for the guild as a whole.
  const auto may = [&](Permission permission) { return store::is_granted(app.store(), channel, permission); };
  const store::VoiceFlags flags = store::voice_state_flags(app.store(), channel, user);
  std::vector<MenuItem> items;
  if (may(MUTE_MEMBERS))
    items.push_back(impose_item(app, "Server Mute", *guild, user, Imposed::Mute, flags.server_muted));
  if (may(DEAFEN_MEMBERS))
    items.push_back(impose_item(app, "Server Deafen", *guild, user, Imposed::Deafen, flags.server_deafened));

  // The user may be in the call with another device, which only the service can disconnect.
  const bool is_me = store::is_me(app.store(), user);
  // Leaving one's own call here needs neither a permission nor a guild. The other way out goes
  // through a request, so it needs the guild, and for somebody else MOVE_MEMBERS too; if neither
  // applies, there is no row.
  if (is_me && voice_call::is_in(app, channel))
    items.push_back({.label = "Disconnect", .action = voice_call::leave_voice, .danger = true});
  else if (guild && (is_me || may(MOVE_MEMBERS)))
    items.push_back({.label = "Disconnect This Person",
                     .action =
                         [=](App& app) {
                           app::request(app, routes::disconnect_from_voice(*guild, user),
                                        "Couldn't disconnect them: {e}");
                         },
                     .danger = true});
  return items;
}

}
