/*
 * Lists the friends and servers that the user shares with somebody, and offers the counts and
 * their wording. draw_row makes the clickable row and works out where picture and text go;
 * draw_friend and draw_server paint into that. Both lists read shown.profile without a test, so
 * they may be drawn only once a profile is there. A click on a friend opens that person's profile,
 * while a click on a server leaves the profile for the server.
 */
#include "ui/profile/sections/mutual_lists.h"

#include "app/navigation.h"
#include "media/image_addresses.h"
#include "store/custom_status.h"
#include "store/guilds.h"
#include "store/presences.h"
#include "style/fonts.h"
#include "ui/profile/full_profile_host.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/remote_image.h"

namespace ui::profile {
namespace {

constexpr float ROW = 48, PICTURE = 40, BESIDE_PICTURE = 10;

void draw_nothing(Ui& ui, const Caption& caption) {
  ui.space(60);
  ui.centered_column([&](Ui& ui) { label(ui, caption, fonts::plain(15), palette::current().text_muted); });
}

struct Row {
  Response response;
  Rect picture;
  Vec2 text;  // left, middle
  float width;
};

Row draw_row(Ui& ui, std::string_view name) {
  // The name is handed to the row as well, although the visible text is painted separately by the
  // callers.
  const Response response = list_row(ui, {.name = name, .height = ROW, .fill = Shades{.lit = palette::faint(31)}});
  const Rect& rect = response.rect;
  const Rect picture = Rect::from_size(rect.min + Vec2{4, 4}, {PICTURE, PICTURE});
  const Vec2 text{picture.max.x + BESIDE_PICTURE, rect.center().y};
  // In a row that is 300 wide and starts at 0, the picture spans 4 to 44, the text starts at 54
  // and has 238, which ends it 8 before the edge.
  return {response, picture, text, rect.max.x - 8 - text.x};
}

void draw_second_line(Ui& ui, const Row& row, const store::StatusLine& status, Colour colour) {
  constexpr float EMOJI = 14;
  Vec2 at = row.text + Vec2{0, 10};
  // The emoji is optional. When there is one, the text moves right by 18 and its width shrinks by
  // as much, so it still ends at the row's text edge.
  if (const auto emoji = emoji_image_url(status.emoji.id, status.emoji.name, status.emoji.animated)) {
    Image{.uri = *emoji}.paint(ui, Rect::from_size(at - Vec2{0, EMOJI / 2}, {EMOJI, EMOJI}));
    at.x += EMOJI + 4;
  }
  paint_line(ui, at, status.text, fonts::medium(12), colour, row.text.x + row.width - at.x);
}

void draw_friend(App& app, Ui& ui, const ShownPerson& shown, const User& user) {
  const std::string_view name = display_name(user);
  const Row row = draw_row(ui, name);
  paint_avatar(ui, row.picture, user);
  paint_presence_dot(ui.painter(), row.picture.max - Vec2{5, 5}, 5, store::status_with_mobile(app.store(), user.id),
                     shown.theme ? shown.theme->top : palette::current().bg_primary);
  const auto status = store::custom_status(app.store(), user.id);
  // With a status the name moves up by 8 and the status sits 10 below the middle; without one the
  // name is centred.
  const Vec2 at = row.text - Vec2{0, status ? 8.f : 0.f};
  const Rect painted = paint_person_name(ui, at, name, fonts::medium(16), user, shown.colours.text_normal, row.width);
  // The tag follows the name as actually painted, so the name has to be drawn first. Its right
  // limit is the end of the row's text.
  paint_worn_tag(ui, {painted.max.x + 4, at.y}, user, row.text.x + row.width);
  if (status) draw_second_line(ui, row, *status, shown.colours.text_normal);
  // The user is copied into the queued call, because the list belongs to a profile that may be
  // gone by then.
  if (row.response.clicked()) app.later([user](App& app) { open_full_profile(app, user); });
}

void draw_server(App& app, Ui& ui, const ShownPerson& shown, const Guild& guild, std::string_view nick) {
  const Row row = draw_row(ui, guild.name);
  const std::string icon = media::guild_icon_url(guild, 80);
  // Initials stand in for an icon that does not exist or could not be painted.
  if (icon.empty() || !paint_image_fit(ui, row.picture, icon, CornerRadii::same(12))) {
    ui.painter().rect(row.picture, CornerRadii::same(12), palette::faint(41));
    paint_initials(ui, row.picture.center(), initials(guild.name), fonts::plain(13), shown.colours.text_normal);
  }
  paint_line(ui, row.text - Vec2{0, nick.empty() ? 0.f : 8.f}, guild.name, fonts::plain(16), shown.colours.text_normal,
             row.width);
  if (!nick.empty())
    paint_line(ui, row.text + Vec2{0, 10}, nick, fonts::plain(12), shown.colours.text_normal, row.width);
  if (row.response.clicked())
    app.later([id = guild.id](App& app) {
      // The profile closes before the server opens, and the captured id is all that the call needs
      // from this row.
      close_full_profile(app);
      app::open_guild(app, id);
    });
}

}

size_t mutual_friends(const UserProfile& profile) {
  // A count that came with the profile wins, even if it is 0 or differs from the list; the length
  // of the list serves only when there is none.
  return profile.mutual_friends_count ? *profile.mutual_friends_count : profile.mutual_friends.size();
}

std::string count_label(size_t count, const char* none, const char* one, const char* many) {
  // None and one have sentences of their own, and only the third text has its {n} filled in, from
  // 2 upwards.
  if (count == 0) return std::string(i18n::translate(none));
  if (count == 1) return std::string(i18n::translate(one));
  return i18n::translate_format(many, {{"n", count}});
}

void draw_mutual_friends(App& app, Ui& ui, const ShownPerson& shown) {
  if (shown.profile->mutual_friends.empty()) return draw_nothing(ui, "No mutual friends");
  ui.spacing().y = 2;
  for (const User& user : shown.profile->mutual_friends) draw_friend(app, ui, shown, user);
}

void draw_mutual_servers(App& app, Ui& ui, const ShownPerson& shown) {
  if (shown.profile->mutual_guilds.empty()) return draw_nothing(ui, "No servers in common");
  ui.spacing().y = 2;
  // A server that is not in the store has no name or icon to show and is skipped, so there may be
  // fewer rows than entries.
  for (const MutualGuild& mutual : shown.profile->mutual_guilds)
    if (const Guild* guild = store::guild(app.store(), mutual.id)) draw_server(app, ui, shown, *guild, mutual.nick);
}

}
