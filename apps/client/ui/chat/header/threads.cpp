/*
 * Lists a channel's active threads in a popout below its toolbar button. A single state holds the
 * channel and the button's rect: toggle sets or clears both, and draw works from them until the
 * popout closes. The threads are read from the store each time the list is drawn, so no copy is
 * kept here that could become stale. Opening or creating a thread is put off with app.later until
 * the drawing is over.
 */
#include "ui/chat/header/threads.h"

#include <optional>

#include "app/navigation.h"
#include "local/prefs/applied.h"
#include "store/active_threads.h"
#include "store/channels.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/chat/new_thread_panel.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/popout.h"

namespace ui::chat::threads {
namespace {

constexpr float WIDTH = 440;

struct ThreadsPopout {
  std::optional<Snowflake> channel;
  // The button's place at the time of the click. Only toggle sets it, so an open popout stays
  // where it is if the header changes.
  Rect button;
  static constexpr auto lives = app::Lives::Channel;
};

void draw_title(App& app, Ui& ui, Snowflake channel) {
  const auto& colours = palette::current();
  const Response line = Frame{.inner = Margin::xy(16, 12)}.show(ui, [&](Ui& ui) {
    ui.row([&](Ui& ui) {
      paint_icon(ui.painter(), ui.allocate({16, 28}).rect.center(), icons::THREADS, 16, colours.interactive_normal);
      label(ui, "Threads", fonts::bold(16), colours.header_primary);
      ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
        // Leaves only this innermost function; the rest of the title is still drawn.
        if (!button(ui, "Create", {.min_size = {64, 28}}).clicked()) return;
        app.later([=](App& app) { chat::new_thread::open(app, channel); });
        popout::close(ui);
      });
    });
  });
  const float y = line.rect.max.y - 0.5f;
  ui.painter().segment({line.rect.min.x, y}, {line.rect.max.x, y}, {1, colours.border});
}

void draw_nothing(Ui& ui) {
  const auto& colours = palette::current();
  ui.space(24);
  ui.centered_column([&](Ui& ui) {
    label(ui, "There are no active threads.", fonts::bold(16), colours.header_primary);
    ui.space(4);
    label(ui, "Stay focused on a conversation with a thread: a temporary text channel.", fonts::plain(14),
          colours.text_muted);
  });
  ui.space(24);
}

void draw_thread(App& app, Ui& ui, Snowflake thread) {
  const auto& colours = palette::current();
  // Each step of the density adds 6: the values 0, 1 and 2 give 38, 44 and 50.
  const float height = 38 + 6 * float(prefs::applied().appearance.ui_density);
  const std::string_view name = store::channel_name(app.store(), thread);
  const Response row = list_row(ui, {.name = name,
                                     .id = Id::of("thread_entry", thread),
                                     .height = height,
                                     .radius = 7,
                                     .inset = {1, 1},
                                     .fill = Shades{colours.bg_primary, colours.bg_hover},
                                     .line = {1, colours.border}});
  const float y = row.rect.center().y;
  paint_icon(ui.painter(), {row.rect.min.x + 22, y}, icons::THREAD, 20, colours.text_faint);
  // The name starts 42 from the left and may use the width less 54, which keeps 12 free on the
  // right. In a row 400 wide it runs from 42 to 388 at most.
  paint_line(ui, {row.rect.min.x + 42, y}, name, fonts::medium(16), colours.header_primary, row.rect.width() - 54);
  if (row.clicked()) app.later([=](App& app) { app::open_channel(app, thread); });
  ui.space(8);
}

void draw_threads(App& app, Ui& ui, Snowflake channel) {
  const auto threads = store::active_threads_of(app.store(), channel);
  if (threads.empty()) return draw_nothing(ui);
  // Picks a whole sentence for one or for several and fills in the number only after translation,
  // so that a translation can put it where its language needs it.
  const char* const text = threads.size() == 1 ? "{n} Active Thread" : "{n} Active Threads";
  label(ui, i18n::translate_format(text, {{"n", threads.size()}}), fonts::plain(12), palette::current().text_muted);
  ui.space(6);
  for (const Channel* thread : threads) draw_thread(app, ui, thread->id);
}

}

void toggle(App& app, Snowflake channel, const Rect& button) {
  auto& popout = app.state<ThreadsPopout>();
  // An open popout is closed whatever channel and button are passed; it doesn't move over to
  // another channel.
  popout = popout.channel ? ThreadsPopout{} : ThreadsPopout{channel, button};
}

bool is_open(App& app) {
  return app.state<ThreadsPopout>().channel.has_value();
}

void draw(App& app, Context& ctx) {
  constexpr float MOST_HEIGHT = 420;
  auto& popout = app.state<ThreadsPopout>();
  if (!popout.channel) return;
  // The right edges are aligned: a button that ends at x 900 gets a popout from 460 to 900, 8
  // below it.
  const popout::Popout place{.id = "threads_popout",
                             .at = {popout.button.max.x - WIDTH, popout.button.max.y + 8},
                             .opener = popout.button,
                             .width = WIDTH};
  const bool open = popout::show(ctx, place, [&](Ui& ui) {
    ui.spacing().y = 0;
    draw_title(app, ui, *popout.channel);
    ScrollArea{.max_size = {WIDTH, MOST_HEIGHT}}.show(ui, [&](Ui& ui) {
      Frame{.inner = Margin::same(12)}.show(ui, [&](Ui& ui) { draw_threads(app, ui, *popout.channel); });
    });
  });
  // Resets the shared state through the reference, so that is_open and the lit button follow.
  // Inside show this would be too early, as the title and the list still read the channel.
  if (!open) popout = {};
}

}
