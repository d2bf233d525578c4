/*
 * Draws the badge and colour steps of the Server Tag editor as grids of five tiles per row,
 * writing clicks straight into the caller's TagSettings. Nothing is sent from here, except that
 * locked badges and the boost button lead away to another place. Badges come from a base set plus
 * the packs whose feature the guild has; the remaining packs are shown as a teaser or, once
 * unfolded, as locked rows. Whether that fold and the colour picker are open is kept in Chooser
 * between frames.
 */
#include "ui/server_settings/tag/badge_chooser.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "discord/model/tag_settings.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "toolkit/pickers.h"
#include "ui/server_settings/ways_out.h"
#include "ui/server_tag/badge_art.h"
#include "ui/settings_frame/page.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/spoken_marks.h"
#include "ui/widgets/text_fields.h"
#include "ui/widgets/tooltips.h"

namespace ui::server_settings {
namespace {

using server_tag::paint_tag_badge, settings_frame::state;

// Badge ids in the order they are shown, open to a guild without any pack. They fill two rows.
constexpr uint8_t BASE_BADGES[] = {6, 0, 7, 8, 1, 2, 4, 5, 9, 3};

constexpr size_t PER_ROW = 5;  // a pack is one row

// A pack covers PER_ROW ids in a row from first on: the pack that begins at 21 ends at 25, and the
// next begins at 26. The guild has it if it has the feature.
struct BadgePack {
  uint8_t first;
  std::string_view feature;
  const char* name;
};
constexpr BadgePack PACKS[] = {
    {21, "GUILD_TAGS_BADGE_PACK_PETS", "Pet Badge Pack"},
    {26, "GUILD_TAGS_BADGE_PACK_FLEX", "Flex Badge Pack"},
    {31, "GUILD_TAGS_BADGE_PACK_PLANT", "Plant Badge Pack"},
    {36, "GUILD_TAGS_BADGE_PACK_CREEPY_CRAWLIES", "Creepy Crawlies Badge Pack"},
};

// Each entry must set both colours: the primary one names its tile, and the first entry also gives
// the picker its starting colours.
constexpr BadgeColours PRESETS[] = {
    {0xff1c90, 0xff7fc0}, {0xff8f1c, 0xffae77}, {0xeebe1a, 0xfffc7f}, {0x32a070, 0x57b59e}, {0x32839a, 0x71c2d9},
    {0x8a43ff, 0xbd95ff}, {0x9b3fe5, 0xcc8dff}, {0x942e8f, 0xd46cb5}, {0xd14242, 0xff8989}, {0x814300, 0xa88a6c},
    {0x717224, 0xc3c3c3}, {0x5d1d47, 0xc58fbb}, {0x222222, 0xcccccc},
};

constexpr char RESET_ICON[] = "\uE72C", DROPPER_ICON[] = "\uEF3C";

struct Chooser {
  bool shows_locked = false;
  bool is_picker_open = false;
};

// Square tiles laid out row by row, with GAP between them but not around them.
struct Grid {
  static constexpr float GAP = 8;
  Rect rect;
  float side;

