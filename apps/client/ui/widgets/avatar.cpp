/*
 * Paints people's and servers' pictures, with the marks that sit on them: presence dots,
 * decorations and count badges. The avatar of a User is turned into an address and a name, and the
 * second paint_avatar does the painting. Letters stand in only where there is no address; a
 * picture that is not painted yet gets a faint plate instead. Marks are cut out by painting over
 * them in the ring colour, so callers pass the colour of the ground behind.
 */
#include "ui/widgets/avatar.h"

#include <algorithm>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "base/text/utf8.h"
#include "media/image_addresses.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/remote_image.h"
#include "ui/widgets/squircle.h"

namespace ui {

namespace {

// letter_colour picks by the remainder of a hash, so adding, removing or reordering entries gives
// people other colours.
constexpr Colour LETTER_COLOURS[] = {{196, 81, 31, 255},  {110, 102, 95, 255}, {63, 143, 123, 255},
                                     {199, 134, 43, 255}, {184, 67, 63, 255},  {138, 90, 122, 255}};

// Takes a whole character rather than a byte, so a letter outside ASCII is not cut apart. An empty
// name gives an empty string.
std::string first_letter(std::string_view name) {
  std::string letter;
  if (!name.empty()) text::append_utf8(letter, text::take_character(name));
  return text::upper(letter);
}

// The size to ask the service for, which only has powers of two.
int picture_size(const Ui& ui, float points) {
  // Doubles from 16 until the picture covers the pixels on screen, up to 1024. 40 points at 2
  // pixels each need 80, so 128 is asked for.
  int size = 16;
  while (float(size) < points * ui.ctx().pixels_per_point() && size < 1024) size *= 2;
  return size;
}

struct PresenceLook {
  std::string_view status;
  Colour colour;
};
// A status not listed here, such as "offline", is painted grey by status_colour.
constexpr PresenceLook PRESENCES[] = {
    {"online", palette::GREEN}, {"mobile", palette::GREEN}, {"idle", palette::AMBER}, {"dnd", {229, 72, 77, 255}}};

// Three layers, back to front: the outline, the green body, and the screen in the ring colour.
// With r = 5 the body is 7.2 wide and 12.75 high and reaches further above the centre than below.
void paint_phone(Painter& painter, Vec2 center, float r, Colour ring) {
  constexpr float RING = 2.5f;
  const Rect phone{center + Vec2{-0.72f, -1.55f} * r, center + Vec2{0.72f, 1} * r};
  painter.rect(phone.grown(RING), CornerRadii::same(0.6f * r), ring);
  painter.rect(phone, CornerRadii::same(0.35f * r), palette::GREEN);
  painter.rect({center + Vec2{-0.44f, -1.25f} * r, center + Vec2{0.44f, 0.38f} * r}, CornerRadii::same(0.08f * r),
               ring);
}

}

// The same name always has the same colour.
Colour letter_colour(std::string_view name) {
  // Unsigned arithmetic may wrap without harm, and the cast to uint8_t gives the same hash whether
  // char is signed or not. "A" is 65, and 65 % 6 = 5 picks the last colour.
  uint32_t hash = 0;
  for (const char byte : name) hash = hash * 31 + uint8_t(byte);
  return LETTER_COLOURS[hash % std::size(LETTER_COLOURS)];
}

void paint_avatar(Ui& ui, Rect rect, const User& user, const PersonLook& look) {
  paint_avatar(ui, rect, user_avatar_url(user, picture_size(ui, rect.width()), look.moving),
               discord::model::display_name(user));
  if (look.status.empty()) return;
  const float radius = rect.width() < 24 ? 4 : 5;
  // The dot's centre is measured inwards from the bottom right corner. A larger inset moves it
  // towards the middle.
  const Vec2 dot = rect.max - Vec2{look.dot_inset, look.dot_inset};
  paint_presence_dot(ui.painter(), dot, radius, look.status, look.ring);
}

void paint_avatar(Ui& ui, Rect rect, std::string_view address, std::string_view name) {
  if (!address.empty()) {
    if (!paint_image_fit(ui, rect, address, CornerRadii::same(rect.width() / 2)))
      ui.painter().circle(rect.center(), rect.width() / 2, palette::faint(31));
    return;
  }
  ui.painter().circle(rect.center(), rect.width() / 2, letter_colour(name));
  paint_initials(ui, rect.center(), first_letter(name), fonts::plain(rect.width() * 0.45f), palette::WHITE);
}

void paint_avatar_decoration(Ui& ui, Rect avatar, const User& user, bool moving) {
  const auto address = media::avatar_decoration_url(user, moving);
  if (address) Image{.uri = *address}.paint(ui, avatar.grown(avatar.width() / 10));
}

void paint_server_icon(Ui& ui, Rect rect, std::string_view address, std::string_view name, IconShape shape) {
  const float radius = shape == IconShape::Round ? rect.width() / 2 : 8;
  const bool is_squircle = shape == IconShape::Squircle;
  // Returns only if the picture was really painted; otherwise the plate below takes its place.
  if (!address.empty() && (is_squircle ? paint_squircle_image(ui, rect, address)
                                       : paint_image_fit(ui, rect, address, CornerRadii::same(radius))))
    return;
  if (is_squircle)
    paint_squircle(ui.painter(), rect, palette::faint(41));
  else
    ui.painter().rect(rect, CornerRadii::same(radius), palette::faint(41));
  // Without an address only: while a picture loads, the letters would just flash up.
  if (address.empty())
    paint_initials(ui, rect.center(), initials(name), fonts::bold(rect.width() * 0.3f),
                   palette::current().header_primary);
}

std::string initials(std::string_view name) {
  // A name that yields no initials still gets a "?", so the plate is never blank.
  const std::string letters = text::initials(name, 4);
  return letters.empty() ? "?" : letters;
}

void paint_initials(Ui& ui, Vec2 center, std::string_view letters, const FontSpec& font, Colour colour) {
  // Has to be a named object: a temporary would be gone before the text is painted.
  const Unseen no_words(ui);
  ui.painter().text(center, CENTER, letters, font, colour);
}

Colour status_colour(std::string_view status) {
  const auto found = std::ranges::find(PRESENCES, status, &PresenceLook::status);
  return found == std::end(PRESENCES) ? palette::GREY : found->colour;
}

// Each status has its own shape as well as a colour: idle is a crescent, "dnd" has a bar, online
// is a full disc, and others have a hole. The order matters, as the cuts go over the coloured
// disc.
void paint_presence_dot(Painter& painter, Vec2 center, float r, std::string_view status, Colour ring) {
  if (status == "mobile") return paint_phone(painter, center, r, ring);
  painter.circle(center, r + 2.5f, ring);
  painter.circle(center, r, status_colour(status));
  if (status == "idle")
    painter.circle(center - Vec2{0.45f, 0.45f} * r, 0.62f * r, ring);
  else if (status == "dnd")
    painter.rect(Rect::around(center, Vec2{1.2f, 0.45f} * r), CornerRadii::same(0.2f * r), ring);
  else if (status != "online")
    painter.circle(center, 0.45f * r, ring);
}

void paint_count_badge(Painter& painter, Vec2 right_bottom, uint32_t count, std::optional<Colour> ring) {
  if (count == 0) return;
  constexpr float HEIGHT = 16;
  const std::string number = count > 99 ? "99+" : std::to_string(count);
  // At least as wide as it is high, so a single digit sits in a circle. Longer numbers grow to the
  // left, because the bottom right corner is fixed.
  const float width = caption_size(painter, number, fonts::bold(12)).x + 8;
  const Rect badge = Rect::anchored(right_bottom, {std::max(width, HEIGHT), HEIGHT}, RIGHT_BOTTOM);
  // The radius of 11 is the badge's 8 plus the 3 it is grown by, which keeps the outline even
  // round the corners.
  painter.rect(badge.grown(3), CornerRadii::same(11), ring.value_or(palette::current().bg_tertiary));
  painter.rect(badge, CornerRadii::same(8), palette::MENTION_RED);
  painter.text(badge.center(), CENTER, number, fonts::bold(12), palette::WHITE);
}

}
