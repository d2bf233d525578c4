/*
 * Draws a small card about a server next to the point where it was asked for. toggle opens, moves
 * or closes the card by changing the Preview in the app's state, and draw shows it for as long as
 * that holds a guild. The profile comes from app::load, so the contents are a spinner, an error or
 * the card itself, from the banner with its icon down to the traits. Servers that the store knows
 * also get a button that closes the card and goes there.
 */
#include "ui/server/server_preview.h"

#include <algorithm>
#include <optional>
#include <string>

#include "app/navigation.h"
#include "app/pages.h"
#include "discord/addresses.h"
#include "discord/model/tag_settings.h"
#include "discord/routes/guilds.h"
#include "media/image_addresses.h"
#include "store/guilds.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/number_texts.h"
#include "text/format/service_labels.h"
#include "text/format/time_texts.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/label.h"
#include "ui/widgets/name_tags.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/remote_image.h"

namespace ui::server::server_preview {
namespace {

using discord::addresses::MEDIA;

constexpr float WIDTH = 300, MARGIN = 16, RADIUS = 12;

struct Preview {
  std::optional<Snowflake> guild;  // none: closed
  Vec2 at;
};

// Falls back to the theme's accent if the profile has no colour that can be read as hex.
Colour brand_colour(const GuildProfile& profile) {
  const auto rgb = parse_hex_colour(profile.brand_color_primary);
  return rgb ? colour_math::from_rgb(*rgb) : palette::current().accent;
}

// Darkens the banner towards its lower edge, where the icon is.
void shade(Painter painter, const Rect& banner) {
  const Colour clear, dark = palette::black(70);
  // Two triangles that share the diagonal from the upper left to the lower right corner. The
  // vertices below must stay in this order: upper left, upper right, lower right, lower left.
  drawcore::Mesh mesh{.indices = {0, 1, 2, 0, 2, 3}};
  for (const auto& [corner, colour] : {std::pair{banner.min, clear},
                                       {Vec2{banner.max.x, banner.min.y}, clear},
                                       {banner.max, dark},
                                       {Vec2{banner.min.x, banner.max.y}, dark}})
    mesh.vertices.push_back({.pos = corner, .colour = colour});
  painter.mesh(std::move(mesh));
}

void draw_banner(Ui& ui, const GuildProfile& profile) {
  constexpr float HEIGHT = 96, ICON = 64;
  const Colour brand = brand_colour(profile);
  const CornerRadii corners{.nw = RADIUS, .ne = RADIUS};
  const Rect banner = ui.allocate({WIDTH, HEIGHT}).rect;
  ui.painter().rect(banner, corners, brand);
  shade(ui.painter(), banner);
  // Painted after the colour and its shade, so a custom banner covers both.
  if (!profile.custom_banner_hash.empty())
    paint_image_fit(
        ui, banner,
        fmt::format("{}/discovery-splashes/{}/{}.png?size=600", MEDIA, profile.id.value, profile.custom_banner_hash),
        corners);

  // The icon starts 36 above the banner's lower edge and is 64 high, so it hangs 28 below it. With
  // the ring of 4 that makes 32, and the space of 36 at the end leaves 4 before the details.
  const Rect icon = Rect::from_size({banner.min.x + MARGIN, banner.max.y - 36}, {ICON, ICON});
  ui.painter().rect(icon.grown(4), CornerRadii::same(20), palette::current().bg_floating);
  const std::string address = media::guild_icon_url({.id = profile.id, .icon = profile.icon_hash}, 128);
  if (address.empty()) {
    ui.painter().rect(icon, CornerRadii::same(16), palette::legible(brand, palette::WHITE));
    paint_initials(ui, icon.center(), initials(profile.name), fonts::bold(20), palette::WHITE);
  } else {
    paint_image_fit(ui, icon, media::still_image_url(address), CornerRadii::same(16));
  }
  ui.space(36);
}

void draw_name(Ui& ui, const GuildProfile& profile) {
  constexpr float HEIGHT = 22, GAP = 6;
  const Rect row = ui.allocate({ui.available_width(), HEIGHT}).rect;
  const WornTag tag{profile.tag, tag_badge_url(profile.id, profile.badge_hash)};
  // The tag's room, gap included, is taken from the name beforehand. A long name is thus cut short
  // instead of pushing the tag out of the row.
  const float tag_room = profile.tag.empty() ? 0 : GAP + server_tag_width(ui.painter(), tag);
  const Rect name = paint_line(ui, {row.min.x, row.center().y}, profile.name, fonts::bold(16),
                               palette::current().header_primary, row.width() - tag_room);
  if (!profile.tag.empty()) paint_server_tag(ui, {name.max.x + GAP, row.center().y}, tag);
}

void draw_count(Ui& ui, Colour dot, const char* text, uint64_t count) {
  ui.painter().circle(ui.allocate({8, 8}).rect.center(), 4, dot);
  label(ui, i18n::translate_format(text, {{"n", format::thousands(count)}}), fonts::plain(13),
        palette::current().text_muted);
}

void draw_counts(Ui& ui, const GuildProfile& profile) {
  constexpr Colour ONLINE{35, 165, 89, 255};
  ui.row([&](Ui& ui) {
    ui.spacing().x = 4;
    draw_count(ui, ONLINE, "{n} Online", profile.online_count);
    ui.space(6);
    draw_count(ui, palette::current().text_muted, "{n} Members", profile.member_count);
  });
}

Response draw_chip(Ui& ui, const std::string& picture, std::string_view text) {
  constexpr float HEIGHT = 26, SIDE = 10, EMOJI = 16, GAP = 5;
  const FontSpec font = fonts::plain(13);
  // With a picture the chip is 16 + 5 + 2 * 10 = 41 wider than its text, without one 20.
  const float room = picture.empty() ? 0 : EMOJI + GAP;
  const Response area = ui.allocate({caption_size(ui.painter(), text, font).x + room + 2 * SIDE, HEIGHT});
  const Rect& chip = area.rect;
  ui.painter().rect(chip.grown(-0.5f), CornerRadii::same(13), {}, {1, palette::current().border});
  // The middle of the left edge inside the padding. The picture is raised by half its height, 8,
  // to be centred on it.
  const Vec2 left{chip.min.x + SIDE, chip.center().y};
  if (room > 0) Image{.uri = picture}.paint(ui, Rect::from_size(left - Vec2{0, EMOJI / 2}, {EMOJI, EMOJI}));
  ui.painter().text(left + Vec2{room, 0}, LEFT_CENTER, text, font, palette::current().text_normal);
  return area;
}

void draw_trait(Ui& ui, const GuildTrait& trait) {
  draw_chip(ui, emoji_image_url(trait.emoji_id, trait.emoji_name, trait.emoji_animated).value_or(""), trait.label);
}

void draw_traits(Ui& ui, const std::vector<GuildTrait>& traits) {
  constexpr size_t SHOWN = 3;
  ui.wrapping_row([&](Ui& ui) {
    ui.spacing() = {6, 6};
    for (size_t i = 0; i < std::min(SHOWN, traits.size()); ++i) draw_trait(ui, traits[i]);
    // Three traits or fewer all get a chip. Five give three chips and "+ 2 more", whose tooltip
    // lists all five, not just the rest.
    if (traits.size() <= SHOWN) return;
    draw_chip(ui, "", i18n::translate_format("+ {n} more", {{"n", traits.size() - SHOWN}})).tooltip([&](Ui& ui) {
      ui.spacing() = {6, 6};
      for (const GuildTrait& trait : traits) draw_trait(ui, trait);
    });
  });
}

void draw_details(App& app, Ui& ui, const GuildProfile& profile) {
  const auto& colours = palette::current();
  ui.spacing().y = 6;
  draw_name(ui, profile);
  draw_counts(ui, profile);
  // The date of creation is contained in the server's id, so the profile needn't supply it.
  label(ui,
        i18n::translate_format("Est. {date}", {{"date", format::date(discord::model::created_ms(profile.id),
                                                                     format::DateLength::ShortMonthAndYear)}}),
        fonts::plain(13), colours.text_muted);
  if (!profile.description.empty()) label(ui, profile.description, fonts::plain(14), colours.text_normal);
  if (!profile.traits.empty()) draw_traits(ui, profile.traits);
  // The card ends here for a server that the store doesn't know.
  if (!store::guild(app.store(), profile.id)) return;
  ui.space(4);
  if (!button(ui, "Go to Server", {.min_size = {ui.available_width(), 36}}).clicked()) return;
  popout::close(ui);
  app.later([guild = profile.id](App& app) { app::open_guild(app, guild); });
}

void draw_contents(App& app, Ui& ui, Snowflake guild) {
  // No spacing between the parts, so the icon's distances in draw_banner add up as given;
  // draw_details sets its own.
  ui.spacing() = {};
  const auto profile = app::load(app, routes::guild_profile(guild));
  if (profile) {
    draw_banner(ui, *profile);
    const Frame room{.inner = {.left = MARGIN, .right = MARGIN, .bottom = MARGIN}};
    room.show(ui, [&](Ui& ui) { draw_details(app, ui, *profile); });
  } else if (profile.error) {
    const std::string text =
        i18n::translate_format("Couldn't load this server: {error}", {{"error", format::cause(profile.error->text)}});
    Frame{.inner = Margin::same(MARGIN)}.show(
        ui, [&](Ui& ui) { label(ui, text, fonts::plain(14), palette::current().text_normal); });
  } else {
    paint_spinner(ui, Rect::around(ui.allocate({WIDTH, 100}).rect.center(), {20, 20}));
  }
}

}

void toggle(App& app, Snowflake guild, Vec2 at) {
  auto& preview = app.state<Preview>();
  // A second call for the same server closes the card; one for another server moves it there.
  if (preview.guild == guild) return preview.guild.reset();
  // A point of {100, 200} puts the card at {108, 140}.
  preview = {guild, at + Vec2{8, -60}};
}

void draw(App& app, Context& ctx) {
  auto& preview = app.state<Preview>();
  if (!preview.guild) return;
  Frame frame = frames::popout();
  frame.corners = CornerRadii::same(RADIUS);
  frame.shadow = {.offset = {0, 4}, .blur = 16, .colour = palette::black(110)};
  const popout::Popout place{.id = "server_preview", .at = preview.at, .width = WIDTH, .frame = frame};
  // A false result means that the popout has been closed, so the state has to follow or the card
  // would show again in the next frame.
  if (!popout::show(ctx, place, [&](Ui& ui) { draw_contents(app, ui, *preview.guild); })) preview = {};
}

}
