#include "ui/chat/list/scroll_anchor.h"

#include <algorithm>
#include <cmath>

#include "app/keyboard.h"
#include "app/messages/history.h"
#include "app/messages/send_message.h"
#include "app/navigation.h"
#include "base/log.h"
#include "store/messages.h"
#include "toolkit/context.h"

namespace ui::chat {
namespace {

// The service doesn't know the user's own copies of messages that wait or have failed. They are below all others.
Snowflake place_read(const store::HistoryState& history, Snowflake message) {
  return std::min(message, app::newest_message(history));
}

bool is_in(const RowHeights& rows, Snowflake message) {
  const size_t row = rows.find(message);
  return row < rows.size() && rows.message(row) == message;
}

// Scrolls a message into the middle of the view, or its start if it is higher than the view.
void jump(App& app, ListPlace& place, const RowHeights& rows, Snowflake message, float view_height) {
  const float height = rows.height(rows.find(message));
  place.anchor.hold(message, std::min(0.f, std::round((height - view_height) / 2)));
  place.highlight = {message, app.ctx().input().time};
  place.restore.reset();
  app.state<app::StickToNewest>() = {};
}

// Goes back to a remembered place. If it isn't loaded, the messages around it are loaded first.
void restore(App& app, ListPlace& place, Snowflake channel, const store::HistoryState& history,
             const RowHeights& rows) {
  const app::Anchor wanted = *place.restore;
  const Snowflake read = place_read(history, wanted.message);
  const bool is_known = history.reads_at == read;
  if (!is_known) app.later([=](App& app) { store::set_reading_place(app.store(), channel, read); });
  const bool is_loaded = is_known && history.is_live() && !history.lacks_place();  // its message may have been deleted
  if (!is_loaded && !is_in(rows, wanted.message)) return;
  place.anchor.hold(wanted.message, wanted.offset);
  place.restore.reset();
  log::info("talverno::ui::chat", "nav: {} back at {}", channel.value, wanted.message.value);
}

}

void ScrollAnchor::hold(const RowHeights& rows, float view_top, float view_height) {
  if (rows.size() == 0) return hold_end();
  // People read about a third below the top. That line stays in place, whatever grows or disappears above it. The first
  // message is never held, since it loses its date and author line when older messages are loaded above it.
  const size_t read = rows.at(view_top + view_height / 3), row = std::max(read, std::min<size_t>(1, rows.size() - 1));
  hold(rows.message(row), view_top - rows.top(row));
}

size_t ScrollAnchor::row(const RowHeights& rows) const {
  const size_t last = rows.size() == 0 ? 0 : rows.size() - 1;
  return message_ ? std::min(rows.find(*message_), last) : last;
}

float ScrollAnchor::view_top(const RowHeights& rows) const {
  return rows.top(row(rows)) + offset_;
}

float Highlight::strength(double now) const {
  constexpr double SECONDS = 2;
  return message ? float(std::clamp(1 - (now - since) / SECONDS, 0., 1.)) : 0;
}

void follow_orders(App& app, Snowflake channel, const store::HistoryState& history, const RowHeights& rows,
                   float view_height) {
  auto& place = app.state<ListPlace>();
  auto& orders = app.state<app::ListOrders>();
  const double now = app.ctx().input().time;
  if (orders.restore) place.restore = std::exchange(orders.restore, {});
  if (orders.jump && !orders.jump_leads_behind && is_in(rows, *orders.jump)) {
    if (orders.jump_by_keys == app::now(app).actions) place.to_focus = orders.jump;
    jump(app, place, rows, *std::exchange(orders.jump, {}), view_height);
  }
  if (app.state<app::StickToNewest>().until > now) {
    place.restore.reset();
    place.anchor.hold_end();
  }
  if (place.restore && !orders.jump) restore(app, place, channel, history, rows);
  if (place.highlight.message && place.highlight.strength(now) == 0) place.highlight = {};
}

void remember_place(App& app, Snowflake channel, const store::HistoryState& history, const ScrollAnchor& anchor) {
  const auto& place = app.state<ListPlace>();
  if (place.restore || place.highlight.message || app.state<app::ListOrders>().jump || !history.loaded()) return;
  auto& places = app.state<app::ScrollAnchors>().by_channel;
  if (anchor.at_end())
    places.erase(channel);
  else
    places.insert_or_assign(channel, anchor.place());
  const Snowflake read = place_read(history, anchor.place().message);
  if (history.reads_at == read) return;
  app.later([=](App& app) { store::set_reading_place(app.store(), channel, read); });
}

}
