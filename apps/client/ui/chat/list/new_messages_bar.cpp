#include "ui/chat/list/new_messages_bar.h"

#include <algorithm>
#include <utility>

#include "app/messages/chat_sight.h"
#include "app/messages/history.h"
#include "app/messages/read_marks.h"
#include "app/settings/plugin_effects.h"
#include "store/users.h"
#include "style/accent.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "text/format/local_time.h"
#include "text/format/time_texts.h"
#include "toolkit/groups.h"
#include "ui/widgets/emoji_text.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/shades.h"

namespace ui::chat {
namespace {

constexpr float HEIGHT = 34, TEXT_SIZE = 13.33f;
constexpr Colour BUTTON_HOVERED{25, 24, 23, 41};

struct NewMessages {
  size_t count = 0;
  bool are_more = false;  // there are more, older than what is loaded
  Snowflake since;
};

// Whether a screen reader has said the bar's text: it does so once, when the channel is opened.
struct Told {
  bool is_told = false;
  static constexpr auto lives = app::Lives::Channel;
};

NewMessages count_new(App& app, Snowflake channel, const store::HistoryState& history,
                      const app::UnreadMarker& marker) {
  NewMessages found{.since = std::max(*marker.read_to, channel)};  // none is older than the channel
  const auto& messages = history.messages;
  const auto first = std::ranges::upper_bound(messages, *marker.read_to, {}, &Message::id);
  const auto end = marker.missed_to
                       ? std::ranges::upper_bound(first, messages.end(), *marker.missed_to, {}, &Message::id)
                       : messages.end();
  found.are_more = history.is_live() && !history.hides_older && !history.has_all_after(*marker.read_to);
  for (const Message& message : std::ranges::subrange(first, end)) {
    if (!counts_as_new(app, message)) continue;
    if (found.count++ == 0 && !found.are_more) found.since = message.id;
  }
  return found;
}

std::string bar_text(const NewMessages& found) {
  const int64_t since = created_ms(found.since);
  const std::string date = format::date(since, format::DateLength::Long);
  std::string time = format::time_of_day(format::timestamp_of(since));
  if (date != format::date(format::now_ms(), format::DateLength::Long))
    time = i18n::translate_format("{time} on {date}", {{"time", time}, {"date", date}});
  const char* sentence = found.are_more     ? "{count}+ new messages since {time}"
                         : found.count == 1 ? "1 new message since {time}"
                                            : "{count} new messages since {time}";
  return i18n::translate_format(sentence, {{"count", found.count}, {"time", time}});
}

void draw_bar(App& app, Ui& ui, Snowflake channel, const Rect& bar, std::string_view text) {
  ui.allocate_rect(bar);
  const GalleyRef caption =
      ui.painter().layout(i18n::translate("Mark As Read"), fonts::bold(TEXT_SIZE), palette::WHITE);
  const float width = caption->rect.width() + 40, middle = bar.center().y, right = bar.max.x - 17;
  const Rect button = Rect::from_size({right - width, middle - 13}, {width, 26});
  const Response read = ui.interact(button, Id::of("mark_read", channel), Sense::clicks());
  const Rect rest{{bar.min.x + 17, bar.min.y + 1}, {button.min.x, bar.max.y - 1}};
  const Response jump = ui.interact(rest, Id::of("jump_to_new", channel), Sense::clicks());

  const CornerRadii corners = CornerRadii::same(8);
  const bool pressed = read.down() || jump.down();
  const Vec2 shift{0, pressed ? 1.f : 0.f};
  if (!pressed) {
    ui.painter().rect(bar.moved({0, 2}), corners, palette::black(10));
    ui.painter().rect(bar.moved({0, 1}), corners, palette::black(51));
  }
  ui.painter().rect(bar, corners, palette::ACCENT);
  ui.painter().rect(bar.grown(-1), CornerRadii::same(7), {}, {1, palette::faint(31)});
  if (is_lit(read)) ui.painter().rect(button.moved(shift), corners, BUTTON_HOVERED);
  ui.painter().galley(Vec2{button.min.x + 8, middle - caption->rect.height() / 2} + shift, caption, palette::WHITE);
  paint_icon(ui.painter(), Vec2{button.max.x - 16, middle} + shift, icons::CHECK, 16, palette::WHITE);
  paint_line(ui, Vec2{bar.min.x + 21, middle} + shift, text, fonts::medium(TEXT_SIZE), palette::WHITE,
             std::max(rest.width() - 12, 0.f));

  if (jump.hand().describe(WidgetNode::Button, text).clicked()) app.later(app::jump_to_unread);
  if (read.hand().describe(WidgetNode::Button, i18n::translate("Mark As Read")).clicked())
    app.later([=](App& app) { app::mark_channel_read(app, channel); });
}

LayerId layer_of_bar(Snowflake channel) {
  return {Order::Middle, Id::of("new_messages_bar", channel)};
}

}

bool counts_as_new(App& app, const Message& message) {
  return !message.deleted && !store::is_me(app.store(), message.author.id) &&
         !app::hides_messages_of(app, message.author.id);
}

void draw_new_messages_bar(App& app, Ui& ui, Snowflake channel, const store::HistoryState& history, const Rect& list) {
  const auto& marker = app.state<app::UnreadMarker>();
  if (!marker.shown || !marker.read_to || history.messages.empty()) return;
  const NewMessages found = count_new(app, channel, history, marker);
  if (found.count == 0) return;
  const Rect bar{{list.min.x + 8, list.min.y}, {list.max.x - 16, list.min.y + HEIGHT}};
  const Area area{.id = layer_of_bar(channel).id, .pos = bar.min};
  const std::string text = bar_text(found);
  const bool is_in_sight = app::chat_in_sight(app) == channel;
  if (is_in_sight && !std::exchange(app.state<Told>().is_told, true)) speak(ui.ctx(), text);
  area.show(ui.ctx(), [&](Ui& ui) { draw_bar(app, ui, channel, bar, text); });
}

std::optional<Rect> new_messages_bar(const Context& ctx, Snowflake channel) {
  const LayerId layer = layer_of_bar(channel);
  return ctx.layer_visible(layer, true, false) ? ctx.area_rect(layer.id) : std::nullopt;
}

}
