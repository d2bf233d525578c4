/*
 * Draws the card that floats above a badge: a picture, a few centred lines and a caret pointing
 * down at the icon. show() places the frame and calls a body for the content, and the two public
 * card functions each supply one, with draw_words() for the text. The colour and title helpers at
 * the end are shared with the badge window.
 */
#include "ui/badges/badge_card.h"

#include <algorithm>

#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "text/format/time_texts.h"
#include "ui/widgets/app_logo.h"
#include "ui/widgets/whole_image.h"

namespace ui::badges {
namespace {

constexpr float WIDTH = 176;
constexpr Vec2 PICTURE{64, 64};

// Holds views only, so the strings must last until draw_words() returns. An empty tier or info
// means that the card has none.
struct Card {
  std::string_view name, tier, info;
  const char* face = "ginto-700";
};

// With a tier, the name is the small line and the tier the large one. Without a tier, the name
// takes the large line and the small one is left out.
void draw_words(Ui& ui, const Card& card) {
  const auto& colours = palette::current();
  const Colour quiet = quiet_colour();
  ui.space(12);
  if (!card.tier.empty()) draw_badge_title(ui, card.name, fonts::medium(14), quiet);
  ui.space(4);
  draw_badge_title(ui, card.tier.empty() ? card.name : card.tier, {16, FontFamily::named(card.face)},
                   colours.header_primary);
  ui.space(card.info.empty() ? 8 : 4);
  if (!card.info.empty()) draw_badge_title(ui, card.info, fonts::medium(14), quiet);
}

// The triangle starts 1 above the card's lower edge, so its fill covers the border there. Only the
// two slanting sides get a line, which makes card and caret one shape. It must be painted after
// the card.
void paint_caret(Painter painter, const Rect& card, float x) {
  const auto& colours = palette::current();
  const float bottom = card.max.y;
  const Vec2 tip{x, bottom + 7};
  painter.polygon({{x - 8, bottom - 1}, {x + 8, bottom - 1}, tip}, colours.bg_window);
  painter.segment({x - 8, bottom - 0.5f}, tip, {1, colours.border});
  painter.segment({x + 8, bottom - 0.5f}, tip, {1, colours.border});
}

void show(Ui& ui, const Rect& icon, Id id, Body body) {
  constexpr float CARET_TO_SIDE = 14;
  const auto& colours = palette::current();
  // The card's lower edge is 11 above the icon and the caret is 7 high, which leaves a gap of 4.
  // The area isn't interactable, so the card doesn't take the pointer from the badge.
  const Area area{.id = id,
                  .order = Order::Tooltip,
                  .pos = Vec2{icon.center().x, icon.min.y - 11},
                  .pivot = CENTER_BOTTOM,
                  .interactable = false,
                  .constrain = true};
  const Frame frame{.inner = Margin::xy(12, 16),
                    .corners = CornerRadii::same(8),
                    .fill = colours.bg_window,
                    .line = {1, colours.border},
                    .shadow = {.offset = {0, 12}, .blur = 24, .colour = palette::black(61)}};
  area.show(ui.ctx(), [&](Ui& ui) {
    const Response shown = frame.show(ui, [&](Ui& ui) {
      ui.spacing() = {};
      ui.set_width(WIDTH);
      body(ui);
    });
    // Near the window's edge the card may be pushed sideways. The caret still aims at the icon's
    // centre, but stays 14 from the card's sides.
    const Rect& card = shown.rect;
    paint_caret(ui.painter(), card,
                std::clamp(icon.center().x, card.min.x + CARET_TO_SIDE, card.max.x - CARET_TO_SIDE));
  });
}

struct ClientTier {
  int64_t before;  // people who began before then keep this name for good
  const char* name;
};
// Must stay in rising order, because the first match wins: a start at 1796500000 is past the first
// limit but before the second, and gives "True Supporter".
constexpr ClientTier FIRST_ONES[] = {
    {1796169600, "Pioneer"}, {1796774400, "True Supporter"}, {1803945600, "Early Adopter"}};
struct ClientAge {
  int64_t days;
  const char* name;
};
// Must stay in falling order: 200 days fail 365 and pass 182, which gives "Veteran".
constexpr ClientAge AGES[] = {{365, "Legend"}, {182, "Veteran"}, {30, "Regular"}};

}

void show_badge_card(Ui& ui, const Rect& icon, const Badge& badge) {
  show(ui, icon, Id::of("badge_tooltip", badge.id), [&](Ui& ui) {
    const Rect box = ui.allocate({WIDTH, PICTURE.y}).rect;
    const std::string picture = large_icon_url(badge);
    // Each string starts with an empty one, so an empty animated address has to be ruled out
    // first.
    const bool moves = !badge.icon_animated.empty() && picture.starts_with(badge.icon_animated);
    // An animated picture is painted 1.4 times as large, beyond its box. The box keeps its height,
    // so the words below don't move.
    paint_whole_image(ui, Rect::around(box.center(), box.size() * (moves ? 1.4f : 1)), picture);
    if (badge.id == badge_id::NITRO) return draw_words(ui, {badge_title(badge), "", badge.info_label, "ginto-900i"});
    const BadgeTier* tier = current_tier(badge);
    draw_words(ui, {badge.name, tier ? std::string_view(tier->name) : "", badge.info_label});
  });
}

void show_client_card(Ui& ui, const Rect& icon, const app::ClientUser& user) {
  constexpr Colour ACTIVE{67, 162, 90, 255};
  const int64_t now = format::now_ms() / 1000;
  // The user's start is in seconds and the date formatter takes milliseconds. For the tier, the
  // current time is brought down to seconds instead.
  const std::string day = format::date(user.since * 1000, format::DateLength::Numbers);
  const std::string since = i18n::translate_format("User since {since}", {{"since", day}});
  show(ui, icon, Id::of("badge_tooltip", "client"), [&](Ui& ui) {
    const Rect box = ui.allocate({WIDTH, PICTURE.y}).rect;
    paint_app_logo(ui, Rect::around(box.center(), PICTURE), palette::current().accent);
    draw_words(ui, {"TalVerno", i18n::translate(client_tier(user.since, now)), since});
    if (!user.is_active) return;
    ui.space(4);
    draw_badge_title(ui, i18n::translate("Using TalVerno right now"), fonts::medium(14), palette::legible(ACTIVE));
  });
}

// The early names are tried before the ages, so they are never replaced as time passes. A start
// later than now gives a negative age and ends at "Newcomer".
const char* client_tier(int64_t since, int64_t now) {
  constexpr int64_t DAY = 24 * 60 * 60;
  for (const ClientTier& tier : FIRST_ONES)
    if (since < tier.before) return tier.name;
  for (const ClientAge& age : AGES)
    if (now - since >= age.days * DAY) return age.name;
  return "Newcomer";
}

Colour quiet_colour() {
  return palette::current().light ? palette::current().text_muted : Colour{181, 186, 193, 255};
}

// Wraps the text to the available width and takes a row as high as the result. Centred text is
// placed by its middle, hence the row's centre as x.
void draw_badge_title(Ui& ui, std::string_view text, const FontSpec& font, Colour colour, float line_height) {
  TextJob job;
  job.append(text, 0, {.font = font, .line_height = line_height, .colour = colour});
  job.max_width = ui.available_width();
  job.align = Align::Center;
  const GalleyRef words = ui.painter().layout(std::move(job));
  const Rect rect = ui.allocate({ui.available_width(), words->rect.height()}).rect;
  // At size 16, such a font is moved down by 1.6.
  const float lower =
      font.family.name && font.family.name->starts_with("ginto") ? font.size / 10 : 0;  // those fonts sit too high
  ui.painter().galley({rect.center().x, rect.min.y + lower}, words, colour);
}

}
