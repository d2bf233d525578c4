/*
 * Paints the artwork and small controls that the boosts page and its dialogs have in common.
 * Drawings linked into the program are handed to the context once, under an address of their own,
 * and from then on are painted through that address. A perk's picture runs through a chain of
 * fallbacks, from the service's image to a gem. Texts are laid out first and painted later, so
 * that callers can place other things by the measured size.
 */
#include "ui/boosts/perk_art.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

#include "base/carried.h"
#include "discord/commerce/boosts.h"
#include "drawcore/mesh.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/remote_image.h"

extern "C" const base::CarriedFile carried_boosts_level1, carried_boosts_level2, carried_boosts_level3,
    carried_boosts_video, carried_boosts_tag, carried_boosts_roles, carried_boosts_packs, carried_boosts_link;

namespace ui::boosts {
namespace {

namespace sku = discord::commerce::sku;

// Translated both where it is painted and where it is measured, so sample_message_width fits what
// paint_sample_message shows.
constexpr char SAMPLE[] = "wow, this looks so cool";

// The address is both the image's URI and the key of the flag in paint_drawing, so two drawings
// must not share one.
struct Drawing {
  std::string_view address;
  const base::CarriedFile* file;
};
constexpr Drawing GEMS[] = {{"bytes://boosts-level1.svg", &carried_boosts_level1},
                            {"bytes://boosts-level2.svg", &carried_boosts_level2},
                            {"bytes://boosts-level3.svg", &carried_boosts_level3}};
constexpr Drawing VIDEO{"bytes://boosts-video.svg", &carried_boosts_video};

// Twice as wide as high.
constexpr std::pair<std::optional<Snowflake>, Drawing> PERK_DRAWINGS[] = {
    {sku::SERVER_TAG, {"bytes://boosts-tag.svg", &carried_boosts_tag}},
    {sku::ROLE_STYLES, {"bytes://boosts-roles.svg", &carried_boosts_roles}},
    {sku::INVITE_LINK, {"bytes://boosts-link.svg", &carried_boosts_link}},
    {std::nullopt, {"bytes://boosts-packs.svg", &carried_boosts_packs}},
};
constexpr std::pair<Snowflake, std::string_view> PACK_EMOJI[] = {
    {sku::CRAWLIES_PACK, "🐛"}, {sku::PETS_PACK, "🐶"}, {sku::PLANT_PACK, "🌵"}, {sku::FLEX_PACK, "👑"}};

void paint_drawing(Ui& ui, const Rect& rect, const Drawing& drawing, float radius = 0) {
  const std::string address(drawing.address);
  // The exchange sets the flag while reading it, so the bytes are copied and handed over at the
  // first paint and skipped afterwards.
  if (bool& is_known = ui.data().get_or_insert<bool>(Id::of(drawing.address)); !std::exchange(is_known, true))
    ui.ctx().put_bytes(address, std::string(drawing.file->text()));
  Image{.uri = address, .corners = CornerRadii::same(radius)}.paint(ui, rect);
}

// Every size of a drawing is a texture of its own, so widths go in steps.
Rect drawing_rect(const Rect& room) {
  // A room 350 wide gives 21 * 16 = 336, so the drawing is 336 by 168. The room's height is not
  // looked at.
  const float width = std::floor(room.width() / 16) * 16;
  return Rect::around(room.center(), {width, width / 2});
}

// How far a rounded corner cuts into the side of a box, at that distance from the side's end.
float corner_inset(float radius, float from_end) {
  // With a radius of 11 the inset is 11 at the very end, 3.45 at a distance of 3, and 0 from 11
  // onwards, where `rise` stays 0.
  const float rise = std::max(radius - from_end, 0.f);
  return radius - std::sqrt(radius * radius - rise * rise);
}

Colour banner_light(float u, float v) {
  // Measures the distance from the middle of the lower edge. An upper corner is 1.12 away and gets
  // the full 0.3; a lower corner is 0.5 away, below the threshold of 0.6, and gets 0.
  const float strength = 0.3f * std::clamp((std::hypot(u - 0.5f, 1 - v) - 0.6f) / 0.4f, 0.f, 1.f);
  return colour_math::mix({164, 88, 240, 255}, {77, 22, 137, 255}, u).scaled(strength);
}

}

LineStyle card_outline() {
  return {1, palette::faint(palette::current().light ? 64 : 31)};
}

Colour status_ink(Colour colour) {
  const auto& colours = palette::current();
  // The tint goes in first, so that legibility is judged on the colour that is really painted.
  if (const auto& tint = colours.gradient_text) colour = colour_math::mix(colour, tint->colour, tint->weight);
  return palette::legible(colour);
}

GalleyRef layout_text(Ui& ui, std::string_view text, const FontSpec& font, Colour ink, float width, float line_height,
                      Align align) {
  TextJob job{.max_width = width, .align = align};
  job.append(text, 0, {.font = font, .line_height = line_height, .colour = ink});
  return ui.painter().layout(std::move(job));
}

void paint_text(Ui& ui, Vec2 top_left, const GalleyRef& text) {
  ui.painter().galley(top_left, text, palette::current().text_normal);
}

void paint_centered_text(Ui& ui, Vec2 center_top, const GalleyRef& text) {
  // Subtracting the galley's own centre, not half its width, also holds for alignments whose
  // rectangle does not start at 0.
  paint_text(ui, {center_top.x - text->rect.center().x, center_top.y}, text);
}

void paint_icon_and_text(Ui& ui, Vec2 center, const char* icon, Colour icon_ink, std::string_view text,
                         const FontSpec& font, Colour ink) {
  // The 23 are the icon's 18 and a gap of 5. A text 77 wide makes 100 in all: the icon's centre
  // lies 41 left of `center`, and the text starts 27 left of it.
  const float left = center.x - (caption_size(ui.painter(), text, font).x + 23) / 2;
  paint_icon(ui.painter(), {left + 9, center.y}, icon, 18, icon_ink);
  ui.painter().text({left + 23, center.y}, LEFT_CENTER, text, font, ink);
}

void paint_level_gem(Ui& ui, const Rect& rect, size_t level_index) {
  paint_drawing(ui, rect, GEMS[std::min(level_index, std::size(GEMS) - 1)]);
}

void paint_video_still(Ui& ui, const Rect& rect) {
  paint_drawing(ui, rect, VIDEO, 10);
}

void paint_perk_picture(Ui& ui, const Rect& rect, std::string_view address, std::optional<Snowflake> perk) {
  // Leaves early when out of sight, before any image is asked for, or when the service's picture
  // could be painted.
  if (!ui.is_visible(rect) || (!address.empty() && paint_image_fit(ui, rect, address))) return;
  for (const auto& [sku, drawing] : PERK_DRAWINGS)
    if (sku == perk) return paint_drawing(ui, drawing_rect(rect), drawing);
  const Rect square = Rect::around(rect.center(), {72, 72});
  // Badge packs have no drawing of their own and show an emoji; until that can be painted, the
  // second level's gem stands in, as it does for any other SKU.
  for (const auto& [sku, emoji] : PACK_EMOJI)
    if (sku == perk && paint_image_fit(ui, square, emoji_image_url({}, emoji, false).value_or(""))) return;
  paint_level_gem(ui, square.grown(-4), 1);
}

// Builds a grid of 13 by 24 coloured vertices, each row narrowed to the rounded upper corners. The
// lower corners' radii are ignored; banner_light has faded to 0 there.
void paint_banner_gradient(Ui& ui, const Rect& rect, const CornerRadii& corners) {
  constexpr uint32_t COLUMNS = 13, ROWS = 24;
  drawcore::Mesh mesh;
  for (uint32_t row = 0; row < ROWS; ++row) {
    const float v = std::pow(float(row) / (ROWS - 1), 2.5f);  // dense at the top, to follow the corners
    const float down = v * rect.height();
    const float left = rect.min.x + corner_inset(corners.nw, down), right = rect.max.x - corner_inset(corners.ne, down);
    for (uint32_t column = 0; column < COLUMNS; ++column) {
      const float u = float(column) / (COLUMNS - 1);
      const uint32_t i = row * COLUMNS + column;
      mesh.vertices.push_back({.pos = {std::lerp(left, right, u), rect.min.y + down}, .colour = banner_light(u, v)});
      // Two triangles for the cell to the lower right of this vertex, for instance 0, 1, 13 and 1,
      // 13, 14. The last row and column start no cell.
      if (row + 1 < ROWS && column + 1 < COLUMNS)
        mesh.indices.insert(mesh.indices.end(), {i, i + 1, i + COLUMNS, i + 1, i + COLUMNS, i + COLUMNS + 1});
    }
  }
  ui.painter().mesh(std::move(mesh));
}

bool enable_button_at(Ui& ui, const Rect& rect, Id id, uint32_t cost, std::string_view blocked_reason, bool is_busy) {
  const bool is_enabled = blocked_reason.empty() && !is_busy;
  // The button gets its name, but an empty ink, because the caption with gem and number is painted
  // over it below.
  const Response button = button_at(ui, rect, id, "Enable", {.enabled = is_enabled, .ink = Colour{}});
  if (!blocked_reason.empty()) button.tooltip(blocked_reason);

  const FontSpec font = fonts::medium(16);
  const Colour ink = caption_colour({.enabled = is_enabled});
  const std::string words = std::string(i18n::translate("Enable")) + "  •", count = std::to_string(cost);
  const float words_width = caption_size(ui.painter(), words, font).x;
  // The gem is centred 17 after the words, and the number starts at 30. Words 70 wide and a number
  // 10 wide make 110, which starts 55 left of the centre.
  const float width = words_width + 30 + caption_size(ui.painter(), count, font).x;
  const Vec2 left = rect.center() - Vec2{width / 2, 0};
  ui.painter().text(left, LEFT_CENTER, words, font, ink);
  paint_icon(ui.painter(), left + Vec2{words_width + 17, 0}, icons::BOOST, 18, ink);
  ui.painter().text(left + Vec2{words_width + 30, 0}, LEFT_CENTER, count, font, ink);
  return button.clicked();
}

Vec2 paint_sample_message(Ui& ui, const Rect& box, const User& user, std::string_view name, Colour name_ink) {
  constexpr float MARK_ROOM = 48;
  // The text starts at 65 and leaves 13 at the right. The name gives up another MARK_ROOM, so that
  // a tag fits behind it.
  const float room = box.width() - 78;
  paint_avatar(ui, Rect::from_size(box.min + Vec2{13, 13}, {40, 40}), user);
  paint_line(ui, box.min + Vec2{65, 43}, i18n::translate(SAMPLE), fonts::medium(16), palette::current().text_normal,
             room + 8);
  const Rect written = paint_line(ui, box.min + Vec2{65, 23}, name, fonts::bold(16), name_ink, room - MARK_ROOM);
  return {written.max.x + 4, box.min.y + 23};
}

float sample_message_width(Ui& ui, std::string_view name) {
  const float sample = text_width(ui, i18n::translate(SAMPLE), fonts::medium(16));
  // Reverses the sums of paint_sample_message: a name 100 wide and a sample 180 wide need max(150,
  // 180) + 78 = 258.
  return std::max(text_width(ui, name, fonts::bold(16)) + 50, sample) + 78;
}

}
