#include "ui/search/search_bar.h"

#include <algorithm>
#include <map>

#include "app/member_requests.h"
#include "app/navigation.h"
#include "base/text/characters.h"
#include "store/channels.h"
#include "store/guilds.h"
#include "store/names.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/groups.h"
#include "toolkit/keyboard.h"
#include "ui/search/search.h"
#include "ui/search/suggestions.h"
#include "ui/widgets/avatar.h"
#include "ui/widgets/fitted_caption.h"
#include "ui/widgets/focus_at_end.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/list_rows.h"
#include "ui/widgets/popout.h"

namespace ui::search {
namespace {

struct OpenList {
  bool with_more_filters = false;
  std::optional<size_t> highlight;
  bool is_walked = false;  // the arrow keys have moved the highlight in this pass
  size_t count = 0;
  std::optional<Rect> rect;  // none: nothing to suggest
};

struct Bar {
  Id field;
  std::string query;
  std::optional<OpenList> list;
  bool is_written_in = false;
  bool list_waits = false;  // the list opens when the user clicks the field or types in it
};

struct Bars {
  std::map<Snowflake, Bar> by_place;  // by server or conversation
};

Bar& bar_of(App& app, const Channel& channel) {
  const Snowflake place = channel.guild_id.value_or(channel.id);
  Bar& bar = app.state<Bars>().by_place[place];
  bar.field = Id::of("channel_search", place);
  return bar;
}

Bar* bar_in_sight(App& app) {
  const Channel* channel = store::channel(app.store(), app::place(app).channel.value_or(Snowflake{}));
  const bool has_none = !channel || channel->type == ChannelType::Voice || channel->type == ChannelType::Stage;
  return has_none ? nullptr : &bar_of(app, *channel);
}

std::string_view place_name(const store::Store& store, const Channel& channel) {
  if (const Guild* guild = channel.guild_id ? store::guild(store, *channel.guild_id) : nullptr) return guild->name;
  if (channel.type == ChannelType::Dm && !channel.recipients.empty()) return channel.recipients[0].username;
  return store::channel_display_name(store, channel);
}

// Returns the field's frame. In a narrow header the field leaves room for the buttons and the title, until the user
// writes in it. Its width doesn't change during a click.
Rect draw_field(Ui& ui, Bar& bar, std::string_view place, bool has_call_buttons) {
  constexpr float WIDEST = 244, TO_WRITE_IN = 160, NARROWEST = 72, FOR_OTHERS = 300, WITH_CALLS = 380;
  const auto& colours = palette::current();
  if (!pointer_busy(ui.input())) bar.is_written_in = ui.ctx().has_focus(bar.field) && !bar.list_waits;
  const float least = bar.is_written_in ? TO_WRITE_IN : NARROWEST;
  const float others = has_call_buttons ? WITH_CALLS : FOR_OTHERS;
  const Rect frame = ui.allocate({std::clamp(ui.available_width() - others, least, WIDEST), 32}).rect;
  ui.space(4);
  ui.painter().rect(frame, CornerRadii::same(8), {}, {1, palette::faint(51)});
  paint_icon(ui.painter(), {frame.max.x - 13, frame.center().y}, icons::SEARCH, 14, colours.interactive_normal);

  const Rect room{frame.min + Vec2{7, 1}, frame.max - Vec2{27, 1}};
  const std::string placeholder = i18n::translate_format("Search {place}", {{"place", place}});
  ui.child({.rect = room, .layout = Layout::row()}, [&](Ui& ui) {
    if (bar.query.empty()) {
      const GalleyRef hint =
          Text(placeholder).font(fonts::medium(14)).colour(colours.text_muted).layout(ui, room.width() - 2, true);
      ui.painter().galley({room.min.x, room.center().y - hint->rect.height() / 2}, hint, colours.text_muted);
    }
    const TextEdit field{.text = bar.query,
                         .name = placeholder,
                         .id = bar.field,
                         .width = room.width(),
                         .font = fonts::medium(14),
                         .margin = Margin::xy(0, 6)};
    field.show(ui);
  });
  return frame;
}

void paint_filter(Ui& ui, const Rect& row, const FilterRow& filter) {
  Painter painter = ui.painter().with_clip(row);
  const auto& colours = palette::current();
  paint_icon(painter, {row.min.x + 18, row.center().y}, filter.icon, 18, colours.text_muted);
  paint_fitted_caption(ui, row.min + Vec2{36, 13}, LEFT_CENTER, i18n::translate(filter.label), fonts::medium(14),
                       colours.text_normal, row.width() - 38);
  Vec2 at = row.min + Vec2{36, 31};
  if (filter.kind != Filter::Word)
    at.x = painter.text(at, LEFT_CENTER, prefix_of(filter.kind), fonts::bold(14), colours.text_muted).max.x + 4;
  const auto& [a, b, c] = filter.words;
  const std::string hint = i18n::translate_format(filter.hint, {{"a", a}, {"b", b}, {"c", c}});
  painter.text(at, LEFT_CENTER, hint, fonts::plain(14), colours.text_faint);
}

void paint_suggestion(Ui& ui, const Rect& row, const Suggestion& suggestion) {
  const auto& colours = palette::current();
  if (suggestion.filter) return paint_filter(ui, row, *suggestion.filter);
  Painter painter = ui.painter().with_clip(row);
  const auto at = [&](float x) { return Vec2{row.min.x + x, row.center().y}; };
  const FontSpec font = fonts::medium(14);
  if (suggestion.user) {
    paint_avatar(ui, Rect::around(at(20), {24, 24}), *suggestion.user);
    const Rect name = painter.text(at(40), LEFT_CENTER, suggestion.name, font, colours.text_normal);
    painter.text(at(46 + name.width()), LEFT_CENTER, suggestion.value, font, colours.text_muted);
    return;
  }
  if (suggestion.is_channel) paint_icon(painter, at(18), icons::TEXT_CHANNEL, 18, colours.text_muted);
  painter.text(at(suggestion.is_channel ? 36 : 12), LEFT_CENTER, suggestion.value, font, colours.text_normal);
}

// Returns the row that was clicked.
std::optional<size_t> draw_rows(Ui& ui, OpenList& list, const std::vector<Suggestion>& suggestions) {
  ui.spacing().y = 4;
  if (suggestions.front().filter)
    ui.painter().text(ui.allocate({ui.available_width(), 25}).rect.min + Vec2{8, 15}, LEFT_CENTER,
                      i18n::translate("Filters"), fonts::bold(12), palette::current().text_muted);
  std::optional<size_t> clicked;
  for (size_t i = 0; i < suggestions.size(); ++i) {
    const FilterRow* filter = suggestions[i].filter;
    const Response row = list_row(ui, {.name = filter ? i18n::translate(filter->label) : suggestions[i].value,
                                       .height = filter ? 44.f : 36.f,
                                       .selected = list.highlight == i,
                                       .radius = 8,
                                       .fill = Shades{},  // so that only one row looks chosen, by pointer or keys
                                       .selected_fill = palette::current().bg_hover});
    paint_suggestion(ui, row.rect, suggestions[i]);
    if (row.hovered() && ui.input().pointer.delta != Vec2{}) list.highlight = i;
    if (list.highlight == i && list.is_walked) row.scroll_to_me();
    if (list.highlight == i)
      speak_choice(ui.ctx(), row, filter ? i18n::translate(filter->label) : suggestions[i].value);
    if (row.clicked()) clicked = i;
  }
  return clicked;
}

std::optional<size_t> draw_list(Context& ctx, const Rect& field, OpenList& list,
                                const std::vector<Suggestion>& suggestions) {
  list.rect.reset();
  if (suggestions.empty()) return {};
  Frame frame = frames::menu();
  frame.inner = Margin::xy(8, 12);
  const Area area{.id = Id::of("search_suggestions"),
                  .order = Order::Foreground,
                  .pos = field.max + Vec2{-360, 8},
                  .constrain = true};
  std::optional<size_t> clicked;
  const float room = ctx.screen_rect().max.y - area.pos->y - frame.inner.top - frame.inner.bottom - 8;
  const auto rows = [&](Ui& ui) {
    ScrollArea{.id = area.id.with("rows"), .max_size = {338, room}}.show(
        ui, [&](Ui& ui) { clicked = draw_rows(ui, list, suggestions); });
  };
  list.rect = area.show(ctx, [&](Ui& ui) { frame.show(ui, rows); }).rect;
  return clicked;
}

// Returns the row that was accepted.
std::optional<size_t> take_list_keys(InputState& input, OpenList& list) {
  if (list.count == 0) return {};
  const ListKeys keys = take_search_keys(input, list.highlight.has_value());
  list.is_walked = keys.moved;
  if (keys.steps != 0) {
    const int count = int(list.count), from = list.highlight ? int(*list.highlight) : keys.steps > 0 ? -1 : 0;
    list.highlight = ((from + keys.steps) % count + count) % count;
  }
  return keys.accepted() ? std::optional(list.highlight.value_or(0)) : std::nullopt;
}

// Escape ends the search and closes its results. If there are suggestions for the next search, it closes only those.
void take_escape(App& app, Bar& bar) {
  Context& ctx = app.ctx();
  if (!ctx.has_focus(bar.field) || !ctx.input().consume(Key::Escape)) return;
  if (bar.list && bar.list->rect && shown_search(app)) {
    bar.list.reset();
    bar.list_waits = true;
  } else {
    ctx.surrender_focus(bar.field);
    app.later(close_search);
  }
}

// A press on a row takes the focus from the field, but the list must stay open until the click.
void open_or_close_list(Context& ctx, Bar& bar, const Rect& field, bool is_edited) {
  const InputState& input = ctx.input();
  if (ctx.has_focus(bar.field)) {
    const auto at = input.pointer.interact_pos;
    const bool is_pressed = pointer_busy(input) && at && field.contains(*at);
    if (is_edited || is_pressed || input.key_pressed(Key::ArrowDown)) bar.list_waits = false;
    if (!bar.list && !bar.list_waits) bar.list.emplace();
    return;
  }
  bar.list_waits = true;
  if (bar.list && (!pointer_busy(input) || pressed_outside(input, {bar.list->rect}))) bar.list.reset();
}

// For a large server we know only some of the members.
void look_up_members(App& app, const Channel& channel, const TypingContext& typing) {
  if (!channel.guild_id || (typing.kind != Filter::From && typing.kind != Filter::Mentions)) return;
  app::search_members(app, *channel.guild_id, without_leading('@', typing.partial));
}

void accept(Context& ctx, Bar& bar, const Suggestion& chosen) {
  bar.list->with_more_filters |= chosen.filter && chosen.filter->kind == Filter::Word;
  bar.list->highlight.reset();
  bar.query = completed_query(bar.query, chosen);
  focus_at_end(ctx, bar.field, bar.query);
  ctx.request_redraw();
}

// Enter takes the first suggestion, unless the query already contains it in full: then Enter searches.
void highlight_first(OpenList& list, std::string_view query, const Suggestion& first, bool is_edited) {
  const bool is_written = completed_query(query, first) == std::string(query) + ' ';
  if (is_written && is_edited) list.highlight.reset();
  if (!is_written && !list.highlight) list.highlight = 0;
}

void suggest(App& app, Bar& bar, const Channel& channel, const Rect& field, std::optional<size_t> accepted,
             bool is_edited) {
  OpenList& list = *bar.list;
  const TypingContext typing = token_at_end(bar.query);
  look_up_members(app, channel, typing);
  const auto suggestions = find_suggestions(app.store(), channel, typing, list.with_more_filters);
  list.count = suggestions.size();
  if (list.highlight >= list.count) list.highlight.reset();
  if (list.count > 0 && typing.kind != Filter::Word) highlight_first(list, bar.query, suggestions.front(), is_edited);
  if (const auto clicked = draw_list(app.ctx(), field, list, suggestions)) accepted = clicked;
  if (accepted && *accepted < list.count) accept(app.ctx(), bar, suggestions[*accepted]);
}

}

void draw_search_bar(App& app, Ui& ui, const Channel& channel) {
  Bar& bar = bar_of(app, channel);
  take_escape(app, bar);  // first, so that Escape doesn't also cancel a command or a forum post
  const bool has_focus = ui.ctx().has_focus(bar.field);
  const auto accepted = has_focus && bar.list ? take_list_keys(ui.input(), *bar.list) : std::nullopt;
  const bool is_entered = has_focus && ui.input().key_pressed(Key::Enter);
  const std::string before = bar.query;
  const Rect field = draw_field(ui, bar, place_name(app.store(), channel), !channel.guild_id);

  if (const std::string query(text::trim(bar.query)); is_entered && !query.empty()) {
    app.later([query, id = channel.id](App& app) { start_search(app, id, query); });
    // Keeps the focus here: in the message box, the next words would be sent.
    ui.ctx().request_focus(bar.field);
    bar.list.reset();
    bar.list_waits = true;
  }
  const bool is_edited = bar.query != before;
  open_or_close_list(ui.ctx(), bar, field, is_edited);
  if (!bar.list) return;
  // A highlight left over from a filter's values would make Enter insert a filter instead of searching.
  if (token_at_end(bar.query).kind != token_at_end(before).kind) bar.list->highlight.reset();
  suggest(app, bar, channel, field, accepted, is_edited);
}

void focus_search_bar(App& app) {
  Bar* bar = bar_in_sight(app);
  if (!bar) return;
  bar->list_waits = false;
  focus_to_replace(app.ctx(), bar->field, bar->query);
}

bool is_field_alone(App& app) {
  const Bar* bar = bar_in_sight(app);
  return bar && !bar->list && app.ctx().has_focus(bar->field);
}

void take_words(App& app, const Rect& results) {
  Bar* bar = bar_in_sight(app);
  if (!bar || app.ctx().has_focus(bar->field)) return;
  take_words(app.ctx(), bar->field, results);
  if (app.ctx().has_focus(bar->field)) focus_search_bar(app);
}

}
