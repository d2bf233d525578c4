/*
 * Draws the dialogs that open from the boosts page: one perk, one level, or the badge packs.
 * BoostDialog in the app's state decides which one is shown, and clicks change that state through
 * show_dialog or start an action. Each body works out its height, claims the whole dialog at once,
 * and then places its parts by hand from the rectangle it got back. While a request is under way,
 * PendingRequests disables the buttons that enable and disable perks.
 */
#include "ui/boosts/perk_dialogs.h"

#include <algorithm>
#include <span>
#include <vector>

#include "base/text/characters.h"
#include "base/text/strings.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/legible.h"
#include "style/palette.h"
#include "ui/boosts/actions.h"
#include "ui/boosts/perk_art.h"
#include "ui/boosts/perk_cards.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/modal.h"
#include "ui/widgets/tooltips.h"

namespace ui::boosts {
namespace {

using i18n::translate, i18n::translate_format;

// PERK_COLUMN is the left part of the perk dialog, with banner, texts and buttons; the preview
// takes the rest.
constexpr float RADIUS = 11, NARROW_DIALOG = 478, PERK_COLUMN = 350;
constexpr ButtonLook LARGE{.text_size = 16, .bold = false};

constexpr LevelPerk LEVEL_1_PERKS[] = {
    {icons::EMOJI, "100 Server Emoji Slots (+50)"},      {icons::STICKER, "15 Custom Sticker Slots (+10)"},
    {icons::ANNOUNCEMENTS, "24 Soundboard Slots (+16)"}, {perk_icons::GIF, "Animated Server Icon"},
    {icons::HEADPHONES, "128 kbps audio quality"},       {perk_icons::BANNER, "Custom Server Invite Banner"}};
constexpr LevelPerk LEVEL_2_PERKS[] = {{icons::EMOJI, "150 Server Emoji Slots (+50)"},
                                       {icons::STICKER, "30 Custom Sticker Slots (+15)"},
                                       {icons::ANNOUNCEMENTS, "36 Soundboard Slots (+12)"},
                                       {icons::UPLOAD, "50MB File Uploads"},
                                       {icons::SCREEN_SHARE, "HD Streaming"},
                                       {icons::HEADPHONES, "256 kbps audio quality"},
                                       {perk_icons::ROLE, "Custom Role Icons"},
                                       {perk_icons::BANNER, "Server Banner"}};
constexpr LevelPerk LEVEL_3_PERKS[] = {{icons::EMOJI, "250 Server Emoji Slots (+100)"},
                                       {icons::STICKER, "60 Custom Sticker Slots (+30)"},
                                       {icons::ANNOUNCEMENTS, "48 Soundboard Slots (+12)"},
                                       {icons::HEADPHONES, "384 kbps audio quality"},
                                       {perk_icons::GIF, "Animated server banner"},
                                       {icons::UPLOAD, "100MB File Uploads"},
                                       {icons::STAR, "Custom Invite Link"}};
// Indexed by the level counted from 0, so BoostDialog's level must be 0, 1 or 2. No list may be
// empty, since draw_level_dialog reads the last placed perk.
constexpr std::span<const LevelPerk> LEVEL_PERKS[] = {LEVEL_1_PERKS, LEVEL_2_PERKS, LEVEL_3_PERKS};

// Returns the whole dialog's rectangle: these dialogs paint up to the edges, over the padding that a modal gives its
// body.
Rect take_whole_dialog(Ui& ui, float height) {
  // These must equal the modal's padding. For a height of 500, the body allocates 456, and adding
  // 24 above and 20 below gives 500 again.
  constexpr Vec2 BEFORE{24, 24}, BEHIND{24, 20};
  const Rect body = ui.allocate({ui.available_width(), height - BEFORE.y - BEHIND.y}).rect;
  return {body.min - BEFORE, body.max + BEHIND};
}

float tallest_dialog(Ui& ui) {
  return ui.ctx().screen_rect().height() - 66;
}

// The button is 40 high and ends 16 above the dialog's lower edge; callers reserve this room in
// their height.
Rect bottom_button(const Rect& dialog, float margin) {
  return {{dialog.min.x + margin, dialog.max.y - 56}, {dialog.max.x - margin, dialog.max.y - 16}};
}

void draw_enable_button(App& app, Ui& ui, const Rect& rect, const BoostCatalogue& catalogue, const PowerUp& powerup) {
  if (enable_button_at(ui, rect, Id::of("boost_enable"), powerup.boost_price, blocked_reason(catalogue, powerup),
                       app.state<PendingRequests>().is_toggling))
    enable_perk(app, catalogue, powerup);
}

// Shows a crossed gem and the price in place of the caption "Disable Perk", so it also fits the
// narrow 65 beside "Configure". A click does not disable the perk yet, but opens the Disable
// dialog.
void draw_disable_button(App& app, Ui& ui, const Rect& rect, const PowerUp& perk, bool is_included) {
  const bool is_enabled = !is_included && !app.state<PendingRequests>().is_toggling;
  const Response button = button_at(ui, rect, Id::of("boost_disable_button"), "Disable Perk",
                                    {.kind = ButtonKind::Neutral, .enabled = is_enabled, .ink = Colour{}});
  const Colour ink = caption_colour({.kind = ButtonKind::Neutral, .enabled = is_enabled});
  paint_icon_and_text(ui, rect.center(), perk_icons::GEM_SLASH, ink, std::to_string(perk.boost_price),
                      fonts::medium(16), ink);
  if (is_included)
    tooltip(button, "Can't Disable: Included in Level 3");
  else
    tooltip(button, translate_format("Disable Perk. Get {cost} back.", {{"cost", cost_label(perk.boost_price)}}));
  if (button.clicked()) show_dialog(app, Dialog::Disable, perk.sku_id);
}

// Chooses the buttons by state: "Enable" alone while the perk is off, otherwise "Disable" with
// "Configure" next to it. The SKU without settings gets the disable button across the whole row.
void draw_perk_actions(App& app, Ui& ui, const Rect& row, const BoostCatalogue& catalogue, const PowerUp& perk) {
  const PerkState state = classify_powerup_sku(catalogue, perk.sku_id);
  if (!state.is_on()) return draw_enable_button(app, ui, row, catalogue, perk);
  const bool is_included = state.kind == PerkState::IncludedInLevel3;
  if (perk.sku_id == sku::BETA_WITHOUT_SETTINGS) return draw_disable_button(app, ui, row, perk, is_included);
  draw_disable_button(app, ui, Rect::from_size(row.min, {65, row.height()}), perk, is_included);
  // Starts 8 after the disable button: 65 + 8 = 73. In a row 286 wide, 213 remain.
  if (button_at(ui, {row.min + Vec2{73, 0}, row.max}, Id::of("boost_configure"), "Configure", LARGE).clicked())
    open_perk_settings(app, catalogue.guild.id, perk.sku_id);
}

// The first four letters or digits of the server's name.
std::string sample_tag(std::string_view name) {
  return text::upper(text::first_letters_or_digits(name, 4));
}

// Shows how the perk would look on a message by the current user: a coloured name for role styles,
// a tag behind the name for the server tag and badge packs.
void paint_preview(Ui& ui, const Rect& panel, const store::Store& store, const Guild& guild, Snowflake perk) {
  const auto& colours = palette::current();
  ui.painter().rect(panel, {.ne = RADIUS, .se = RADIUS}, colours.light ? colours.bg_secondary : colours.bg_primary);
  // Until the own user is known, just the panel's background is painted.
  if (!store->me) return;
  // A panel 500 wide gets a box of 352; one 208 wide gets 208 - 48 = 160.
  const Rect box = Rect::around(panel.center(), {std::min(panel.width() - 48, 352.f), SAMPLE_HEIGHT});
  ui.painter().rect(box, CornerRadii::same(8), palette::faint(20), card_outline());
  const Colour ink = perk == sku::ROLE_STYLES ? palette::legible({158, 107, 255, 255}) : colours.header_primary;
  const Vec2 behind_name =
      paint_sample_message(ui, box, *store->me, store::name_in(store, guild.id, {}, *store->me), ink);
  const std::string tag = perk == sku::SERVER_TAG || is_badge_pack(perk) ? sample_tag(guild.name) : "";
  // Empty for perks without a tag, and also when the server's name has no letters or digits to
  // make one from.
  if (tag.empty()) return;
  const Rect chip =
      Rect::anchored(behind_name, {caption_size(ui.painter(), tag, fonts::bold(12)).x + 8, 16}, LEFT_CENTER);
  ui.painter().rect(chip, CornerRadii::same(4), palette::faint(51));
  ui.painter().text(chip.center(), CENTER, tag, fonts::bold(12), colours.text_normal);
}

// Apart from the packs, the sizes are twice as wide as high, like the drawings that may fill them.
Vec2 picture_size(Snowflake perk) {
  if (is_badge_pack(perk)) return {240, 176};
  return perk == sku::ROLE_STYLES ? Vec2{318, 159} : Vec2{350, 175};
}

// The left column is laid out from the bottom up: buttons, then texts, and the banner takes the
// height that is left. The texts must therefore be measured before the banner can be painted.
void draw_perk_dialog(App& app, Ui& ui, const BoostCatalogue& catalogue, const PowerUp& perk) {
  constexpr float MARGIN = 32, TEXT_WIDTH = PERK_COLUMN - 2 * MARGIN;
  const auto& colours = palette::current();
  // In a window lower than 486 the dialog stays 420 high.
  const Rect dialog = take_whole_dialog(ui, std::clamp(tallest_dialog(ui), 420.f, 600.f));
  paint_preview(ui, {dialog.min + Vec2{PERK_COLUMN, 0}, dialog.max}, app.store(), catalogue.guild, perk.sku_id);

  // A perk included by override can be neither enabled nor disabled here, so it gets no buttons
  // and no room for them.
  const bool may_act =
      catalogue.can_manage && classify_powerup_sku(catalogue, perk.sku_id).kind != PerkState::IncludedByOverride;
  // A description that merely repeats the summary is left out, together with its gap of 4.
  const bool is_described = !perk.description.empty() && perk.description != perk.summary;
  const GalleyRef title = layout_text(ui, perk_title(perk), fonts::bold(24), colours.header_primary, TEXT_WIDTH, 32);
  const GalleyRef text = layout_text(ui, perk_description(perk), fonts::plain(16), colours.text_normal, TEXT_WIDTH, 20);
  const float texts_height = title->rect.height() + (is_described ? text->rect.height() + 4 : 0);
  // The 64 are a button of 40 and a gap of 24. In a dialog 600 high with buttons and texts of 76,
  // the texts start at 600 - 32 - 64 - 76 = 428, and the banner ends at 396.
  const Vec2 corner{dialog.min.x + MARGIN, dialog.max.y - MARGIN - (may_act ? 64 : 0) - texts_height};
  const Rect banner{dialog.min, {dialog.min.x + PERK_COLUMN, corner.y - MARGIN}};
  paint_banner_gradient(ui, banner, {.nw = RADIUS});
  paint_perk_picture(ui, Rect::around(banner.center(), picture_size(perk.sku_id)), perk.static_image_url, perk.sku_id);
  paint_text(ui, corner, title);
  if (is_described) paint_text(ui, corner + Vec2{0, title->rect.height() + 4}, text);
  if (may_act)
    draw_perk_actions(app, ui, Rect::from_size({corner.x, dialog.max.y - 72}, {TEXT_WIDTH, 40}), catalogue, perk);
}

struct PlacedPerk {
  const char* icon;
  GalleyRef text;
  Rect cell;  // from the corner of the grid
};

// Fills rows from left to right, giving both cells of a row the height of the taller one. With an
// odd number of perks, the last stands alone on the left. Both columns take 2 * 201 + 12 = 414,
// which is NARROW_DIALOG less 32 on either side.
std::vector<PlacedPerk> place_in_two_columns(Ui& ui, std::span<const LevelPerk> perks) {
  constexpr float WIDTH = 201, GAP = 12;
  std::vector<PlacedPerk> placed;
  for (const auto& [icon, words] : perks) {
    const GalleyRef text =
        layout_text(ui, translate(words), fonts::plain(14), palette::current().text_normal, WIDTH - 24, 18);
    const Vec2 size{WIDTH, std::max(text->rect.height(), 20.f)};
    if (placed.size() % 2 == 0) {
      // The last cell's lower edge is that of its whole row, because the left cell was stretched
      // before the right one was made.
      placed.push_back({icon, text, Rect::from_size({0, placed.empty() ? 0 : placed.back().cell.max.y + GAP}, size)});
      continue;
    }
    Rect& left = placed.back().cell;
    // Must come before `right` is derived. If the left text needs 20 and the right one 36, both
    // cells become 36 high, and the next row starts at 48.
    left.max.y = std::max(left.max.y, left.min.y + size.y);
    // A copy, finished before push_back, which may move the elements and leave `left` dangling.
    const Rect right = left.moved({WIDTH + GAP, 0});
    placed.push_back({icon, text, right});
  }
  return placed;
}

// Also works for a level that the catalogue lacks: the perks come from the fixed lists, the title
// becomes "Level" with its number, and there is no button.
void draw_level_dialog(App& app, Ui& ui, const BoostCatalogue& catalogue, size_t index) {
  const auto& colours = palette::current();
  const PowerUp* level = index < catalogue.levels.size() ? catalogue.levels[index] : nullptr;
  const bool may_enable = level && catalogue.can_manage && !classify_powerup_sku(catalogue, level->sku_id).is_on();
  const auto perks = place_in_two_columns(ui, LEVEL_PERKS[index]);
  // Above the grid lie 326 and below it 32; the button adds 56, its 40 and the 16 beneath it.
  const float height = 326 + perks.back().cell.max.y + 32 + (may_enable ? 56 : 0);
  // In a low window the banner gets lower, so that the button stays in sight.
  const float cut = std::clamp(height - tallest_dialog(ui), 0.f, 120.f);
  const Rect dialog = take_whole_dialog(ui, height - cut);
  // Lies `cut` above the dialog's real edge, so the offsets below can stay those of the full
  // height. With a cut of 60, the title's 250 ends up 190 below the edge, and the banner is 250
  // high.
  const Vec2 top{dialog.center().x, dialog.min.y - cut};
  paint_banner_gradient(ui, Rect::from_size(dialog.min, {dialog.width(), 310 - cut}), {.nw = RADIUS, .ne = RADIUS});
  paint_level_gem(ui, Rect::around(top + Vec2{0, 123 + cut / 2}, {128, 128}).grown(-cut / 4), index);
  const std::string title = level ? std::string(perk_title(*level)) : translate_format("Level {n}", {{"n", index + 1}});
  ui.painter().text(top + Vec2{0, 250}, CENTER, title, fonts::bold(24), colours.header_primary);
  paint_icon_and_text(ui, top + Vec2{0, 284}, icons::BOOST, PINK, cost_label(cost_up_to_level(catalogue, index)),
                      fonts::plain(16), colours.interactive_normal);
  for (const auto& [icon, text, cell] : perks) {
    // Icon and text are centred in the cell, so a short text lines up with the middle of a taller
    // neighbour.
    const Vec2 left = dialog.min + Vec2{32 + cell.min.x, 326 - cut + cell.center().y};
    paint_icon(ui.painter(), left + Vec2{9, 0}, icon, 18, colours.text_normal);
    paint_text(ui, left + Vec2{24, -text->rect.height() / 2}, text);
  }
  if (may_enable) draw_enable_button(app, ui, bottom_button(dialog, 32), catalogue, *level);
}

void draw_pack(App& app, Ui& ui, const Rect& cell, const PowerUp& pack, bool is_on) {
  const Colour ink = palette::current().interactive_normal;
  // The SKU is part of the Id, which keeps the cells of different packs apart.
  const Response response = ui.interact(cell, Id::of("boost_pack", pack.sku_id), Sense::clicks());
  // Painted before the frame and picture, so that the highlight lies behind them.
  if (is_lit(response)) ui.painter().rect(cell, CornerRadii::same(12), palette::faint(15));
  const Rect frame = Rect::from_size(cell.min + Vec2{8, 8}, {204, 140});
  paint_banner_gradient(ui, frame, {.nw = 12, .ne = 12});
  ui.painter().rect(frame, CornerRadii::same(12), {}, card_outline());
  paint_perk_picture(ui, Rect::around(frame.center(), {170, 125}), pack.static_image_url, pack.sku_id);
  paint_line(ui, cell.min + Vec2{8, 165}, perk_title(pack), fonts::medium(14), ink, frame.width());
  const Vec2 icon = cell.min + Vec2{17, 186}, text = cell.min + Vec2{30, 186};
  if (is_on) {
    paint_icon(ui.painter(), icon, perk_icons::FINE, 16, CHECK_GREEN);
    paint_line(ui, text, translate("Enabled"), fonts::bold(14), status_ink(ENABLED_GREEN));
  } else {
    paint_icon(ui.painter(), icon, icons::BOOST, 18, PINK);
    paint_line(ui, text, cost_label(pack.boost_price), fonts::medium(14), ink);
  }
  // Opening the pack replaces this dialog, since the state holds a single one.
  if (response.hand().describe(WidgetNode::Button, perk_title(pack)).clicked())
    show_dialog(app, Dialog::Perk, pack.sku_id);
}

// Leads to the tag's settings once the server has the feature, and otherwise to the dialog of the
// perk that unlocks it.
void draw_tag_button(App& app, Ui& ui, const Rect& rect, const Guild& guild) {
  const Id id = Id::of("boost_packs_tag");
  if (has_feature(guild, "GUILD_TAGS")) {
    if (button_at(ui, rect, id, "Edit Server Tag", {.kind = ButtonKind::Neutral, .text_size = 16, .bold = false})
            .clicked())
      open_perk_settings(app, guild.id, sku::SERVER_TAG);
    return;
  }
  const Response button = button_at(ui, rect, id, "View Server Tag", LARGE);
  if (tooltip(button, "The Server Tag perk is required to unlock Badge Packs.").clicked())
    show_dialog(app, Dialog::Perk, sku::SERVER_TAG);
}

void draw_badge_packs_dialog(App& app, Ui& ui, const BoostCatalogue& catalogue) {
  constexpr Vec2 CELL{220, 202}, STEP{224, 206};
  const auto& colours = palette::current();
  const auto& packs = catalogue.badge_packs;
  // Rounds up to whole rows and keeps at least one, so an empty catalogue still gives a dialog of
  // normal height. Five packs make 3 rows and, with the button, 3 * 206 + 112 + 72 = 802.
  const size_t rows = std::max<size_t>((packs.size() + 1) / 2, 1);
  const Rect dialog = take_whole_dialog(ui, float(rows) * STEP.y + 112 + (catalogue.can_manage ? 72 : 0));
  paint_fitted_caption(ui, dialog.min + Vec2{24, 36}, LEFT_CENTER, translate("Server Tag Badge Packs"), fonts::bold(20),
                       colours.header_primary, dialog.width() - 80);
  paint_fitted_caption(ui, dialog.min + Vec2{24, 66}, LEFT_CENTER,
                       translate("Make your Server Tag stand out with exclusive icons."), fonts::plain(16),
                       colours.interactive_normal, dialog.width() - 48);
  for (size_t i = 0; i < packs.size(); ++i) {
    // The fourth pack, i = 3, goes to column 1 and row 1, at 16 + 224 = 240 and 100 + 206 = 306.
    const Vec2 corner = dialog.min + Vec2{16, 100} + STEP * Vec2{float(i % 2), float(i / 2)};
    draw_pack(app, ui, Rect::from_size(corner, CELL), *packs[i],
              classify_powerup_sku(catalogue, packs[i]->sku_id).is_on());
  }
  if (catalogue.can_manage) draw_tag_button(app, ui, bottom_button(dialog, 24), catalogue.guild);
}

}

// Call this in each frame in which a dialog may be visible. Kinds without a branch here draw
// nothing.
void draw_perk_dialogs(App& app, Context& ctx, const BoostCatalogue& catalogue) {
  const auto show = [&](std::string_view id, float width, Body body) {
    // Dismissal is written to the state, so the dialog is no longer chosen the next time round.
    if (modal::show(ctx, {.id = id, .width = width, .foot = modal::Foot::None}, body) == modal::Dismissed)
      show_dialog(app, Dialog::None);
  };
  // A copy, because a click inside a body can change the state while that body is still being
  // drawn.
  const BoostDialog dialog = app.state<BoostDialog>();
  const PowerUp* perk = find_powerup(catalogue, dialog.sku);
  // A SKU that the catalogue does not have shows nothing. The width follows the window: 800 gives
  // 752 - 2 = 750, within the limits of 558 and 850.
  if (dialog.kind == Dialog::Perk && perk)
    show("boost_perk", std::clamp(ctx.screen_rect().width() - 48, 560.f, 852.f) - 2,
         [&](Ui& ui) { draw_perk_dialog(app, ui, catalogue, *perk); });
  else if (dialog.kind == Dialog::Level)
    show("boost_perks", NARROW_DIALOG, [&](Ui& ui) { draw_level_dialog(app, ui, catalogue, dialog.level); });
  else if (dialog.kind == Dialog::BadgePacks)
    show("boost_packs", NARROW_DIALOG, [&](Ui& ui) { draw_badge_packs_dialog(app, ui, catalogue); });
}

}
