/*
 * Holds the window that shows the emoji, GIF or sticker page, and decides which of them is drawn.
 * A channel in Picker means that it is open. toggle_picker opens, switches or closes it, with
 * open_tab and leave_tab telling the pages that keep state of their own. draw_picker places the
 * window anew in each pass and puts off closing and changes of tab until the drawing is done,
 * since the page is drawn from a reference to that state.
 */
#include "ui/expression/picker.h"

#include <algorithm>
#include <optional>

#include "app/messages/chat_orders.h"
#include "app/messages/outgoing_emoji.h"
#include "app/settings/expression_settings.h"
#include "toolkit/groups.h"
#include "ui/expression/emoji_picker.h"
#include "ui/expression/emoji_sections.h"
#include "ui/expression/frequent_emoji.h"
#include "ui/expression/gif_picker.h"
#include "ui/expression/sections.h"
#include "ui/expression/sticker_picker.h"
#include "ui/widgets/popout.h"
#include "ui/widgets/tabs.h"

namespace ui::expression {
namespace {

constexpr float TO_EDGE = 16, TABS_HEIGHT = 30, SEARCH_TOP = 58;

struct Picker {
  std::optional<Snowflake> channel;  // none: closed
  Tab tab{};
  uint64_t turned = 0;  // the pass in which this tab was opened
  // Kept when the tab changes within a channel, and replaced with the rest when the picker closes
  // or moves to another channel.
  EmojiPicker emoji;
  static constexpr auto lives = app::Lives::Channel;
};

// GIFs and stickers have no tab: their own buttons beside the message box open them.
struct TabButton {
  Tab tab;
  const char* name;
};
constexpr TabButton TABS[] = {{Tab::Emoji, "Emoji"}};

void open_tab(App& app, Tab tab) {
  auto& picker = app.state<Picker>();
  picker.tab = tab;
  picker.turned = app.ctx().frame_nr();
  app::refresh_expression_settings(app);
  // The channel has to be set before a tab is opened, as it is dereferenced here.
  if (tab == Tab::Gifs) open_gifs(app, *picker.channel);
  if (tab == Tab::Stickers) open_stickers(app);
}

// Reads the tab that is being left, so it has to run before the tab is changed or the state is
// cleared.
void leave_tab(App& app) {
  if (app.state<Picker>().tab == Tab::Gifs) close_gifs(app);
}

std::optional<Tab> draw_tabs(Ui& ui, const Rect& row, Tab current) {
  TabLook look = pill_tabs();
  look.height = row.height();
  std::optional<Tab> clicked;
  ui.child({.rect = row, .layout = Layout::row()}, [&](Ui& ui) {
    ui.spacing().x = look.gap;
    // A click on the current tab is dropped, because draw_picker passes clicks on to
    // toggle_picker, which would take it as a wish to close.
    for (const auto& [each, name] : TABS)
      if (tab(ui, name, each == current, look).clicked() && each != current) clicked = each;
  });
  return clicked;
}

// The emoji goes to the cursor of the message box.
void insert_emoji(App& app, const PickedEmoji& picked) {
  // An emoji with an id isn't a standard one and stays out of the list of recent ones.
  if (!picked.emoji.id) note_emoji_used(app, picked.emoji.name);
  app.later([picked](App& app) {
    auto& orders = app.state<app::ComposerOrders>();
    // Appended rather than assigned, so several picks add up if the message box hasn't taken the
    // earlier ones yet. With keep_open the focus is left where it is for the next pick.
    orders.insert += app::emoji_text(picked.emoji);
    orders.focus = !picked.keep_open;
    if (!picked.keep_open) close_picker(app);
  });
}

void draw_tab(App& app, Ui& ui, const Rect& window, Picker& picker) {
  Places places = places_within(window, SEARCH_TOP, picker.tab != Tab::Gifs);
  places.takes_focus = ui.ctx().frame_nr() <= picker.turned + 2;
  draw_line_below_search(ui, places);
  name_layer(ui, WidgetDetails::Dialog,
             picker.tab == Tab::Gifs ? "GIF" : i18n::translate(picker.tab == Tab::Stickers ? "Stickers" : "Emoji"));
  switch (picker.tab) {
  case Tab::Gifs:
    return draw_gifs(app, ui, places);
  case Tab::Stickers:
    return draw_stickers(app, ui, places, *picker.channel);
  case Tab::Emoji:
    const EmojiPickerLook look{.id = "expression", .hint = "Find the perfect emoji", .channel = picker.channel};
    if (const auto picked = draw_emoji_picker(app, ui, places, look, picker.emoji)) insert_emoji(app, *picked);
  }
}

// The picker's window ends at the right where the message box ends.
Rect window_above(const Rect& message_box, const Rect& screen) {
  constexpr float WIDEST = 498, LOWEST = 280, HIGHEST = 486, ABOVE_BOX = 8;
  const Vec2 anchor{message_box.max.x, message_box.min.y};
  // The height fills the room above the message box: with the screen starting at 0, a box at 400
  // gives 384, one at 700 gives 486 and one at 200 gives 280. On a low screen the lower bound
  // shrinks too, and it never exceeds HIGHEST, as std::clamp requires.
  const Vec2 size{std::min(screen.width() - TO_EDGE, WIDEST),
                  std::clamp(anchor.y - screen.min.y - TO_EDGE, std::min(LOWEST, screen.height() - TO_EDGE), HIGHEST)};
  return Rect::anchored(anchor - Vec2{0, ABOVE_BOX}, size, RIGHT_BOTTOM);
}

}

void toggle_picker(App& app, Snowflake channel, Tab tab) {
  auto& picker = app.state<Picker>();
  if (picker.channel == channel && picker.tab == tab) return close_picker(app);
  // Within the same channel only the page changes. Another channel starts with a fresh Picker.
  if (picker.channel == channel)
    leave_tab(app);
  else
    picker = {.channel = channel};
  open_tab(app, tab);
}

void close_picker(App& app) {
  if (!app.state<Picker>().channel) return;
  // Comes before the reset, since the tab to leave is read from the state that the next line
  // clears.
  leave_tab(app);
  app.state<Picker>() = {};
  forget_emoji_sections(app);
}

bool is_picker_open(App& app, Tab tab) {
  const auto& picker = app.state<Picker>();
  // The tab alone proves nothing: a closed Picker holds the zero value of Tab, which is Gifs.
  return picker.channel && picker.tab == tab;
}

void draw_picker(App& app, Context& ctx) {
  auto& picker = app.state<Picker>();
  if (!picker.channel) return;
  const auto& anchor = app.state<PickerAnchor>();
  const Rect window = window_above(anchor.message_box, ctx.screen_rect());
  const popout::Popout place{.id = "expression_picker",
                             .at = window.min,
                             .opener = anchor.buttons,
                             .width = window.width(),
                             .frame = picker_frame()};
  // Filled while the window is drawn and acted on after it, with the channel and tab copied into
  // the order.
  std::optional<Tab> clicked;
  const bool open = popout::show(ctx, place, [&](Ui& ui) {
    const Rect rect = ui.allocate(window.size()).rect;
    const Vec2 tabs = rect.min + Vec2{TO_EDGE, TO_EDGE};
    clicked = draw_tabs(ui, Rect::from_size(tabs, {rect.width() - 2 * TO_EDGE, TABS_HEIGHT}), picker.tab);
    draw_tab(app, ui, rect, picker);
  });
  if (clicked) app.later([channel = *picker.channel, tab = *clicked](App& app) { toggle_picker(app, channel, tab); });
  if (!open) app.later(close_picker);
}

}
