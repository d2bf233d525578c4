/*
 * Keeps and draws the dialog that lists the keyboard shortcuts. One flag in the app's state says
 * whether it is open; toggling, Escape and closing the popout all change it. Keys are taken from
 * the input ahead of drawing, so that what lies beneath doesn't react to them. The body is a
 * header with the arrow tiles above a scrolled list, which splits the default keybinds into
 * sections, fits columns to each section's cards, and paints them line by line.
 */
#include "ui/shortcuts/overlay.h"

#include <algorithm>
#include <numeric>
#include <span>

#include "base/text/strings.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/quick_switcher/quick_switcher.h"
#include "ui/settings/keybinds.h"
#include "ui/shortcuts/arrow_tiles.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/key_cap.h"
#include "ui/widgets/popout.h"

namespace ui::shortcuts {
namespace {

using settings::Keybind;

constexpr float GAP = 24, PADDING = 12, CAP_GAP = 3, CAP_LINE = 31;

struct Overlay {
  bool is_open = false;
};

GalleyRef lay_out_action(Ui& ui, const Keybind& bind, float width) {
  return Text(i18n::translate(bind.action))
      .size(14)
      .line_height(18)
      .colour(palette::current().text_normal)
      .layout(ui, width);
}

// Each word becomes a cap, so "CTRL /" gives two. The right edge of a painted cap decides where
// the next one starts.
void paint_combination(Painter& painter, Vec2 at, std::string_view keys) {
  for (const std::string_view key : text::words(keys)) at.x = paint_key_cap(painter, at, key).max.x + CAP_GAP;
}

float natural_width(Ui& ui, const Keybind& bind) {
  // Without a limit on the width the text stays on one line, which gives the width it needs
  // unwrapped.
  float widest = lay_out_action(ui, bind, std::numeric_limits<float>::infinity())->rect.width();
  for (const std::string_view keys : text::split(bind.keys, '|')) {
    // Starts one gap short, as n caps have n - 1 gaps: caps of 40 and 20 give -3 + 43 + 23 = 63.
    float width = -CAP_GAP;
    for (const std::string_view key : text::words(keys)) width += key_cap_width(ui.painter(), key) + CAP_GAP;
    widest = std::max(widest, width);
  }
  return std::ceil(widest) + 2 * PADDING;
}

// Columns start with equal widths, and share the remaining room until each fits its widest card.
std::vector<float> column_widths(Ui& ui, std::span<const Keybind> binds, float room) {
  constexpr float NARROWEST = 180;
  // Each column needs 180 and a gap, but the last has no gap after it, hence the one added to the
  // room: 900 gives 924 / 204, so 4 columns. There is always at least one, which shrinks if the
  // room is below 180.
  const auto count = size_t(std::max(1.f, (room + GAP) / (NARROWEST + GAP)));
  std::vector<float> widths(count, std::min(room, NARROWEST)), wanted = widths;
  for (size_t i = 0; i < binds.size(); ++i)
    wanted[i % count] = std::max(wanted[i % count], natural_width(ui, binds[i]));

  // Columns that want least are served first, so what they don't use is left for the wider ones.
  std::vector<size_t> modest_first(count);
  std::iota(modest_first.begin(), modest_first.end(), 0);
  std::ranges::sort(modest_first, {}, [&](size_t column) { return wanted[column]; });
  float left = room + GAP - float(count) * (widths[0] + GAP), sharers = float(count);
  for (const size_t column : modest_first) {
    // No column takes more than an equal share of what is left. With 108 left and wishes of 180,
    // 200, 250 and 260, the columns grow by 0, 20, 44 and 44, which uses up the room. `wanted`
    // starts out as `widths`, so growth isn't negative.
    const float growth = std::min(left / sharers--, wanted[column] - widths[column]);
    widths[column] += growth;
    left -= growth;
  }
  return widths;
}

// All cards of a line are as high as the highest of them.
void draw_line(Ui& ui, std::span<const Keybind> binds, std::span<const float> widths) {
  std::vector<GalleyRef> actions;
  float height = 0;
  for (size_t i = 0; i < binds.size(); ++i) {
    actions.push_back(lay_out_action(ui, binds[i], widths[i] - 2 * PADDING));
    const auto combinations = float(text::split(binds[i].keys, '|').size());
    // The 32 are the padding above and below, 12 each, and the 8 between the action and its keys.
    // They must agree with the offsets used for painting below.
    height = std::max(height, actions[i]->rect.height() + 32 + CAP_LINE * combinations);
  }
  Vec2 corner = ui.allocate({ui.available_width(), height + GAP}).rect.min + Vec2{GAP, 0};
  for (size_t i = 0; i < binds.size(); ++i) {
    const Rect card = Rect::from_size(corner, {widths[i], height});
    // The cards are only painted, so this gives screen readers something to find and read.
    ui.interact(card, Id::of("shortcut", binds[i].action), Sense::hover())
        .describe(WidgetNode::Other, settings::spoken_keybind(binds[i]));
    ui.painter().rect(card, CornerRadii::same(8), palette::faint(20));
    Vec2 at = corner + Vec2{PADDING, PADDING};
    ui.painter().galley(at, actions[i], palette::current().text_normal);
    at.y += actions[i]->rect.height() + 8;
    // The bar separates alternative combinations, and each gets a line of its own.
    for (const std::string_view keys : text::split(binds[i].keys, '|')) {
      paint_combination(ui.painter(), at, keys);
      at.y += CAP_LINE;
    }
    corner.x += widths[i] + GAP;
  }
}

void draw_section(Ui& ui, const char* title, std::span<const Keybind> binds) {
  const Rect head = ui.allocate({ui.available_width(), 64}).rect;
  ui.painter().text(head.min + Vec2{GAP, 36}, LEFT_CENTER, i18n::translate(title), fonts::bold(20),
                    palette::current().header_primary);
  const std::vector<float> widths = column_widths(ui, binds, head.width() - 2 * GAP);
  // The number of widths is the number of columns. The last line may hold fewer cards, and `min`
  // keeps the subspan within the section.
  for (size_t first = 0; first < binds.size(); first += widths.size())
    draw_line(ui, binds.subspan(first, std::min(widths.size(), binds.size() - first)), widths);
  ui.space(8);
}

void draw_sections(Ui& ui) {
  const std::span<const Keybind> all = settings::DEFAULT_KEYBINDS;
  for (auto title = all.begin(); title != all.end();) {
    // An entry without keys is a section's title. The search starts behind the current title,
    // which would otherwise find itself, and the list must begin with a title.
    const auto next = std::ranges::find(title + 1, all.end(), std::string_view(), &Keybind::keys);
    draw_section(ui, title->action, {title + 1, next});
    title = next;
    // Leaves before the divider is drawn, so there is none below the last section.
    if (title == all.end()) break;
    const Rect line = ui.allocate({ui.available_width(), 1}).rect;
    ui.painter().rect({line.min + Vec2{16, 0}, line.max - Vec2{16, 0}}, {}, palette::current().border);
  }
}

// Returns its height.
float draw_header(App& app, Ui& ui) {
  constexpr float MARGIN = 40, TILES = 268;
  const auto& colours = palette::current();
  // In a narrower header the tiles are left out, and the subtitle may run on up to the right
  // margin.
  const bool has_tiles = ui.available_width() >= 640;
  const GalleyRef subtitle = Text(i18n::translate("Master these to be the greatest Discord Discord Revolution player"))
                                 .size(16)
                                 .line_height(20)
                                 .colour(colours.text_normal)
                                 .layout(ui, ui.available_width() - MARGIN - (has_tiles ? TILES : MARGIN));
  // The subtitle starts at 59, so the 80 added to its height leave 21 below it.
  const Rect band = ui.allocate({ui.available_width(), subtitle->rect.height() + 80}).rect;
  const Rect title = ui.painter().text(band.min + Vec2{MARGIN, 37}, LEFT_CENTER, i18n::translate("Keyboard Combos"),
                                       fonts::plain(26), colours.header_primary);
  // Placed by the title's painted edge, so it follows however long the translation is.
  paint_combination(ui.painter(), {title.max.x + 20, band.min.y + 25}, "CTRL /");
  ui.painter().galley(band.min + Vec2{MARGIN, 59}, subtitle, colours.text_normal);
  ui.painter().rect({{band.min.x, band.max.y - 1}, band.max}, {}, palette::black(20));
  if (has_tiles) draw_arrow_tiles(app, ui, {band.max.x - TILES, band.min.y + 26});
  return band.height();
}

void draw_body(App& app, Ui& ui) {
  ui.spacing() = {};
  // The list gets what the header leaves of 80% of the window's height: 1000 with a header of 100
  // gives 700. The call also draws the header, so it must come before the list is shown.
  const float height = std::max(0.8f * ui.ctx().screen_rect().height() - draw_header(app, ui), 120.f);
  const ScrollArea list{.id = Id::of("shortcut_list"), .max_size = {1e9f, height}, .min_scrolled = {64, height}};
  list.show(ui, [&](Ui& ui) {
    if (const int pages = take_page_steps(ui.input())) ui.scroll_by({0, -float(pages) * height});
    ui.spacing() = {};
    draw_sections(ui);
  });
}

}

bool is_overlay_open(App& app) {
  return app.state<Overlay>().is_open;
}

void toggle_overlay(App& app) {
  // The overlay and the quick switcher aren't shown together, so an open switcher is closed first.
  if (quick_switcher::is_open(app)) quick_switcher::toggle(app);
  app.state<Overlay>().is_open = !is_overlay_open(app);
}

void take_overlay_keys(App& app, InputState& input) {
  if (!is_overlay_open(app)) return;
  // Escape must be looked up before the events are filtered, as the filter removes it.
  if (input.key_pressed(Key::Escape)) app.state<Overlay>() = {};
  std::erase_if(input.events, [](const Event& event) {
    const auto* press = std::get_if<event::KeyPress>(&event);
    // Plain arrows are removed so that they only light the tiles, which ask whether a key is held
    // and don't need the event. With a modifier they stay, so Alt+Left still goes back.
    return press && (press->key == Key::Escape || (is_arrow(press->key) && !press->modifiers.any()));
  });
}

void draw_overlay(App& app, Context& ctx) {
  if (!is_overlay_open(app)) return;
  const float window = ctx.screen_rect().width();
  Frame frame = frames::dialog();
  frame.fill = palette::current().bg_primary;
  // The width is 80% of the window, kept within 800 and 950 but always 32 short of the window:
  // 1100 gives 880, 2000 gives 950, and 700 gives 668.
  const popout::Popout card{.id = "keyboard_combos",
                            .side = popout::Side::Centre,
                            .width = std::min(std::clamp(0.8f * window, 800.f, 950.f), window - 32),
                            .frame = frame,
                            .dim = 170};
  // A false result means that the popout has been closed, and the flag has to follow or it would
  // open again at the next draw.
  if (!popout::show(ctx, card, [&](Ui& ui) { draw_body(app, ui); })) app.state<Overlay>() = {};
}

}
