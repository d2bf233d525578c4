/*
 * Draws the server's levels as a row of cards and the single perks as a grid below it. Both kinds
 * of card start with draw_hover_card, which senses the pointer and focus, paints the ground and
 * returns a HoverCard. The content is then placed relative to its lifted rectangle, so that it
 * rises with the card. draw_card_footer comes last: it fades between the cost and the button,
 * carries out the button's action, and reports whether the card's dialog should open.
 */
#include "ui/boosts/levels_and_perks.h"

#include <algorithm>
#include <span>
#include <vector>

#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/boosts/actions.h"
#include "ui/boosts/perk_art.h"
#include "ui/boosts/perk_cards.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/painted_shapes.h"
#include "ui/widgets/theme_gradient.h"

namespace ui::boosts {
namespace {

constexpr float WIDEST_COLUMN = 1200, MARGIN = 24, GAP = 16, INSET = 17, RADIUS = 16, LIFT = 4;
// LEVEL_HEIGHT already includes one line of this height for each highlight; level_height adds what
// goes beyond it.
constexpr float LEVEL_HEIGHT = 296, ONE_LINE = 17;  // more if texts wrap

// Indexed by level from 0. draw_level_card uses the last entry for any level beyond the third.
constexpr LevelPerk LEVEL_HIGHLIGHTS[][4] = {
    {{icons::EMOJI, "100 Emoji Slots"},
     {icons::ANNOUNCEMENTS, "24 Soundboard Slots"},
     {perk_icons::GIF, "Animated Server Icon"},
     {icons::HEADPHONES, "Better Quality Audio"}},
    {{icons::SCREEN_SHARE, "HD Streaming"},
     {icons::UPLOAD, "50MB File Uploads"},
     {perk_icons::ROLE, "Custom Role Icons"},
     {perk_icons::BANNER, "Server Banner"}},
    {{icons::STAR, "Custom Server Invite Link"},
     {icons::UPLOAD, "100MB File Uploads"},
     {icons::HEADPHONES, "Highest Quality Audio"},
     {perk_icons::GIF, "Animated server banner"}},
};

// A card lifts under the pointer or with the focus, and its button then takes the place of its cost.
struct HoverCard {
  // Derived from the card's id before the button exists, so that draw_hover_card can ask for its
  // focus.
  Id button;
  Response response;
  Rect rect;       // lifted
  float lift = 0;  // 0 to 1
  bool is_lit = false;
};

HoverCard draw_hover_card(Ui& ui, const Rect& rest, Id id, const PerkCard& card) {
  const auto& colours = palette::current();
  const Id button = id.with("button");
  // The sensed area covers both the resting and the lifted place. Otherwise a pointer on the
  // card's bottom edge would lose the card as it rises, and the card would flicker up and down.
  const Response response = ui.interact({rest.min - Vec2{0, LIFT}, rest.max}, id, Sense::clicks());
  response.hand().describe(WidgetNode::Button, card.title, card.status);
  // The button's focus counts too, or moving the focus from the card to its button would lower the
  // card and fade that button out.
  const bool is_lit = response.contains_pointer() || response.has_focus() || ui.ctx().has_focus(button);
  const float lift = ui.ctx().animate_bool(id.with("hover"), is_lit, 0.2);
  const Rect rect = rest.moved({0, -LIFT * lift});

  const auto corners = CornerRadii::same(RADIUS);
  if (lift > 0) ui.painter().shadow(rect, corners, {{0, 12}, 24, 0, palette::black(61).scaled(lift)});
  // Cards that are on or expiring have a fixed ground and a tinted outline; the others change
  // shade with the lift and take the theme's gradient. The gradient has to go over the fill and
  // under the outline.
  const bool stands_out = card.is_on || card.is_expiring;
  ui.painter().rect(rect, corners,
                    stands_out ? colours.bg_window
                               : colour_math::mix(colours.bg_primary, colours.bg_secondary_alt, lift));
  if (!stands_out) paint_theme_gradient(ui.ctx(), ui.painter(), rect, RADIUS, Pane::Overlay);
  LineStyle outline = card_outline();
  if (stands_out) outline.colour = card.is_expiring ? Colour{88, 64, 18, 89} : Colour{21, 55, 34, 89};
  ui.painter().rect(rect.grown(-0.5f), corners, {}, outline);
  return {button, response, rect, lift, is_lit};
}

Colour text_ink(const PerkCard& card) {
  return card.is_on ? palette::current().text_normal : palette::current().text_muted;
}

// The cost stands on the left and the status is aligned to the right, so the cost is painted first
// to learn where it ends.
void paint_cost_and_status(Ui& ui, const Rect& rect, const PerkCard& card, float opacity) {
  const FontSpec font = fonts::bold(14);
  const float y = rect.max.y - 26;
  // Without a cost, the status may use the room from the card's left edge.
  float cost_end = rect.min.x;
  if (!card.cost.empty()) {
    paint_icon(ui.painter(), {rect.min.x + INSET + 9, y}, icons::BOOST, 18, PINK.scaled(opacity));
    cost_end =
        paint_line(ui, {rect.min.x + 41, y}, card.cost, font, palette::current().interactive_normal.scaled(opacity))
            .max.x;
  }
  if (card.status.empty()) return;
  const float right = rect.max.x - INSET;
  // The 26 makes room for the icon before the text. On a card from 0 to 300 whose cost ends at 60,
  // the status gets 283 - 60 - 26 = 197. The icon is 16 wide and centred 13 before the text, which
  // leaves 5 between them.
  const std::string status = cut_to_width(ui, card.status, font, right - cost_end - 26);
  const Colour ink = status_ink(card.is_expiring ? WARNING_ORANGE : ENABLED_GREEN);
  const Rect text = ui.painter().text({right, y}, RIGHT_CENTER, status, font, ink.scaled(opacity));
  paint_icon(ui.painter(), {text.min.x - 13, y}, card.is_expiring ? perk_icons::PROBLEM : perk_icons::FINE, 16,
             (card.is_expiring ? Colour{253, 184, 51, 255} : CHECK_GREEN).scaled(opacity));
}

// The button's value is the index, so the captions must stay in the order of CardButton.
const char* caption_of(CardButton button) {
  constexpr const char* CAPTIONS[] = {"Enable", "Configure", "View Perk", "View Perks", "View Packs"};
  return CAPTIONS[size_t(button)];
}

bool draw_card_button(Ui& ui, const HoverCard& hover, const PerkCard& card) {
  // The button slides up inside the card as it fades in: its bottom is 1 above the card's bottom
  // at lift 0 and 17 above it at lift 1.
  const Rect rect = Rect::anchored({hover.rect.center().x, hover.rect.max.y - 1 - 16 * hover.lift},
                                   {hover.rect.width() - 2 * INSET, 40}, CENTER_BOTTOM);
  bool is_clicked = false;
  ui.child({.rect = rect, .opacity = hover.lift}, [&](Ui& ui) {
    // This branch reads card.powerup, so a card with an Enable button must have one. The price and
    // the reason for a block go to enable_button_at; for other buttons the reason becomes a
    // tooltip.
    if (card.button == CardButton::Enable) {
      is_clicked = enable_button_at(ui, rect, hover.button, card.powerup->boost_price, card.blocked_reason, false);
      return;
    }
    const Response button =
        button_at(ui, rect, hover.button, caption_of(card.button), {.text_size = 16, .bold = false});
    if (!card.blocked_reason.empty()) button.tooltip(card.blocked_reason);
    is_clicked = button.clicked();
  });
  return is_clicked && hover.lift > 0.5f;  // a button that is hardly visible yet must not spend boosts
}

// True: the card's dialog should open.
bool draw_card_footer(App& app, Ui& ui, const BoostCatalogue& catalogue, const HoverCard& hover, const PerkCard& card) {
  // The two opacities add up to 1, so the cost and status fade out as the button fades in.
  if (hover.lift < 1) paint_cost_and_status(ui, hover.rect, card, 1 - hover.lift);
  // The button is left out only when the card is neither lit nor still sinking, so it is there
  // from the first lit frame, even at lift 0. Without a click on it, a click on the card itself
  // decides about the dialog.
  if ((!hover.is_lit && hover.lift == 0) || !draw_card_button(ui, hover, card)) return hover.response.clicked();
  // Enable and Configure act at once and leave the dialog closed. Both need card.powerup; the view
  // buttons go on to the dialog.
  if (card.button == CardButton::Enable)
    enable_perk(app, catalogue, *card.powerup);
  else if (card.button == CardButton::Configure)
    open_perk_settings(app, catalogue.guild.id, card.powerup->sku_id);
  else
    return true;
  return false;
}

// Paints one card's part of the bar that runs through all levels. With three levels and the first
// two reached, the first card is solid pink, the second fades from pink to the track, and the
// third shows the track.
void paint_progress(Ui& ui, const Rect& card, const BoostCatalogue& catalogue, size_t index) {
  const auto is_reached = [&](size_t i) {
    return classify_powerup_sku(catalogue, catalogue.levels[i]->sku_id).is_on();
  };
  const bool is_last = index + 1 == catalogue.levels.size();
  // The bar stops 1 short of the card's sides, to spare the outline, but starts and ends with an
  // inset on the first and last card.
  const Rect bar{card.min + Vec2{index == 0 ? INSET : 1, 33}, {card.max.x - (is_last ? INSET : 1), card.min.y + 39}};
  const Colour track = card_outline().colour;
  // is_last must be tested before is_reached(index + 1), which would read past the last level.
  if (is_reached(index) && !is_last && !is_reached(index + 1)) return paint_gradient_rect(ui, bar, 0, PINK, track);
  const float end = is_last ? 3 : 0;
  ui.painter().rect(bar, {.ne = end, .se = end}, is_reached(index) ? PINK : track);
}

// Must follow paint_progress: the circle of radius 20 covers the bar and leaves a ring of 4 around
// the node of radius 16. Its colour is mixed like the card's ground so that the ring blends in.
void paint_node(Ui& ui, const HoverCard& hover, const PerkCard& card, size_t index) {
  const auto& colours = palette::current();
  const Vec2 center = hover.rect.min + Vec2{33, 36};
  const Colour plain = colour_math::mix(colours.bg_primary, colours.bg_secondary_alt, hover.lift);
  ui.painter().circle(center, 20,
                      card.is_on ? colours.bg_window : theme_surface_colour(ui.ctx(), center, Pane::Overlay, plain));
  if (card.is_on) ui.painter().circle(center, 16, PINK);
  ui.painter().circle(center, 16, palette::faint(51));
  paint_level_gem(ui, Rect::around(center, {24, 24}), index);
}

// Used for both measuring and painting, so that texts wrap in the same way in both. The ink
// doesn't matter for measuring. A card 224 wide leaves 224 - 34 - 14 = 176 for the text.
GalleyRef layout_highlight(Ui& ui, const LevelPerk& highlight, float card_width, Colour ink = {}) {
  return ui.painter().layout(i18n::translate(highlight.text), fonts::plain(14), ink, card_width - 2 * INSET - 14);
}

// One height for all level cards, taken from the level whose texts wrap the most. If two texts of
// that level are 34 high instead of 17, the cards grow by 2 * 17, from 296 to 330.
float level_height(Ui& ui, float card_width) {
  float most = 0;
  for (const auto& highlights : LEVEL_HIGHLIGHTS) {
    float more = 0;
    for (const LevelPerk& highlight : highlights)
      more += layout_highlight(ui, highlight, card_width)->rect.height() - ONE_LINE;
    most = std::max(most, more);
  }
  return LEVEL_HEIGHT + most;
}

void draw_level_card(App& app, Ui& ui, const BoostCatalogue& catalogue, const Rect& rest, size_t index) {
  const PowerUp& level = *catalogue.levels[index];
  const PerkCard card = powerup_card(catalogue, level);
  const HoverCard hover = draw_hover_card(ui, rest, Id::of("gp_boost_level", index), card);
  const size_t shown_level = std::min(index, std::size(LEVEL_HIGHLIGHTS) - 1);
  const Colour ink = text_ink(card);
  const float room = rest.width() - 2 * INSET;
  paint_progress(ui, hover.rect, catalogue, index);
  paint_node(ui, hover, card, index);
  paint_line(ui, hover.rect.min + Vec2{INSET, 81}, card.title, fonts::bold(16), ink, room);
  Vec2 line = hover.rect.min + Vec2{INSET, 116};
  for (const LevelPerk& highlight : LEVEL_HIGHLIGHTS[shown_level]) {
    const GalleyRef text = layout_highlight(ui, highlight, rest.width(), ink);
    paint_icon(ui.painter(), line + Vec2{9, 0}, highlight.icon, 18, ink);
    // line.y is the middle of the text's first line, so the text starts half a line higher, and
    // the icon stays beside the first line when the text wraps.
    ui.painter().galley(line + Vec2{26, -ONE_LINE / 2}, text, ink);
    // Moves on by 26 after a single line and by 43 after a text that is 34 high.
    line.y += text->rect.height() - ONE_LINE + 26;
  }
  ui.painter().text(line, LEFT_CENTER, i18n::translate("...and more!"), fonts::plain(14), ink);
  // A level included by an override gets no cost, status or button, but a click on its card still
  // opens the dialog.
  const bool has_footer = classify_powerup_sku(catalogue, level.sku_id).kind != PerkState::IncludedByOverride;
  if (has_footer ? draw_card_footer(app, ui, catalogue, hover, card) : hover.response.clicked())
    show_level_dialog(app, shown_level);
}

// Must run after the row is shown, both to lie over the cards and because it needs the row's
// offset and size.
void paint_edge_fades(Ui& ui, const ScrollOutput& row) {
  // Leaves out most of the gap below the cards, where the scroll bar goes.
  const Rect seen{row.viewport.min, {row.viewport.max.x, row.viewport.min.y + row.content_size.y - GAP + 1}};
  const auto ground = [&](Vec2 at) {
    return theme_surface_colour(ui.ctx(), at, Pane::Base, palette::current().bg_primary);
  };
  if (row.offset.x > 1) paint_gradient_rect(ui, {seen.min, {seen.min.x + 80, seen.max.y}}, 0, ground(seen.min), {});
  // Content 800 wide in a view of 500 can scroll by 300, and the right fade goes once the offset
  // reaches 299.
  if (row.offset.x < row.content_size.x - seen.width() - 1)
    paint_gradient_rect(ui, {{seen.max.x - 48, seen.min.y}, seen.max}, 0, {}, ground(seen.max));
}

// The row of levels, with a gap above and below, which leaves room for lifted cards and for the scroll bar.
void draw_levels(App& app, Ui& ui, const BoostCatalogue& catalogue) {
  // Three cards fill the room unless that makes them narrower than 224. A room of 1152 gives (1152
  // - 32) / 3, about 373. A room of 600 would give 189, so the cards stay at 224, and three of
  // them need 704 and scroll.
  const float room = ui.available_width() - 2 * MARGIN, width = std::max((room - 2 * GAP) / 3, 224.f);
  const float row_width = float(catalogue.levels.size()) * (width + GAP) - GAP;
  const float height = level_height(ui, width);
  const auto draw_row = [&](Ui& ui) {
    const Vec2 first = ui.allocate({row_width + 2 * MARGIN, height + 2 * GAP}).rect.min + Vec2{MARGIN, GAP};
    for (size_t i = 0; i < catalogue.levels.size(); ++i)
      draw_level_card(app, ui, catalogue, Rect::from_size(first + Vec2{float(i) * (width + GAP), 0}, {width, height}),
                      i);
  };
  // Three cards that share the room add up to just its width, so the half unit keeps a rounding
  // error from turning the row into a scroll area.
  if (row_width <= room + 0.5f) return draw_row(ui);
  const ScrollArea row{.id = Id::of("gp_boost_levels", catalogue.guild.id), .vertical = false, .horizontal = true};
  paint_edge_fades(ui, row.show(ui, draw_row));
}

void paint_beta_badge(Ui& ui, Vec2 right_top) {
  const std::string_view text = i18n::translate("BETA");
  const Rect badge =
      Rect::anchored(right_top, {caption_size(ui.painter(), text, fonts::bold(12)).x + 12, 16}, RIGHT_TOP);
  ui.painter().rect(badge, CornerRadii::same(8), palette::current().accent);
  ui.painter().text(badge.center(), CENTER, text, fonts::bold(12), palette::WHITE);
}

void draw_perk_card(App& app, Ui& ui, const BoostCatalogue& catalogue, const Rect& rest, const PerkCard& card,
                    const GalleyRef& description) {
  // No power-up means the card of the badge packs, which has no sku and opens a dialog of its own.
  const auto perk = card.powerup ? std::optional(card.powerup->sku_id) : std::nullopt;
  const HoverCard hover = draw_hover_card(ui, rest, Id::of("gp_boost_perk", perk), card);
  const Rect banner = Rect::from_size(hover.rect.min + Vec2{1, 1}, {rest.width() - 2, 180});
  // The picture is twice as wide as high, so 360 is the widest that fits the banner's height of
  // 180.
  const float width = std::min(banner.width() - (perk == sku::ROLE_STYLES ? 32 : 0), 360.f);
  // The banner lies 1 inside the card, so its corners are rounded by 1 less to follow the outline.
  paint_banner_gradient(ui, banner, {.nw = RADIUS - 1, .ne = RADIUS - 1});
  paint_perk_picture(ui, Rect::around(banner.center(), {width, width / 2}), card.image, perk);
  if (perk == sku::LEADING_BETA || perk == sku::BETA_WITHOUT_SETTINGS)
    paint_beta_badge(ui, {hover.rect.max.x - 13, hover.rect.min.y + 13});
  paint_line(ui, hover.rect.min + Vec2{INSET, 207}, card.title, fonts::bold(16), text_ink(card),
             rest.width() - 2 * INSET);
  paint_text(ui, hover.rect.min + Vec2{INSET, 223}, description);
  if (draw_card_footer(app, ui, catalogue, hover, card))
    show_dialog(app, perk ? Dialog::Perk : Dialog::BadgePacks, perk.value_or(Snowflake{}));
}

// Works in two passes: the first lays out all descriptions to find the tallest, which sets the
// row's height, and the second draws the cards with those same layouts. A null entry in perks
// stands for the badge packs.
void draw_perk_row(App& app, Ui& ui, const BoostCatalogue& catalogue, std::span<const PowerUp* const> perks,
                   float width) {
  std::vector<std::pair<PerkCard, GalleyRef>> cards;
  float tallest = 0;
  for (const PowerUp* perk : perks) {
    const PerkCard card = perk ? powerup_card(catalogue, *perk) : badge_packs_card(catalogue);
    cards.emplace_back(card,
                       layout_text(ui, card.description, fonts::plain(14), text_ink(card), width - 2 * INSET, 18));
    tallest = std::max(tallest, cards.back().second->rect.height());
  }
  ui.space(GAP);
  // Descriptions start 223 below the card's top, so 290 leaves 67 under the tallest one. The
  // raised button takes the lowest 57 of that.
  const Rect row = ui.allocate({ui.available_width(), tallest + 290}).rect;
  Rect rest = Rect::from_size(row.min + Vec2{MARGIN, 0}, {width, row.height()});
  for (const auto& [card, description] : cards) {
    draw_perk_card(app, ui, catalogue, rest, card, description);
    rest = rest.moved({width + GAP, 0});
  }
}

void draw_perks(App& app, Ui& ui, const BoostCatalogue& catalogue) {
  const float column = ui.available_width();
  const size_t across = column >= 1152 ? 4 : column >= 752 ? 3 : column >= 520 ? 2 : 1;
  // One GAP is added because the last card has none after it. A column of 1200 with 4 across gives
  // (1200 - 48 + 16) / 4 - 16 = 276. The lower bound keeps the width of the text inside from going
  // below zero.
  const float width = std::max((column - 2 * MARGIN + GAP) / float(across) - GAP, 2 * INSET);
  // The last row may be short, and its cards keep the common width: 9 perks at 4 across make rows
  // of 4, 4 and 1.
  for (std::span rest = catalogue.perks; !rest.empty(); rest = rest.subspan(std::min(across, rest.size())))
    draw_perk_row(app, ui, catalogue, rest.first(std::min(across, rest.size())), width);
}

void draw_section_header(Ui& ui, const Caption& title, const Caption& subtitle) {
  const auto& colours = palette::current();
  const float width = ui.available_width();
  // Laid out before space is taken, because the height depends on how the subtitle wraps.
  const GalleyRef text =
      layout_text(ui, subtitle.shown(), fonts::plain(14), colours.text_normal, width - 2 * MARGIN, 18);
  ui.space(24);
  const Vec2 corner = ui.allocate({width, text->rect.height() + 26}).rect.min + Vec2{MARGIN, 0};
  paint_line(ui, corner + Vec2{0, 12}, title.shown(), fonts::bold(20), colours.header_primary);
  paint_text(ui, corner + Vec2{0, 26}, text);
}

}

void draw_levels_and_perks(App& app, Ui& ui, const BoostCatalogue& catalogue) {
  const float width = std::min(ui.available_width(), WIDEST_COLUMN);
  // The left margin centres the column: with 1400 available and 1200 used, it is 100.
  const Frame column{.inner = {.left = (ui.available_width() - width) / 2}};
  column.show(ui, [&](Ui& ui) {
    // Without this the column would reach to the right edge, as the frame has a margin on the left
    // alone.
    ui.set_width(width);
    draw_section_header(ui, "Levels", "Your server will automatically “level up” once it has enough available Boosts.");
    draw_levels(app, ui, catalogue);
    if (catalogue.perks.empty()) return;
    ui.space(8);
    draw_section_header(ui, "Additional Perks",
                        "Individual perks that can be unlocked using available Boosts. No level required.");
    draw_perks(app, ui, catalogue);
  });
}

}
