/*
 * Keeps at most one voice menu open and draws it. The opening functions only write the VoiceMenu
 * state; draw then runs in each frame, checks whether the menu may stay, builds its rows afresh,
 * shows them and clears the state when it closes. Menus of a button live as long as the button
 * reports itself through keep_beside, the others as long as their person or stream is there.
 * PressedAway carries a menu closed by a press over to the click that follows.
 */
#include "ui/voice_menu/voice_menu.h"

#include <utility>

#include "app/messages/send_message.h"
#include "app/wishes/members.h"
#include "app/wishes/people.h"
#include "calls/golive/golive.h"
#include "calls/voice_call.h"
#include "store/channels.h"
#include "store/permissions.h"
#include "store/users.h"
#include "store/voice_states.h"
#include "ui/invite/invite_dialog.h"
#include "ui/voice_menu/audio_items.h"
#include "ui/voice_menu/person_items.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/open_layers.h"

namespace ui::voice_menu {
namespace {

constexpr float WIDTH = 222, OPTIONS_WIDTH = 256;
// Indexed by the kind in place_of, so a new or moved Kind needs the same change here.
constexpr std::string_view IDS[] = {"voice_input",  "voice_output",      "voice_audio",
                                    "call_options", "voice_participant", "stream_menu"};  // by Kind

struct VoiceMenu {
  std::optional<Kind> kind;  // none: closed
  Rect anchor;               // the button, or the point that was clicked
  uint64_t button_seen = 0;  // the last frame that drew the button
  Snowflake user{}, channel{};
};

// The menu that the last press closed. If the press becomes a click on the same person, the menu stays closed.
struct PressedAway {
  VoiceMenu menu;
};

// With a menu open, a new click on the same person first closes it by its press; the click then
// finds an equal menu in PressedAway and leaves it closed. A click on somebody else differs in the
// user and opens theirs. The exchange empties the memory, so it holds back one opening only.
void open_at_point(App& app, const VoiceMenu& wanted) {
  const VoiceMenu closed = std::exchange(app.state<PressedAway>(), {}).menu;
  const bool is_same = closed.kind == wanted.kind && closed.user == wanted.user && closed.channel == wanted.channel;
  app.state<VoiceMenu>() = is_same ? VoiceMenu{} : wanted;
}

bool has_button(Kind kind) {
  return kind != Kind::Participant && kind != Kind::Stream;
}

bool may_stay(App& app, const VoiceMenu& open) {
  // Allows one frame of delay, so it doesn't matter whether the button is drawn before or after
  // the menu: a button last seen in frame 100 keeps the menu through 101, and in 102 it closes.
  if (has_button(*open.kind)) return open.button_seen + 1 >= app.ctx().frame_nr();
  if (open.kind == Kind::Stream) return golive::find_watched(app, open.user);
  return std::ranges::count(store::voice_members(app.store(), open.channel), open.user) > 0;
}

std::vector<MenuItem> call_options(App& app) {
  const voice_call::VoiceCall* call = voice_call::current(app);
  std::vector<MenuItem> inviting;
  // The group stays empty without a call or without the permission to invite.
  if (call && store::is_granted(app.store(), call->channel, CREATE_INSTANT_INVITE))
    inviting.push_back({.label = "Invite to Voice",
                        .action = [channel = call->channel](App& app) { invite::open_dialog(app, channel); },
                        .icon = icons::INVITE});
  return menu::grouped<app::Action>(
      {inviting,
       {preference_item(app, "Show Non-Video Participants", &prefs::VoicePrefs::show_non_video)},
       {settings_item("Voice & Video Settings")}});
}

std::vector<MenuItem> meeting(App& app, const VoiceMenu& open) {
  const Snowflake id = open.user, channel = open.channel;
  std::vector<MenuItem> items;
  // Somebody the store doesn't know gets no profile row, but can still be mentioned by id.
  if (const User* user = store::user(app.store(), id))
    items.push_back(
        {.label = "Profile",
         .action = wishes::ToggleUserPopout{*user, store::guild_of(app.store(), channel), open.anchor.min}});
  items.push_back(mention_item(app, id));
  // The rows below make sense only for others, so the user's own entry ends here.
  if (store::is_me(app.store(), id)) return items;
  items.push_back({.label = "Message", .action = [=](App& app) { app::message_user(app, id); }});
  // Watching is tested first: a stream already watched offers to stop, and only otherwise does the
  // streaming flag offer to start.
  if (golive::find_watched(app, id))
    items.push_back({.label = "Stop Watching",
                     .action = [=](App& app) { golive::stop_watching(app, id); },
                     .icon = icons::SCREEN_SHARE});
  else if (store::voice_state_flags(app.store(), channel, id).streaming)
    items.push_back({.label = "Watch Stream",
                     .action = [=](App& app) { golive::watch_stream(app, id, channel); },
                     .icon = icons::SCREEN_SHARE});
  return items;
}

std::vector<MenuItem> participant(App& app, const VoiceMenu& open) {
  const auto copy_id = [id = open.user](App& app) { app.ctx().copy_text(to_string(id)); };
  return menu::grouped<app::Action>({meeting(app, open),
                                     listening_items(app, open.user),
                                     moderating_items(app, open.user, open.channel),
                                     {{.label = "Copy User ID", .action = copy_id, .icon = icons::COPY_ID}}});
}

std::vector<MenuItem> stream(App& app, Snowflake streamer) {
  // Relies on may_stay having found the watched stream in this same frame, since the result is
  // used without a test.
  const bool is_full_screen = golive::find_watched(app, streamer)->full_screen;
  return {
      stream_volume_item(app, streamer),
      {},
      {.label = is_full_screen ? Caption("Exit Full Screen") : Caption("Full Screen"),
       .action = [=](App& app) { golive::toggle_full_screen(app, streamer); }},
      {.label = "Stop Watching", .action = [=](App& app) { golive::stop_watching(app, streamer); }, .danger = true}};
}

std::vector<MenuItem> items_of(App& app, const VoiceMenu& open) {
  switch (*open.kind) {
  case Kind::Input:
    return audio_items(app, {.input = true});
  case Kind::Output:
    return audio_items(app, {.output = true});
  case Kind::Audio:
    return audio_items(app, {.input = true, .output = true});
  case Kind::CallOptions:
    return call_options(app);
  case Kind::Participant:
    return participant(app, open);
  case Kind::Stream:
    break;
  }
  return stream(app, open.user);
}

// Menus opened at a point start right there with a fixed width. Those of a button open above it
// and are aligned to it, which needs their real width.
popout::Popout place_of(Context& ctx, const VoiceMenu& open) {
  const Rect& button = open.anchor;
  popout::Popout place{.id = IDS[size_t(*open.kind)], .at = button.min};
  place.width = open.kind == Kind::CallOptions ? OPTIONS_WIDTH : WIDTH;
  if (!has_button(*open.kind)) return place;
  // Uses the width the menu had when last laid out, if that is larger; the first time there is
  // none and the set width counts.
  const float width = std::max(place.width, ctx.area_rect(Id::of(place.id)).value_or(Rect{}).width());
  place.side = popout::Side::Above;
  // The audio menu is centred on its button: a centre at 300 and a width of 222 put its left edge
  // at 189. Call options end at the button's right edge, and the other two start at its left.
  place.at = open.kind == Kind::Audio         ? Vec2{button.center().x - width / 2, button.min.y - 8}
             : open.kind == Kind::CallOptions ? Vec2{button.max.x - width, button.min.y - 8}
                                              : button.min - Vec2{0, 4};
  return place;
}

}

void toggle(App& app, Kind kind, const Rect& button) {
  auto& open = app.state<VoiceMenu>();
  // Another kind replaces the open one. The current frame counts as a sighting of the button, so
  // the menu isn't closed before keep_beside is next called.
  open = open.kind == kind ? VoiceMenu{} : VoiceMenu{kind, button, app.ctx().frame_nr()};
}

// Renews both the frame, which keeps the menu open, and the rect, so that the menu follows a
// button that moves. A call for a kind that isn't open does nothing.
void keep_beside(App& app, Kind kind, const Rect& button) {
  if (auto& open = app.state<VoiceMenu>(); open.kind == kind) open = {kind, button, app.ctx().frame_nr()};
}

void open_participant(App& app, Snowflake id, Snowflake channel, Vec2 at) {
  const auto guild = store::guild_of(app.store(), channel);
  const User* user = store::user(app.store(), id);
  // Cleared first because the member menu, which takes over for a known user in a guild, isn't
  // kept in this state; otherwise both could be open.
  app.state<VoiceMenu>() = {};
  if (guild && user) return wishes::OpenMemberMenu{*guild, *user, at}(app);
  open_at_point(app, {.kind = Kind::Participant, .anchor = {at, at}, .user = id, .channel = channel});
}

void open_stream(App& app, Snowflake streamer, Vec2 at) {
  // No channel is set, so two stream menus count as the same when the streamer is the same.
  open_at_point(app, {.kind = Kind::Stream, .anchor = {at, at}, .user = streamer});
}

bool is_open(App& app, Kind kind) {
  return app.state<VoiceMenu>().kind == kind;
}

void draw(App& app, Context& ctx) {
  auto& open = app.state<VoiceMenu>();
  const bool is_pressed = ctx.input().pointer.any_pressed();
  // A new press forgets the menu an earlier one closed; only the click belonging to the same press
  // may be held back.
  if (is_pressed) app.state<PressedAway>() = {};
  // Must come before items_of, which takes for granted that the person or stream is still there.
  if (open.kind && !may_stay(app, open)) open = {};
  if (!open.kind) return;
  std::vector<MenuItem> items = items_of(app, open);
  // A press on the button doesn't count as one outside the menu: its click closes the menu.
  items.push_back({.draw = [&](Ui& ui) { open_layers::count_as_inside(ui, open.anchor); }});
  const auto outcome = menu::show(ctx, place_of(ctx, open), items);
  if (outcome.chosen) app.later(*outcome.chosen);
  if (outcome.open) return;
  // Remembered only if a press closed the menu without choosing a row. After a choice, or a close
  // without a press, the next click on the same person opens the menu again.
  if (is_pressed && !outcome.chosen) app.state<PressedAway>() = {open};
  open = {};
}

}