  // Cell 7 is in column 2 of row 1, so it starts two steps to the right and one step down, a step
  // being side + GAP.
  Rect operator[](size_t cell) const {
    return Rect::from_size(rect.min + Vec2{float(cell % PER_ROW), float(cell / PER_ROW)} * (side + GAP), {side, side});
  }
};

Grid allocate_grid(Ui& ui, size_t cells) {
  // One GAP is added first because the last tile has none after it. A width of 352 gives 360 / 5 =
  // 72, less 8, so tiles of 64.
  const float side = std::floor((ui.available_width() + Grid::GAP) / PER_ROW) - Grid::GAP;
  // Rounds up: 10 cells make 2 rows and 11 make 3. Callers pass at least one cell, as zero rows
  // would give a negative height.
  const size_t rows = (cells + PER_ROW - 1) / PER_ROW;
  return {ui.allocate({ui.available_width(), float(rows) * (side + Grid::GAP) - Grid::GAP}).rect, side};
}

void paint_tile(Ui& ui, const Rect& tile, Colour line) {
  ui.painter().rect(tile.grown(-1), CornerRadii::same(3), palette::faint(20), {1, line});
}

Response choice_tile(Ui& ui, const Rect& rect, std::string_view name, bool selected, std::string_view spoken = {}) {
  // The id is made from the name, so tiles shown together need different names.
  const Response tile = ui.interact(rect, Id::of("tag_tile", name), Sense::clicks());
  // The link colour marks a selected tile only while the step is enabled. In a disabled step the
  // selected tile falls back to the stronger grey, which is also that of a lit tile.
  const Colour line = selected && ui.enabled()   ? palette::current().text_link
                      : selected || is_lit(tile) ? palette::faint(112)
                                                 : palette::faint(31);
  paint_tile(ui, rect, line);
  tile.hand().describe(WidgetNode::Radio, name, selected ? "on" : "off");
  if (!spoken.empty()) speak_as(ui.ctx(), tile, spoken);
  return tile;
}

Response draw_badge_tile(Ui& ui, const Rect& rect, uint8_t badge, bool selected) {
  return choice_tile(ui, rect, server_tag::badge_name(badge), selected, server_tag::badge_emoji(badge));
}

Rect art_in(const Rect& tile) {
  return Rect::around(tile.center(), {32, 32});
}

// "Show all badges" and its way back.
bool draw_fold(Ui& ui, const Rect& area, const char* caption, const char* chevron) {
  const palette::Palette& colours = palette::current();
  const std::string_view text = i18n::translate(caption);
  const Response fold = ui.interact(area, Id::of("tag_locked_fold"), Sense::clicks());
  const Colour ink = is_lit(fold) ? colours.header_primary : colours.header_secondary;
  const Rect words = ui.painter().text({area.center().x - 8, area.max.y - 16}, CENTER, text, fonts::bold(14), ink);
  paint_icon(ui.painter(), {words.max.x + 10, words.center().y}, chevron, 12, ink);
  return fold.hand().describe(WidgetNode::Button, text).clicked();
}

void paint_fade(Ui& ui, const Rect& area, Colour top, Colour bottom) {
  const Vec2 right_top{area.max.x, area.min.y}, left_bottom{area.min.x, area.max.y};
  // Two triangles that share the diagonal from the upper right to the lower left corner. Colours
  // differ only between top and bottom, so the blend runs straight down.
  ui.painter().mesh({.indices = {0, 1, 2, 1, 3, 2},
                     .vertices = {{.pos = area.min, .colour = top},
                                  {.pos = right_top, .colour = top},
                                  {.pos = left_bottom, .colour = bottom},
                                  {.pos = area.max, .colour = bottom}}});
}

// One row of the first locked pack, fading into the page. Its tiles are only painted; the whole
// row is a single button that unfolds all locked packs.
void draw_teaser(App& app, Ui& ui, const BadgePack& pack) {
  const Colour page = palette::current().bg_primary;
  const Grid grid = allocate_grid(ui, PER_ROW);
  for (uint8_t i = 0; i < PER_ROW; ++i) {
    paint_tile(ui, grid[i], palette::faint(31));
    paint_tag_badge(ui, art_in(grid[i]), pack.first + i, {}, 0.08f);
  }
  // Painted after the tiles so that it lies over them, and before the caption so that it doesn't
  // cover that. It is full page colour at the bottom.
  paint_fade(ui, grid.rect, page.scaled(0.29f), page);
  // Takes effect in the next frame, as this one has already settled on the teaser.
  if (draw_fold(ui, grid.rect, "Show all badges", icons::CHEVRON_DOWN)) state<Chooser>(app).shows_locked = true;
}

void draw_locked_pack(App& app, Ui& ui, const BadgePack& pack) {
  const Grid grid = allocate_grid(ui, PER_ROW);
  for (uint8_t i = 0; i < PER_ROW; ++i) {
    // Passed as not selected, and a click never touches the edited settings, so a locked badge
    // can't be chosen here.
    const Response tile = draw_badge_tile(ui, grid[i], pack.first + i, false);
    // The badge steps back from 0.2 to 0.08 on a lit tile, where the lock is drawn over it.
    paint_tag_badge(ui, art_in(tile.rect), pack.first + i, {}, is_lit(tile) ? 0.08f : 0.2f);
    if (tile.clicked()) leave_for_badge_packs(app);
    if (!is_lit(tile)) continue;
    paint_icon(ui.painter(), tile.rect.center(), icons::LOCK, 20, palette::current().header_secondary);
    tooltip(tile, i18n::translate_format("Unlock with the ‘{pack}’", {{"pack", i18n::translate(pack.name)}}));
  }
  ui.space(Grid::GAP);
}

void draw_boost_banner(App& app, Ui& ui) {
  const palette::Palette& colours = palette::current();
  const auto draw_words = [&](Ui& ui) {
    label(ui, "Stand out with exclusive badges", fonts::plain(14), colours.text_normal);
  };
  const ButtonLook look{.min_size = {0, 32},
                        .icon = icons::BOOST,
                        .icon_room = 20,
                        .bold = false,
                        .fill = Shades{palette::WHITE, {225, 225, 225, 255}},
                        .ink = palette::black(255)};
  Frame{.inner = Margin::same(13), .corners = CornerRadii::same(8), .fill = palette::faint(31)}.show(ui, [&](Ui& ui) {
    const bool is_wide = ui.available_width() >= 300;
    ui.set_min_width(ui.available_width());
    // The button is added first for both layouts: that puts it at the right end of a wide row, and
    // above the words in a narrow column.
    ui.with_layout(is_wide ? Layout::row_from_right() : Layout::column(), [&](Ui& ui) {
      ui.spacing() = {8, 8};
      if (button(ui, "Unlock with Boosting", look).clicked()) leave_for_badge_packs(app);
      ui.column(draw_words);
    });
  });
}

void draw_locked_packs(App& app, Ui& ui, const std::vector<const BadgePack*>& locked) {
  ui.space(Grid::GAP);
  // front() needs at least one pack; draw_badge_chooser calls this only if there is one.
  if (!state<Chooser>(app).shows_locked) return draw_teaser(app, ui, *locked.front());
  for (const BadgePack* pack : locked) draw_locked_pack(app, ui, *pack);
  draw_boost_banner(app, ui);
  // The same widget id as the teaser's button. That works because the early return above lets only
  // one of them be drawn in a frame.
  if (draw_fold(ui, ui.allocate({ui.available_width(), 34}).rect, "Hide locked badges", icons::CHEVRON_UP))
    state<Chooser>(app).shows_locked = false;
}

struct TypedColour {
  std::string text;
};

// Saturation and brightness above a strip of hues. True: the user has changed the colour.
bool colour_picker(Ui& ui, Id id, uint32_t& rgb) {
  Colour colour = colour_math::from_rgb(rgb);
  if (!ColourPicker{.colour = colour, .id = id, .square = {ui.available_width(), 110}, .bar_height = 10}.show(ui))
    return false;
  // Packs the channels as 0xRRGGBB and drops alpha: 255, 28, 144 become 0xff1c90.
  rgb = uint32_t(colour.r << 16 | colour.g << 8 | colour.b);
  return true;
}

// The text follows the colour, except while it is typed in. True: it names another colour now.
bool hex_colour_field(Ui& ui, Id id, uint32_t& rgb) {
  // With the focus, the text of the last frame is used, so a half-typed colour isn't replaced by
  // the formatted one.
  std::string text = ui.ctx().has_focus(id) ? ui.data().get_or(id, TypedColour{}).text : hex_colour(rgb);
  const FieldAnswer field = text_field(ui, {.text = text, .id = id, .label = only_heard("Custom colour"), .limit = 7});
  // Stored without the focus too, so that typing starts from the colour on show when the field
  // gains the focus.
  ui.data().set(id, TypedColour{text});
  // Text that isn't a colour gives nullopt: rgb stays as it was and the caller is told of no
  // change.
  const auto typed = field.changed ? parse_hex_colour(text) : std::nullopt;
  if (typed) rgb = *typed;
  return typed.has_value();
}

void draw_colour_column(Ui& ui, const char* name, std::optional<uint32_t>& colour, uint32_t unset) {
  ui.column([&](Ui& ui) {
    const Group part(ui, WidgetNode::Group, i18n::translate(name), Id::of("tag_colours", name));
    ui.set_width(150);
    // unset is only where the picker starts. The optional gets a value when the user changes
    // something, so merely opening the picker leaves the default colours in place.
    uint32_t rgb = colour.value_or(unset);
    // The room is taken here, above the picker, but painted last, so that the swatch shows a
    // colour changed in this very frame.
    const Rect swatch = ui.allocate({150, 50}).rect;
    label(ui, name, fonts::medium(12), palette::current().text_normal);
    if (colour_picker(ui, Id::of("tag_colour", name), rgb)) colour = rgb;
    if (hex_colour_field(ui, Id::of("tag_hex", name), rgb)) colour = rgb;
    ui.painter().rect(swatch, CornerRadii::same(3), colour_math::from_rgb(rgb));
  });
}

void draw_custom_colours(App& app, Context& ctx, const Rect& opener, uint8_t badge, BadgeColours& colours) {
  Frame frame = frames::menu();
  frame.inner = Margin::same(12);
  frame.fill = palette::current().bg_window;
  const popout::Popout place{.id = "tag_colours", .side = popout::Side::Above, .opener = opener, .frame = frame};
  // The popout's answer becomes the open flag for the next frame, which is how closing it reaches
  // the tile.
  state<Chooser>(app).is_picker_open = popout::show(ctx, place, [&](Ui& ui) {
    const bool has_both = server_tag::has_second_colour(badge);
    // Two columns of 150 and the spacing of 16 between them, or a single column.
    ui.set_width(has_both ? 316 : 150);
    ui.spacing() = {16, 8};
    label(ui, "Custom Colours", fonts::medium(14), palette::current().text_normal);
    ui.with_layout({Direction::LeftToRight}, [&](Ui& ui) {
      draw_colour_column(ui, "Primary", colours.primary, *PRESETS[0].primary);
      // For a badge with one colour the accent isn't offered, and a value it already has is left
      // alone.
      if (has_both) draw_colour_column(ui, "Accent", colours.secondary, *PRESETS[0].secondary);
    });
  });
}

}

// Sorts the packs first, since the grid needs its number of cells before it is laid out. With one
// pack unlocked there are 15 tiles in 3 rows, the pack's own at the end. The pointers in locked
// refer to the constant table.
void draw_badge_chooser(App& app, Ui& ui, const Guild& guild, TagSettings& edited) {
  std::vector<uint8_t> available(std::begin(BASE_BADGES), std::end(BASE_BADGES));
  std::vector<const BadgePack*> locked;
  for (const BadgePack& pack : PACKS) {
    if (!has_feature(guild, pack.feature))
      locked.push_back(&pack);
    else
      for (uint8_t i = 0; i < PER_ROW; ++i) available.push_back(pack.first + i);
  }

  draw_tag_step_title(ui, "Choose Badge");
  label(ui, "Changing just the badge won’t remove the Server Tag from members.", fonts::plain(14),
        palette::current().header_secondary);
  ui.space(8);
  const Grid grid = allocate_grid(ui, available.size());
  // With no badge set, the default one is shown as selected. It is read before the loop, so a
  // click moves the mark in the next frame.
  const uint8_t current = edited.badge.value_or(server_tag::DEFAULT_BADGE);
  for (size_t i = 0; const uint8_t badge : available) {
    const Response tile = draw_badge_tile(ui, grid[i++], badge, badge == current);
    paint_tag_badge(ui, art_in(tile.rect), badge);
    if (tile.clicked()) edited.badge = badge;
  }
  if (!locked.empty()) draw_locked_packs(app, ui, locked);
}

void draw_colour_chooser(App& app, Ui& ui, TagSettings& edited) {
  const palette::Palette& colours = palette::current();
  const uint8_t badge = edited.badge.value_or(server_tag::DEFAULT_BADGE);
  draw_tag_step_title(ui, "Choose Colour");
  // The presets, then one tile to reset and one for custom colours: 13 + 2 fill three rows.
  const Grid grid = allocate_grid(ui, std::size(PRESETS) + 2);
  size_t cell = 0;
  const auto draw_choice = [&](const BadgeColours& choice, std::string_view name, std::string_view spoken = {}) {
    // Takes the next free cell on each call. After the presets and the reset tile, cell is the
    // last one, left for the custom tile.
    const Response tile = choice_tile(ui, grid[cell++], name, edited.colours == choice, spoken);
    paint_tag_badge(ui, art_in(tile.rect), badge, choice);
    if (tile.clicked()) edited.colours = choice;
    return tile;
  };
  for (const BadgeColours& preset : PRESETS)
    draw_choice(preset, hex_colour(*preset.primary), spoken_colour(*preset.primary));

  const std::string_view resetting = i18n::translate("Reset to default colours");
  // An empty BadgeColours stands for the badge's default colours, so this tile is selected while
  // neither colour is set.
  const Response reset = draw_choice({}, resetting);
  paint_icon(ui.painter(), reset.rect.max - Vec2{11, 11}, RESET_ICON, 12, colours.text_normal);
  tooltip(reset, resetting);

  // Custom means neither the defaults nor a preset. If the picker happens to land on a preset,
  // that preset's tile is marked instead.
  const bool is_custom = edited.colours != BadgeColours{} && !std::ranges::count(PRESETS, edited.colours);
  const Response custom = choice_tile(ui, grid[cell], i18n::translate("Custom Colours"), is_custom);
  paint_icon(ui.painter(), custom.rect.center(), DROPPER_ICON, 20, colours.header_secondary);
  bool& is_open = state<Chooser>(app).is_picker_open;
  // A click flips the flag: open and clicked gives closed, closed and clicked gives open, and no
  // click keeps it. A disabled step forces it closed, as when the tag is switched off.
  is_open = ui.enabled() && is_open != custom.clicked();
  if (is_open) draw_custom_colours(app, ui.ctx(), custom.rect, badge, edited.colours);
}

// For the tab, which calls it when saving and names it in its page entry; Chooser itself is
// private to this source.
void close_custom_colours(App& app) {
  state<Chooser>(app).is_picker_open = false;
}

void draw_tag_step_title(Ui& ui, const Caption& title) {
  ui.space(36);
  label(ui, title, fonts::medium(16), palette::current().header_primary);
  name_next(ui, title.shown());
  ui.space(8);
}

}
