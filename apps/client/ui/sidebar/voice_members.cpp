/*
 * Draws the row of one person in a voice channel, and supplies the order, height and id of such
 * rows. The flags from voice_call::voice_flags decide the icons, the spoken description and what a
 * click does. The status is painted from the right end inwards and tells how much room is left for
 * the name. Clicks are passed to app.later as copies of the ids and values they need.
 */
#include "ui/sidebar/voice_members.h"

#include "app/member_requests.h"
#include "calls/golive/golive.h"
#include "calls/voice_call.h"
#include "local/prefs/applied.h"
#include "store/channels.h"
#include "store/names.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/call/tiles/preview_card.h"
#include "ui/profile/popout_host.h"
#include "ui/voice_menu/voice_menu.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/shades.h"

namespace ui::sidebar {
namespace {

struct StatusIcon {
  const char* glyph;
  bool imposed;  // by the server
};

// The icons beside a member's name, from the row's end inwards.
std::vector<StatusIcon> status_icons(const store::VoiceFlags& flags) {
  // The first entry ends up furthest right. Somebody muted both by the server and by themselves
  // gets two microphones, which differ only in colour. Being allowed only to listen counts as
  // muted by the server.
  std::vector<StatusIcon> icons;
  if (flags.server_deafened) icons.push_back({icons::DEAFENED, true});
  if (flags.self_deafened) icons.push_back({icons::DEAFENED, false});
  if (flags.server_muted || flags.may_only_listen) icons.push_back({icons::MICROPHONE_OFF, true});
  if (flags.self_muted) icons.push_back({icons::MICROPHONE_OFF, false});
  if (flags.camera) icons.push_back({icons::CAMERA, false});
  return icons;
}

// What the icons say, for screen readers.
std::string spoken_status(const store::VoiceFlags& flags) {
  // Streaming is included here, though it has no icon: on screen it is the pill. A streamer muted
  // by the server is read as "Server Muted, LIVE".
  std::string status;
  const auto add = [&](bool holds, const char* text) {
    if (!holds) return;
    if (!status.empty()) status += ", ";
    status += i18n::translate(text);
  };
  add(flags.server_muted || flags.may_only_listen, "Server Muted");
  add(flags.self_muted, "Muted");
  add(flags.server_deafened, "Server Deafened");
  add(flags.self_deafened, "Deafened");
  add(flags.camera, "Camera");
  add(flags.streaming, "LIVE");
  return status;
}

// The pill grows leftwards from its right edge, as wide as the translated text plus 5 on either
// side. Returns where the name must end, 4 before the pill.
float paint_live_pill(Painter& painter, float right, float middle) {
  const std::string_view text = i18n::translate("LIVE");
  const float width = caption_size(painter, text, fonts::bold(10)).x + 10;
  const Rect pill{{right - width, middle - 8}, {right, middle + 8}};
  painter.rect(pill, CornerRadii::same(8), palette::current().danger);
  painter.text(pill.center(), CENTER, text, fonts::bold(10), palette::WHITE);
  return pill.min.x - 4;
}

// Returns where the name must end.
float paint_status(Painter& painter, const Rect& row, const store::VoiceFlags& flags) {
  // In a row that ends at 240, two icons are centred at 218 and 198, which leaves x at 178. The
  // name then ends at 182, or, for a streamer, the pill's right edge is at 186.
  constexpr float FIRST = 22, STEP = 20;
  const auto& colours = palette::current();
  const float middle = row.center().y;
  float x = row.max.x - FIRST;
  for (const StatusIcon& icon : status_icons(flags)) {
    paint_icon(painter, {x, middle}, icon.glyph, 14, icon.imposed ? colours.danger : colours.interactive_normal);
    x -= STEP;
  }
  return flags.streaming ? paint_live_pill(painter, x + 8, middle) : x + 4;
}

}

// For an avatar 24 wide the radius is 13, one more than the avatar's own.
void paint_speaking_ring(Painter& painter, const Rect& avatar) {
  painter.circle(avatar.center(), avatar.width() / 2 + 1, {}, {2, palette::GREEN});
}

Id voice_member_id(Snowflake channel, Snowflake user) {
  return Id::of("voice_member", channel, user);
}

float voice_member_height() {
  constexpr float HEIGHTS[] = {26, 32, 38};
  // The density is used as an index, so its values must stay within 0 to 2, and a further density
  // needs a height here.
  return HEIGHTS[size_t(prefs::applied().appearance.ui_density)];
}

std::vector<Snowflake> voice_members_in_order(const store::Store& store, Snowflake channel) {
  const auto members = store::voice_members(store, channel);
  std::vector<Snowflake> ordered;
  // Goes over the members twice, first for those who stream and then for the others, so both
  // groups keep the order they came in. If only the second of members 1, 2, 3 streams, the result
  // is 2, 1, 3.
  for (const bool streaming : {true, false})
    for (const Snowflake user : members)
      if (store::voice_state_flags(store, channel, user).streaming == streaming) ordered.push_back(user);
  return ordered;
}

void draw_voice_member(App& app, Ui& ui, const Rect& row, Snowflake channel, Snowflake id) {
  const store::Store& store = app.store();
  const auto& colours = palette::current();
  const auto guild = store::guild_of(store, channel);
  const User* user = store::user(store, id);
  // A user the store doesn't know yet gets the placeholder as name, in the label and for the
  // avatar too.
  const std::string name(user ? store::name_in(store, guild, channel, *user) : i18n::translate("Loading…"));

  const Response response = ui.interact(row, voice_member_id(channel, id), Sense::clicks());
  const store::VoiceFlags flags = voice_call::voice_flags(app, channel, id);
  response.hand().describe(WidgetNode::Button, name, spoken_status(flags));
  const bool lit = is_lit(response);
  if (lit)
    ui.painter().rect({{row.min.x + 36, row.min.y + 1}, {row.max.x - 8, row.max.y - 1}}, CornerRadii::same(4),
                      colours.bg_hover);
  const float middle = row.center().y;
  // The avatar covers 40 to 64 from the row's left edge, and the name begins at 72.
  const Rect avatar = Rect::around({row.min.x + 52, middle}, {24, 24});
  if (user)
    paint_avatar(ui, avatar, *user);
  else
    paint_avatar(ui, avatar, "", name);
  if (voice_call::is_speaking(app, id)) paint_speaking_ring(ui.painter(), avatar);
  // Has to come before the name, whose width is what the status leaves over.
  const float end = paint_status(ui.painter(), row, flags);
  const float left = row.min.x + 72;
  paint_line(ui, {left, middle}, name, fonts::plain(14), lit ? colours.interactive_hover : colours.text_faint,
             end - left);

  if (flags.streaming && response.hovered())
    call::point_at_stream(app, id, channel, row, {row.max.x + 8, row.min.y - 39});
  // Menu and profile open at the pointer, or at the row's centre if the pointer has no position.
  const Vec2 at = response.pointer_pos().value_or(row.center());
  if (response.secondary_clicked()) app.later([=](App& app) { voice_menu::open_participant(app, id, channel, at); });
  if (!response.clicked()) return;
  // A click on somebody else's stream watches it. One's own stream, like any row without a stream,
  // leads to the profile, and a row whose user is unknown and doesn't stream does nothing.
  if (flags.streaming && !store::is_me(store, id))
    app.later([=](App& app) { golive::watch_stream(app, id, channel); });
  else if (user)
    app.later(
        [user = *user, guild, at](App& app) { profile::toggle_user_popout(app, user, guild, at + Vec2{16, -40}); });
}

void fetch_voice_members(App& app, Snowflake guild) {
  app::request_members(app, guild, store::voice_users_to_fetch(app.store(), guild));
}

}
