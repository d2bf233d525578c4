/*
 * Draws the cards for friends in a voice channel and for a friend's activity. Both start with
 * draw_card, which allocates the full height, takes the clicks and paints the background with a
 * band at the top; the callers then paint a friend into the band and the details below
 * band_bottom. Painting is skipped for a card out of view, while its space, description and clicks
 * are handled regardless. Opening a profile or server is put off with app.later, so it doesn't
 * happen in the middle of drawing.
 */
#include "ui/friends/active_now_cards.h"

#include <algorithm>
#include <string>

#include <fmt/format.h>

#include "app/navigation.h"
#include "app/people/applications.h"
#include "media/image_addresses.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/users.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/durations.h"
#include "ui/friends/activity_line.h"
#include "ui/friends/names.h"
#include "ui/profile/popout_host.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/shades.h"

namespace ui::friends {
namespace {

constexpr float BAND = 70, SIDE = 16, TEXT_LEFT = 59, PICTURE = 32;

// What every card begins with: a friend and a sentence about them.
struct Card {
  Response response;
  float band_bottom;
};

// `below` is the height under the band; 0 makes the band the whole card.
Card draw_card(Ui& ui, Id id, float below) {
  const auto& colours = palette::current();
  const Rect rect = ui.allocate({ui.available_width(), BAND + below}).rect;
  const Response response = ui.interact(rect, id, Sense::clicks());
  response.hand();
  const bool lit = is_lit(response);
  ui.painter().rect(rect.grown(-1), CornerRadii::same(15), colours.bg_secondary_alt, {1, palette::faint(31)});
  if (lit) ui.painter().rect(rect.grown(-1), CornerRadii::same(15), palette::faint(15));
  // The band's lower corners are square if more follows beneath, and round if the card ends there.
  const CornerRadii band_corners{15, 15, below > 0 ? 0.f : 15.f, below > 0 ? 0.f : 15.f};
  ui.painter().rect(Rect::from_size(rect.min + Vec2{1, 1}, {rect.width() - 2, BAND - 2}), band_corners,
                    palette::faint(20));
  // The band starts 1 below the card's top and is BAND - 2 high, so it ends at BAND - 1.
  return {response, rect.min.y + BAND - 1};
}

void paint_friend(Ui& ui, const store::Store& store, Vec2 corner, Snowflake id) {
  const Rect avatar = Rect::from_size(corner + Vec2{15, 18}, {PICTURE, PICTURE});
  const User* user = store::user(store, id);
  // The store may not know the user. The avatar is then painted with an empty address and the
  // display name, and has no decoration.
  if (!user) return paint_avatar(ui, avatar, "", display_name(store, id));
  paint_avatar(ui, avatar, *user);
  paint_avatar_decoration(ui, avatar, *user);
}

// Overlapping avatars, the last at the right end. Returns their left edge.
float paint_people(Ui& ui, const store::Store& store, Vec2 right_center, std::span<const Snowflake> people) {
  constexpr float AVATAR = 24, STEP = 22;
  const auto shown = people.first(std::min<size_t>(people.size(), 3));
  for (size_t i = 0; i < shown.size(); ++i) {
    // The last avatar ends at the right edge and the others step left from it. With three people
    // and the edge at 300, the centres are 244, 266 and 288, and the returned 226 leaves a gap of
    // 6 before the first avatar.
    const Vec2 center{right_center.x - 12 - STEP * float(shown.size() - 1 - i), right_center.y};
    // A disc in the card's colour, 1.5 wider than the avatar all round, separates it from the one
    // it overlaps.
    ui.painter().circle(center, 13.5f, palette::current().bg_secondary_alt);
    const User* user = store::user(store, shown[i]);
    const Rect box = Rect::around(center, {AVATAR, AVATAR});
    user ? paint_avatar(ui, box, *user) : paint_avatar(ui, box, "", display_name(store, shown[i]));
  }
  return right_center.x - STEP * float(shown.size()) - 8;
}

// Needs at least one friend, as it reads the front. Two are named and the rest counted: five
// friends give two names and "3 others", while three have a text of their own for the singular.
std::string names_of(const store::Store& store, const std::vector<Snowflake>& friends) {
  std::string names = display_name(store, friends.front());
  if (friends.size() > 1) names += ", " + display_name(store, friends[1]);
  if (friends.size() < 3) return names;
  if (friends.size() == 3) return i18n::translate_format("{names} and 1 other", {{"names", names}});
  return i18n::translate_format("{names} and {k} others", {{"names", names}, {"k", friends.size() - 2}});
}

void paint_server_row(Ui& ui, const store::Store& store, const Rect& row, const Guild& guild, const VoiceCard& card) {
  const auto& colours = palette::current();
  const Rect icon = Rect::from_size(row.min + Vec2{SIDE, SIDE + 1}, {PICTURE, PICTURE});
  paint_server_icon(ui, icon, media::guild_icon_url(guild, 64), guild.name, IconShape::Round);
  const Vec2 badge = icon.max - Vec2{6, 6};
  ui.painter().circle(badge, 8, colours.bg_secondary);
  paint_icon(ui.painter(), badge, icons::SOUND_ON, 9, colours.interactive_normal);

  // The avatars come first because their left edge limits the width of both texts.
  const float end = paint_people(ui, store, {row.max.x - 17, icon.center().y}, card.people);
  const float left = icon.max.x + 12;
  const Channel* channel = store::channel(store, card.channel);
  paint_line(ui, {left, icon.min.y + 8}, guild.name, fonts::bold(14), colours.header_primary, end - left);
  paint_line(ui, {left, icon.min.y + 25}, channel ? channel->name : "", fonts::plain(12), colours.text_muted,
             end - left);
}

void open_profile(App& app, const Response& card, Snowflake id) {
  constexpr Vec2 BESIDE_COLUMN{-328, -40};
  // Moves the popout left and up from the click, or from the card's corner if there is no pointer
  // position.
  const Vec2 at = card.pointer_pos().value_or(card.rect.min) + BESIDE_COLUMN;
  // The user is copied, since the lambda runs later, when the store's pointer may no longer hold.
  // For an unknown user nothing opens.
  if (const User* user = store::user(app.store(), id))
    app.later([user = *user, at](App& app) { profile::toggle_user_popout(app, user, {}, at); });
}

// Milliseconds; 0 stands for a time that wasn't given.
struct Times {
  uint64_t start = 0, end = 0;
};

// A song shows a progress bar, any other activity its elapsed time.
struct Running {
  bool elapsed = false, progress = false;

