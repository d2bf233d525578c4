#include "ui/chat/search_results.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include <fmt/format.h>

#include "app/messages/chat_sight.h"
#include "app/messages/message_actions.h"
#include "app/settings/plugin_effects.h"
#include "store/channels.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "toolkit/rows.h"
#include "ui/chat/message/preview_rows.h"
#include "ui/chat/message/spoken_message.h"
#include "ui/search/search_bar.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/load_placeholder.h"
#include "ui/widgets/open_layers.h"

namespace ui::chat {
namespace {

using search::Search;
using Hits = app::Loaded<search::Hits>;

struct Told {
  uint32_t search = 0;  // the last search whose result a screen reader has said
};

Id jump_id(const Message& hit) {
  return Id::of("search_hit", hit.id);
}

auto shown_hits(App& app, const Hits& hits) {
  return std::views::filter(hits->found.messages,
                            [&app](const Message& hit) { return !app::hides_messages_of(app, hit.author.id); });
}

std::string title(const Hits& hits) {
  if (hits.error) return std::string(i18n::translate("Search failed"));
  if (!hits) return std::string(i18n::translate("Searching…"));
  const auto& [total, messages] = hits->found;
  return i18n::translate_format("{total} Results",
                                {{"total", total - std::min(total, hits->listed - messages.size())}});
}

void draw_header(App& app, Ui& ui, const Search& search, const Hits& hits) {
  const auto& colours = palette::current();
  const Rect band = ui.allocate({ui.available_width(), 48}).rect;
  const Rect cross = Rect::around({band.max.x - 28, band.center().y}, {24, 24});
  const Rect heading = ui.painter().text({band.min.x + 16, band.center().y}, LEFT_CENTER, title(hits),
                                         fonts::medium(16), colours.header_primary);
  const GalleyRef query = Text(i18n::translate_format("for \"{query}\"", {{"query", search.query}}))
                              .colour(colours.text_muted)
                              .layout(ui, cross.min.x - heading.max.x - 16, true);
  ui.painter().galley({heading.max.x + 8, band.center().y - query->rect.height() / 2}, query, colours.text_muted);
  ui.painter().rect({{band.min.x, band.max.y - 1}, band.max}, {}, colours.border);
  if (close_button_at(ui, cross, Id::of("search_close"), {.tooltip = "Close", .name = "Close Search", .fill = NO_FILL})
          .clicked())
    app.later(search::close_search);
}

// In a very narrow window the panel covers the place where the message will be shown, so it closes.
void jump_to(App& app, Snowflake channel, Snowflake message) {
  if (!app::chat_in_sight(app)) search::close_search(app);
  app::go_to_channel(app, channel, message);
}

// The button is visible only under the pointer or with the focus, but it is always there, so that Tab reaches it.
Response jump_button(Ui& ui, const Rect& card, Id id) {
  const auto& colours = palette::current();
  const GalleyRef text = ui.painter().layout(i18n::translate("Jump"), fonts::bold(12), colours.text_normal);
  const Rect place = Rect::anchored({card.max.x - 8, card.min.y + 6}, {text->rect.width() + 12, 22}, RIGHT_TOP);
  const Response button = ui.interact(place, id, Sense::clicks());
  if (ui.pointer_over(card) || button.has_focus()) {
    ui.painter().rect(place, CornerRadii::same(4), colours.bg_tertiary, {1, colours.border});
    if (is_lit(button)) ui.painter().rect(place, CornerRadii::same(4), colours.bg_selected);
    ui.painter().galley(place.center() - text->rect.size() / 2, text, colours.text_normal);
  }
  return button.hand().describe(WidgetNode::Button, i18n::translate("Jump"));
}

void draw_hit(App& app, Ui& ui, const Message& hit) {
  const auto& colours = palette::current();
  std::string place;
  if (const Channel* channel = store::channel(app.store(), hit.channel_id)) {
    const std::string_view sign = channel->guild_id ? "# " : "";
    place = fmt::format("{}{}", sign, store::channel_display_name(app.store(), *channel));
    ui.label(Text(place).size(12).colour(colours.text_faint));
  }
  const Frame frame{.inner = Margin::same(12),
                    .corners = CornerRadii::same(8),
                    .fill = colours.bg_primary,
                    .line = {1, colours.border}};
  const Rect card = frame.show(ui, [&](Ui& ui) { draw_search_hit(app, ui, hit); }).rect;
  name_next(ui, {}, place);
  tell_message_with_next(app, ui, hit);
  const Response jump = jump_button(ui, card, jump_id(hit));
  if (jump.gained_focus()) ui.scroll_to({card.min - Vec2{0, 24}, card.max + Vec2{0, 12}});
  if (jump.clicked()) app.later([channel = hit.channel_id, id = hit.id](App& app) { jump_to(app, channel, id); });
  ui.space(10);
}

void draw_found(App& app, Ui& ui, const Hits& hits) {
  Rows rows(ui, {.id = Id::of("search_hits"), .name = i18n::translate("Messages")});
  for (const Message& hit : shown_hits(app, hits)) {
    rows.begin_row(jump_id(hit));
    draw_hit(app, ui, hit);
  }
}

// Escape closes the panel unless the user is writing somewhere, also from a message that they have jumped to. The
// search field handles Escape itself.
void close_on_escape(App& app, Context& ctx, const Hits& hits) {
  if (is_typing(ctx) || open_layers::any(ctx) || !ctx.input().consume(Key::Escape)) return;
  const auto focused = ctx.focused();
  if (focused && hits && std::ranges::count(hits->found.messages, *focused, jump_id)) ctx.surrender_focus(*focused);
  app.later(search::close_search);
}

void tell_title(App& app, Context& ctx, const Search& search, const Hits& hits) {
  if (!hits && !hits.error) return;
  if (std::exchange(app.state<Told>().search, search.number) != search.number) speak(ctx, title(hits));
}

// The keyboard stays in the search field, where the user may add a word. Arrow down moves it to the first result.
void follow_arrow_down(App& app, Context& ctx, const Hits& hits) {
  const bool is_writing = ctx.focused() && !search::is_field_alone(app);
  if (!hits || is_writing || open_layers::any(ctx)) return;
  auto shown = shown_hits(app, hits);
  if (!shown.empty() && ctx.input().consume(Key::ArrowDown)) ctx.request_focus(jump_id(shown.front()));
}

void draw_hits(App& app, Ui& ui, const Hits& hits) {
  ui.spacing().y = 4;
  const bool has_older = hits && !hits->found.messages.empty() && hits->found.total > hits->listed;
  const bool is_indexing = hits.error && hits.error->text == STILL_INDEXING;
  if (!hits && !hits.error) {
    ui.space(30);
    ui.centered_column([](Ui& ui) { ui.spinner(); });
  } else if (not_loaded(ui, hits, {.failure = is_indexing ? STILL_INDEXING : "{e}"})) {
    if (hits.again && *hits.again) app.state<Told>() = {};
  } else if (!has_older && shown_hits(app, hits).empty()) {
    label(ui, "No results. Try a different search.", fonts::plain(14), palette::current().text_muted);
  } else {
    draw_found(app, ui, hits);
    if (has_older && text_link(ui, "Load more").clicked()) app.later(search::load_older_hits);
  }
}

}

void draw_search_results(App& app, Ui& ui, const Search& search) {
  ui.spacing().y = 0;
  const Hits hits = search::load_hits(app, search);
  search::take_words(app, ui.max_rect());
  close_on_escape(app, ui.ctx(), hits);
  tell_title(app, ui.ctx(), search, hits);
  follow_arrow_down(app, ui.ctx(), hits);
  draw_header(app, ui, search, hits);
  ScrollArea{.id = Id::of("search_hits", search.number), .shrink_y = false}.show(
      ui, [&](Ui& ui) { Frame{.inner = Margin::same(12)}.show(ui, [&](Ui& ui) { draw_hits(app, ui, hits); }); });
}

}
