#include "ui/members/member_row.h"

#include <optional>

#include "local/prefs/applied.h"
#include "media/image_addresses.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "text/format/time_texts.h"
#include "ui/widgets/activity_summary.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/nameplate.h"
#include "ui/widgets/platform_icons.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::members {
namespace {

constexpr float AVATAR = 32;
constexpr float FADED = 0.3f;

// All of this is painted through `ui`, whose painter fades with the row.
void paint_picture(Ui& ui, const Rect& row, const Person& person, bool hovered) {
  const auto& colours = palette::current();
  const Rect picture = Rect::around({row.min.x + 32, row.center().y}, {AVATAR, AVATAR});
  const bool shows_status = !person.faded || hovered;
  paint_avatar(ui, picture, person.user,
               {.status = shows_status ? person.status : "",
                .ring = hovered ? colour_math::over(colours.bg_hover, colours.bg_primary) : colours.bg_primary,
                .moving = hovered});
  paint_avatar_decoration(ui, picture, person.user, hovered);
}

FontSpec name_font(const User& user) {
  FontSpec font = fonts::medium(16);
  if (user.display_name_styles && prefs::applied().appearance.name_styles) {
    if (auto family = fonts::name_style_font(user.display_name_styles->font_id)) font.family = *family;
  }
  return font;
}

// Returns where the next sign may begin.
float paint_sign(Ui& ui, Vec2 left_center, const char* icon, Colour colour, std::string_view says) {
  constexpr float SIZE = 14;
  const Rect box = Rect::around(left_center + Vec2{SIZE / 2, 0}, {SIZE, SIZE});
  paint_icon(ui.painter(), box.center(), icon, SIZE, colour);
  ui.interact(box, ui.id().with(icon, left_center.y), Sense::hover()).tooltip(says);
  return box.max.x;
}

void paint_name_line(Ui& ui, Vec2 at, float right, const Person& person) {
  constexpr Colour GOLD{206, 129, 0, 255}, PINK{255, 115, 250, 255};
  constexpr float TO_TAG = 4, SIGN = 18;
  const auto tag = guild_tag(person.user);
  // A long name is cut to leave room for what follows it.
  if (tag) right -= TO_TAG + server_tag_width(ui.painter(), *tag);
  right -= bot_tag_width(ui.painter(), person.user);
  if (person.devices) right -= SIGN * float(client_platforms(*person.devices).size());
  if (person.crown) right -= SIGN;
  if (!person.boosts_since.empty()) right -= SIGN;
  float x = paint_line(ui, at, person.name, name_font(person.user), person.colour, right - at.x).max.x;
  if (tag) x = paint_server_tag(ui, {x + TO_TAG, at.y}, *tag);
  if (const float after = paint_bot_tag(ui, {x + TO_TAG, at.y}, person.user); after > x + TO_TAG) x = after;
  if (person.crown) x = paint_sign(ui, {x + TO_TAG, at.y}, icons::CROWN, GOLD, i18n::translate(person.crown));
  if (!person.boosts_since.empty()) {
    const auto since = format::unix_ms_of(person.boosts_since);
    x = paint_sign(
        ui, {x + 3, at.y}, icons::BOOST, PINK,
        i18n::translate_format("Server boosting since {date}", {{"date", since ? format::date(*since) : ""}}));
  }
  if (person.devices) paint_platforms(ui, {x + 5, at.y}, *person.devices, person.colours_devices);
}

}

float row_height(float compact) {
  constexpr float STEP = 6;
  return compact + STEP * float(prefs::applied().appearance.ui_density);
}

Id member_row_id(Snowflake user) {
  return Id::of("member", user);
}

Response draw_member_row(Ui& ui, float height, const Person& person) {
  constexpr float TO_NAME = 12, TO_EDGE = 12;
  const Rect place = ui.allocate({ui.available_width(), height}).rect;
  const Response row = ui.interact(place, member_row_id(person.user.id), Sense::clicks());
  if (!ui.is_visible(row.rect)) return row;
  const bool hovered = row.contains_pointer();
  const Rect inside = row.rect.grown(-8, -1);
  if (!person.faded || hovered) paint_nameplate(ui, inside, 6, person.user, {.hovered = hovered});
  if (hovered) ui.painter().rect(inside, CornerRadii::same(6), palette::current().bg_hover);

  const float before = ui.painter().opacity();
  const bool is_faded = person.faded && !hovered;
  if (is_faded) ui.painter().multiply_opacity(FADED);
  paint_picture(ui, row.rect, person, hovered);
  if (is_faded) ui.painter().set_opacity(before * palette::legible_opacity(person.colour, FADED));
  const ActivitySummary& summary = person.activity;
  const Vec2 name{row.rect.min.x + 32 + AVATAR / 2 + TO_NAME, row.rect.center().y - (summary.empty() ? 0 : 8)};
  const float right = row.rect.max.x - TO_EDGE;
  paint_name_line(ui, name, right, person);
  if (!summary.empty())
    paint_presence_line(ui, {name.x, row.rect.center().y + 9}, summary, palette::current().text_muted, right - name.x);
  ui.painter().set_opacity(before);
  return row;
}

Colour name_colour(const User& user, std::optional<Colour> of_role) {
  const auto& applied = prefs::applied();
  const auto& style = user.display_name_styles;
  if (!of_role && style && !style->colors.empty() && applied.appearance.name_styles)
    return colour_math::from_rgb(style->colors[0]);
  if (of_role && applied.appearance.role_colors == prefs::RoleColours::Names) return palette::legible(*of_role);
  return palette::current().interactive_normal;
}

void draw_group_label(Ui& ui, std::string_view text) {
  constexpr float ABOVE = 20, HEIGHT = 18, BELOW = 4, TO_TEXT = 16;
  ui.space(ABOVE);
  const Rect line = ui.allocate({ui.available_width(), HEIGHT}).rect;
  paint_line(ui, {line.min.x + TO_TEXT, line.center().y}, text, fonts::medium(14), palette::current().text_faint,
             line.width() - 2 * TO_TEXT);
  ui.space(BELOW);
}

void paint_panel(Ui& ui) {
  const Rect panel = ui.max_rect();
  paint_theme_gradient(ui.ctx(), ui.painter(), panel, 0, Pane::Overlay);
  const float x = panel.min.x + 0.5f;
  ui.painter().segment({x, panel.min.y}, {x, panel.max.y}, {1, palette::current().border});
}

}