  Running(const Activity& activity, const Times& times, uint64_t now) {
    // `began` also protects the unsigned `now - start` further on: with a start in the future both
    // flags stay false and nothing wraps round. Progress needs an end after the start too, which
    // keeps its divisor above 0.
    const bool began = times.start > 0 && now >= times.start, music = activity.type == ActivityType::Listening;
    elapsed = began && !music;
    progress = began && music && times.end > times.start;
  }
};

std::string sentence(const Activity& activity, const Times& times, uint64_t now) {
  const auto named = [&](const char* text) { return i18n::translate_format(text, {{"name", activity.name}}); };
  switch (activity.type) {
  case ActivityType::Streaming:
    return named("Streaming {name}");
  case ActivityType::Listening:
    return named("Listening to {name}");
  case ActivityType::Watching:
    return named("Watching {name}");
  default:
    break;
  }
  // The same guard against a missing or future start, before the unsigned subtraction. The types
  // handled above return without a time.
  if (times.start == 0 || now < times.start) return activity.name;
  return activity.name + " – " + format::short_relative_time(now - times.start);
}

std::string clock(uint64_t ms) {
  // The hours appear only when they aren't 0: 65000 ms gives "01:05", and 3725000 ms gives
  // "01:02:05".
  const uint64_t seconds = ms / 1000, hours = seconds / 3600 % 24;
  const std::string short_form = fmt::format("{:02}:{:02}", seconds / 60 % 60, seconds % 60);
  return hours ? fmt::format("{:02}:{}", hours, short_form) : short_form;
}

void paint_progress(Painter& painter, Vec2 left, float right, float share) {
  const Rect track{{left.x, left.y - 2}, {right, left.y + 2}};
  painter.rect(track, CornerRadii::same(2), palette::faint(61));
  // The share is capped at 1, so the bar stays within its track when the song's end has passed.
  painter.rect({track.min, {left.x + track.width() * std::min(share, 1.f), track.max.y}}, CornerRadii::same(2),
               palette::current().header_primary);
}

std::string icon_of(App& app, const Activity& activity) {
  // An activity without an application id, or with one that isn't found, gives an empty address,
  // which the callers treat as having no icon.
  const AppInfo* game = activity.application_id ? app::find_application(app, *activity.application_id) : nullptr;
  return game ? application_icon_url(*game) : "";
}

void paint_large_picture(Ui& ui, const Rect& rect, const Activity& activity, const std::string& icon) {
  const auto& colours = palette::current();
  std::string address = activity.assets ? activity_asset_url(activity, activity.assets->large_image) : "";
  // The activity's own picture is preferred, then the application's icon. If neither has an
  // address, or painting reports false, a plain tile with a game symbol takes the place.
  if (address.empty()) address = icon;
  if (!address.empty() && paint_image_fit(ui, rect, address, CornerRadii::same(4))) return;
  ui.painter().rect(rect, CornerRadii::same(4), colours.bg_primary);
  paint_icon(ui.painter(), rect.center(), icons::GAME, 16, colours.interactive_normal);
}

}

void draw_voice_card(App& app, Ui& ui, const VoiceCard& voice) {
  constexpr float SERVER_ROW = 66;
  const store::Store& store = app.store();
  const auto& colours = palette::current();
  const auto guild_id = store::guild_of(store, voice.channel);
  const Guild* guild = guild_id ? store::guild(store, *guild_id) : nullptr;
  // A channel without a known server gets the band alone, with no row beneath.
  const Card card = draw_card(ui, Id::of("active_voice", voice.channel), guild ? SERVER_ROW : 0);
  const Rect& rect = card.response.rect;
  if (ui.is_visible(rect)) {
    const float left = rect.min.x + TEXT_LEFT, width = rect.max.x - 17 - left;
    paint_friend(ui, store, rect.min, voice.friends.front());
    paint_line(ui, {left, rect.min.y + 25}, names_of(store, voice.friends), fonts::bold(16), colours.header_primary,
               width);
    ui.painter().text({left, rect.min.y + 45}, LEFT_CENTER, i18n::translate("In a Voice Channel"), fonts::plain(14),
                      colours.text_muted);
    if (guild) paint_server_row(ui, store, {{rect.min.x, card.band_bottom}, rect.max}, *guild, voice);
  }
  card.response.describe(WidgetNode::Button, names_of(store, voice.friends));
  if (!card.response.clicked()) return;
  // A click below the band opens the server, one in the band the first friend's profile. Without a
  // pointer position it is the profile as well. A non-null `guild` implies that `guild_id` is set.
  const auto at = card.response.pointer_pos();
  if (guild && at && at->y >= card.band_bottom)
    app.later([id = *guild_id](App& app) { app::open_guild(app, id); });
  else
    open_profile(app, card.response, voice.friends.front());
}

bool draw_activity_card(App& app, Ui& ui, const ActivityCard& doing, int64_t now_ms) {
  const store::Store& store = app.store();
  const auto& colours = palette::current();
  const Activity& activity = *doing.activity;
  // A negative clock becomes 0, as the cast would turn it into a huge number.
  const auto now = uint64_t(std::max<int64_t>(now_ms, 0));
  Times times;
  if (activity.timestamps) times = {activity.timestamps->start.value_or(0), activity.timestamps->end.value_or(0)};
  const Running running(activity, times, now);
  // `together` is filled just for activities known by name alone, so it doubles as the mark for
  // that layout.
  const bool only_name = !doing.together.empty();

  float contents = 34;
  // The height must match the lines painted at the end: 18 for the headline, 16 for the state, 16
  // for the elapsed time and 12 for the bar. A song with a state and a bar needs 18 + 16 + 12 =
  // 46. The picture sets a minimum of 32, and 32 more is the margin above and below, so that song
  // takes 78 under the band.
  if (!only_name)
    contents =
        18 + (activity.state.empty() ? 0.f : 16.f) + (running.elapsed ? 16.f : 0.f) + (running.progress ? 12.f : 0.f);
  const Card card = draw_card(ui, Id::of("active_friend", doing.user), std::max(contents, 32.f) + 32);
  const Rect& rect = card.response.rect;
  const std::string name = display_name(store, doing.user);
  card.response.describe(WidgetNode::Button, name);
  if (card.response.clicked()) open_profile(app, card.response, doing.user);
  // Worked out before the visibility check, so the answer is the same for a card out of view. The
  // time in the sentence doesn't count, so a name-only card gives false.
  const bool counts = !only_name && (running.elapsed || running.progress);
  if (!ui.is_visible(rect)) return counts;

  const std::string icon = icon_of(app, activity);
  if (!icon.empty())
    paint_image_fit(ui, Rect::around({rect.max.x - 29, rect.min.y + BAND / 2}, {24, 24}), icon, CornerRadii::same(4));
  // The icon covers 41 to 17 from the right edge; 49 keeps the text 8 clear of it.
  const float title = rect.min.x + TEXT_LEFT, title_width = rect.max.x - (icon.empty() ? 17 : 49) - title;
  paint_friend(ui, store, rect.min, doing.user);
  paint_line(ui, {title, rect.min.y + 25}, name, fonts::bold(16), colours.header_primary, title_width);
  paint_line(ui, {title, rect.min.y + 45}, sentence(activity, times, now), fonts::plain(14), colours.text_muted,
             title_width);

  const Rect picture = Rect::from_size({rect.min.x + SIDE, card.band_bottom + SIDE}, {PICTURE, PICTURE});
  paint_large_picture(ui, picture, activity, icon);
  const float left = picture.max.x + 12;
  float end = rect.max.x - 25;
  // The people take the right end of the row, and the headline and the line under it must stop
  // before them.
  if (only_name) end = paint_people(ui, store, {rect.max.x - 17, picture.center().y}, doing.together);
  const std::string& headline = activity.details.empty() ? activity.name : activity.details;
  paint_line(ui, {left, card.band_bottom + 25}, headline, fonts::bold(14), colours.header_primary, end - left);

  // Moves down by 16 with each added line, so lines that are left out leave no hole and the bar
  // lands under the last one.
  float y = card.band_bottom + 42;
  const auto add_line = [&](std::string_view text) {
    paint_line(ui, {left, y}, text, fonts::plain(12), colours.text_muted, end - left);
    y += 16;
  };
  if (only_name)
    add_line(doing.together.size() == 1 ? std::string(i18n::translate("1 Person"))
                                        : i18n::translate_format("{n} People", {{"n", doing.together.size()}}));
  else if (!activity.state.empty())
    add_line(activity_text(activity));
  if (!only_name && running.elapsed)
    add_line(i18n::translate_format("{time} elapsed", {{"time", clock(now - times.start)}}));
  if (!only_name && running.progress)
    paint_progress(ui.painter(), {left, y}, rect.max.x - 17, float(now - times.start) / float(times.end - times.start));
  return counts;
}

}
