/*
 * Draws the black panel above a private conversation's messages while there is a call in it. The
 * entry function decides whether the panel shows and how high it is; draw_panel then cuts that
 * space into a band of buttons at the bottom and an upper part with either videos or a row of
 * avatars. Whether there is a call, who takes part and which buttons fit is worked out anew from
 * the store and the voice state at each draw. Clicks handled here go through app.later instead of
 * changing the call in the middle of drawing.
 */
#include "ui/call/dm_call_panel.h"

#include <algorithm>
#include <vector>

#include "app/wishes/people.h"
#include "calls/ringing.h"
#include "store/names.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "style/fonts.h"
#include "ui/call/call_controls.h"
#include "ui/call/call_pieces.h"
#include "ui/call/tiles/stream_bar.h"
#include "ui/call/tiles/stream_viewer.h"
#include "ui/call/tiles/video_focus.h"
#include "ui/call/tiles/video_grid.h"
#include "ui/voice_menu/voice_menu.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/tooltips.h"

namespace ui::call {
namespace {

// Part of the panel's height, not added to it: a panel of 200 leaves 124 for the people above.
constexpr float BOTTOM_BAND = 76;

enum class Attendance : uint8_t { Joined, Ringing, Absent };

struct Person {
  Snowflake id;
  const User* user;  // null: unknown
  Attendance attendance;
};

// The panel is black in every theme, so everything on it has the dark theme's colours.
const palette::Palette& panel_colours() {
  // Built once and kept, because the function returns a reference. A theme that isn't light keeps
  // its own palette.
  static const palette::Palette dark = palette::for_theme("dark");
  return palette::current().light ? dark : palette::current();
}

// Any one of the signs is enough, so a call the user has declined or left still shows while
// somebody sits in its voice channel.
bool has_call(App& app, Snowflake channel) {
  return voice_call::is_calling(app, channel) || app.state<voice_call::Ringing>().calls.contains(channel) ||
         voice_call::is_in(app, channel) || !store::voice_members(app.store(), channel).empty();
}

float panel_height(App& app, Snowflake channel, float available) {
  // The inner max keeps the upper bound from falling below the lower one, which std::clamp doesn't
  // allow. With 400 available the bounds are both 320 and so is the result; with 1000 they are 320
  // and 850, and 0.68 gives 680.
  if (focused_stream_in(app, channel)) return std::clamp(0.68f * available, 320.f, std::max(320.f, available - 150));
  if (channel_has_video(app, channel)) return std::clamp(0.5f * available, 260.f, 380.f);
  return std::clamp(0.42f * available, 200.f, 300.f);
}

// False as long as the own user isn't known; that check has to come first, as the id is read
// through it.
bool rings_me(App& app, Snowflake channel) {
  return app.store()->me && std::ranges::count(voice_call::users_being_rung(app, channel), app.store()->me->id);
}

// The user, the others of the conversation, then everybody else in the call.
std::vector<Person> people_of(App& app, const Channel& channel) {
  const store::Store& store = app.store();
  const auto members = store::voice_members(store, channel.id);
  const auto rung = voice_call::users_being_rung(app, channel.id);
  const bool is_calling = voice_call::is_calling(app, channel.id);
  // The entries point at users inside the store and the channel, so the list is only for use
  // within one draw.
  std::vector<Person> people;
  const auto add = [&](Snowflake id, const User* user) {
    // Somebody can be both a recipient and a voice member. The first entry stays, so the order of
    // the calls below sets both the order on screen and which User is used.
    if (std::ranges::count(people, id, &Person::id)) return;
    // The user counts as joined from the moment of calling, even before the list of voice members
    // has them.
    const bool is_here = store::is_me(store, id) && (is_calling || voice_call::is_in(app, channel.id));
    // While nobody is listed as rung, an outgoing call shows everyone still missing as ringing.
    // Once the list has an entry, it alone decides: if only Ben is on it, a third person is
    // Absent. Being joined beats both.
    const bool is_rung = rung.empty() ? is_calling : std::ranges::count(rung, id) > 0;
    using enum Attendance;
    people.push_back({id, user, is_here || std::ranges::count(members, id) ? Joined : is_rung ? Ringing : Absent});
  };
  if (store->me) add(store->me->id, &*store->me);
  for (const User& user : channel.recipients) add(user.id, &user);
  // The lookup may find nobody; such a person is drawn with a question mark and has no popout.
  for (const Snowflake id : members) add(id, store::user(store, id));
  return people;
}

std::string hover_text(const Person& person) {
  const std::string name(person.user ? display_name(*person.user) : "?");
  if (person.attendance == Attendance::Joined) return name;
  return i18n::translate_format(
      person.attendance == Attendance::Ringing ? "{name} (ringing…)" : "{name} (not in the call)", {{"name", name}});
}

void paint_voice_marks(App& app, Ui& ui, const Rect& avatar, Snowflake channel, Snowflake user) {
  const bool is_speaking = voice_call::is_in(app, channel) && voice_call::is_speaking(app, user);
  const float speaking = speaking_strength(ui.ctx(), Id::of("dm_call_speaking", user), is_speaking, 0.12);
  if (speaking > 0)
    ui.painter().circle(avatar.center(), avatar.width() / 2 + 3, {}, {2, palette::GREEN.scaled(speaking)});
  const char* icon = silence_of(app, channel, user).icon();
  if (!icon) return;
  const Vec2 badge = avatar.max - Vec2{8, 8};
  // The black disc is 2 wider all round than the grey one, which leaves a rim between badge and
  // avatar.
  ui.painter().circle(badge, 12, palette::black(255));
  ui.painter().circle(badge, 10, {43, 45, 49, 255});
  paint_icon(ui.painter(), badge, icon, 11, {242, 63, 67, 255});
}

void draw_person(App& app, Ui& ui, const Rect& avatar, Snowflake channel, const Person& person) {
  const bool has_joined = person.attendance == Attendance::Joined, rings = person.attendance == Attendance::Ringing;
  if (rings) paint_ringing_rings(ui, avatar.center(), avatar.width() / 2);
  person.user ? paint_avatar(ui, avatar, *person.user) : paint_avatar(ui, avatar, "", "?");
  // The marks are for people in the call. The others get a dark veil instead, a lighter one while
  // they ring, half a unit wider than the avatar so that its edge is covered too.
  if (has_joined)
    paint_voice_marks(app, ui, avatar, channel, person.id);
  else
    ui.painter().circle(avatar.center(), avatar.width() / 2 + 0.5f, palette::black(rings ? 110 : 170));

  const std::string text = hover_text(person);
  const Response response = ui.interact(avatar, Id::of("dm_call_person", person.id), Sense::clicks());
  const Silence silence = silence_of(app, channel, person.id);
  // Deafened goes before muted when both hold, and people who haven't joined get no state.
  const char* state = !has_joined ? nullptr : silence.deafened ? "Deafened" : silence.muted ? "Muted" : nullptr;
  tooltip(response, text).hand().describe(WidgetNode::Button, text, state ? i18n::translate(state) : "");
  if (response.secondary_clicked() && has_joined) {
    const Vec2 at = response.pointer_pos().value_or(avatar.center());
    // The id is copied because the list this person belongs to ends with the drawing.
    app.later([=, id = person.id](App& app) { voice_menu::open_participant(app, id, channel, at); });
  } else if (response.clicked() && person.user) {
    app.later(wishes::ToggleUserPopout{*person.user, {}, {avatar.max.x + 12, avatar.min.y}});
  }
}

// The checks run from the earliest stage of a call to the latest, and the first that fits gives
// the text: not taking part, connecting, cut off, calling, then the time since the first
// connection. The text is empty when there's nothing to tell.
std::string status_text(App& app, Context& ctx, Snowflake channel) {
  const bool is_in = voice_call::is_in(app, channel);
  if (!is_in && voice_call::call_asked_for(app) != channel)
    return std::string(rings_me(app, channel) ? i18n::translate("Incoming Call…") : "");
  if (!is_in || !voice_call::is_connected(app))
    return std::string(i18n::translate(voice_call::waits_for_gateway(app) ? "Waiting for Discord…" : "Connecting…"));
  // The dereference relies on the check above, which has returned unless the user is in this call
  // and connected.
  const voice_call::VoiceCall& call = *voice_call::current(app);
  if (call.is_cut_off) return std::string(i18n::translate("Reconnecting…"));
  const auto is_other = [&](Snowflake user) { return !store::is_me(app.store(), user); };
  // Both parts are needed: somebody else must still be called or rung, and nobody else may be
  // there. Once one person joins, the running time shows, even if a third is still being rung.
  if ((voice_call::is_calling(app, channel) ||
       std::ranges::any_of(voice_call::users_being_rung(app, channel), is_other)) &&
      std::ranges::none_of(store::voice_members(app.store(), channel), is_other))
    return std::string(i18n::translate("Calling…"));
  return call.first_connected_at ? running_time(ctx, *call.first_connected_at) : "";
}

void draw_people(App& app, Ui& ui, const Rect& area, const Channel& channel) {
  const std::vector<Person> people = people_of(app, channel);
  // At least 1, because the size below is divided by it.
  const auto count = float(std::max<size_t>(people.size(), 1));
  const float room = std::max(area.width() - 24, 32.f);
  // The height suggests a size from 48 to 80, and the width may push it down to 24. Ten people in
  // an area of 400 by 200 have 376 of room: the height allows 80, but (376 - 72) / 10 gives 30.4,
  // and the gap comes out at 8.
  const float side =
      std::min(std::clamp(area.height() / 2, 48.f, 80.f), std::max(24.f, (room - 8 * (count - 1)) / count));
  const float gap = count < 2 ? 32 : std::clamp((room - count * side) / (count - 1), 8.f, 32.f);
  // The first centre lies half the distance between the first and last centres to the left, so the
  // row is centred.
  Vec2 center = area.center() - Vec2{(count - 1) * (side + gap) / 2, 0};
  for (const Person& person : people) {
    draw_person(app, ui, Rect::around(center, {side, side}), channel.id, person);
    center.x += side + gap;
  }
  ui.painter().text(area.center() + Vec2{0, side / 2 + 22}, CENTER, status_text(app, ui.ctx(), channel.id),
                    fonts::plain(13), {170, 170, 170, 170});
}

void draw_videos(App& app, Ui& ui, const Rect& area, Snowflake channel) {
  constexpr float BAR = 32;
  const auto& colours = panel_colours();
  Rect body = area.grown(-12, -8);
  if (const golive::WatchedStream* stream = focused_stream_in(app, channel)) {
    const float line = area.min.y + BAR;
    draw_stream_info_bar(app, ui, colours, {{body.min.x, area.min.y}, {body.max.x, line}}, *stream);
    ui.painter().segment({area.min.x, line - 0.5f}, {area.max.x, line - 0.5f}, {1, colours.border});
    // Keeps the side margins from above, but starts 4 below the bar's line and ends 4 above the
    // button band.
    body = {{body.min.x, line + 4}, {body.max.x, area.max.y - 4}};
  }
  // The grid takes what draw_large_picture returns, so the large picture has to be drawn first.
  draw_video_grid(app, ui, colours, draw_large_picture(app, ui, colours, body, channel), channel);
}

void draw_join_buttons(App& app, Ui& ui, Vec2 center, Snowflake channel) {
  // The size found for one caption goes into the calculation for the other, so that both buttons
  // share one size.
  const Vec2 size = button_size(ui, "Decline", button_size(ui, "Join Call", {112, 38}));
  const bool is_rung = rings_me(app, channel) && !app.state<voice_call::Ringing>().declined.contains(channel);
  // Alone, Join Call sits in the middle. With Decline beside it, each centre moves out by half a
  // width plus 6: for 112 wide buttons that is 62, which leaves a gap of 12.
  const Vec2 aside{is_rung ? size.x / 2 + 6 : 0, 0};
  const Rect join = Rect::around(center - aside, size);
  if (button_at(ui, join, JOIN_BUTTON, "Join Call", {.fill = JOIN_FILL}).must_be_seen().clicked())
    app.later([=](App& app) { voice_call::accept_call(app, channel); });
  if (!is_rung) return;
  const Rect decline = Rect::around(center + aside, size);
  if (button_at(ui, decline, DECLINE_BUTTON, "Decline", {.fill = LEAVE_FILL}).must_be_seen().clicked())
    app.later([=](App& app) { voice_call::decline_call(app, channel); });
}

void draw_stop_button(App& app, Ui& ui, Vec2 center) {
  const IconLook look{.glyph = 22, .tooltip = "Disconnect", .fill = LEAVE_FILL, .ink = WHITE_INK, .radius = 12};
  const Rect rect = Rect::around(center, {66, 50});
  if (icon_button_at(ui, rect, Id::of("call_bar", "leave"), icons::HANG_UP, look).must_be_seen().clicked())
    app.later(voice_call::stop_calling);
}

void draw_panel(App& app, Ui& ui, const Channel& channel) {
  // Takes the whole region first, as the response that announces the incoming call; the rest is
  // placed by rectangles cut from it.
  const Response whole = ui.allocate_rect(ui.max_rect());
  if (voice_call::incoming_ring(app) == channel.id)
    tell_incoming_call(whole, store::channel_display_name(app.store(), channel));
  const Rect all = whole.rect;
  const Rect band{{all.min.x, all.max.y - BOTTOM_BAND}, all.max}, above{all.min, {all.max.x, band.min.y}};
  if (channel_has_video(app, channel.id))
    draw_videos(app, ui, above, channel.id);
  else
    draw_people(app, ui, above, channel);
  // Being in the call goes first. A call that was only asked for has nothing to control yet, so it
  // gets just a way to stop it.
  if (voice_call::is_in(app, channel.id))
    draw_call_controls(app, ui, panel_colours(), band);
  else if (voice_call::call_asked_for(app) == channel.id)
    draw_stop_button(app, ui, band.center());
  else
    draw_join_buttons(app, ui, band.center(), channel.id);
  // Comes last so that pictures and buttons don't cover it.
  ui.painter().segment({all.min.x, all.max.y - 0.5f}, {all.max.x, all.max.y - 0.5f}, {1, panel_colours().border});
}

}

void draw_dm_call_panel(App& app, Ui& ui, const Channel& channel) {
  if (channel.guild_id || !has_call(app, channel.id)) return;
  const float height = panel_height(app, channel.id, ui.available_height());
  // Size, min and max are equal, which fixes the height to the one worked out for this draw.
  const Panel panel{.side = Panel::Top,
                    .id = Id::of("dm_call_panel"),
                    .size = height,
                    .min = height,
                    .max = height,
                    .line = false,
                    .frame = Frame{.fill = palette::black(255)}};
  panel.show(ui, [&](Ui& ui) { draw_panel(app, ui, channel); });
}

}
