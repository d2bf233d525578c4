#include "app/messages/history.h"

#include <algorithm>
#include <chrono>
#include <unordered_map>
#include <unordered_set>

#include "app/account/session.h"
#include "app/frame.h"
#include "app/keyboard.h"
#include "app/messages/chat_orders.h"
#include "app/messages/chat_sight.h"
#include "app/messages/read_marks.h"
#include "app/navigation.h"
#include "app/toasts.h"
#include "backend/commands/messages.h"
#include "backend/link.h"
#include "local/message_cache.h"
#include "store/channels.h"
#include "store/message_rights.h"
#include "store/messages.h"
#include "store/permissions.h"
#include "store/read_states.h"
#include "store/users.h"
#include "text/format/service_labels.h"
#include "toolkit/context.h"

namespace app {
namespace {

using discord::model::PageQuestion, std::chrono::steady_clock;

constexpr size_t ENOUGH_OF_TODAY = 200;

struct Pause {
  std::chrono::seconds length{};
  steady_clock::time_point end;
};

// Before a page that couldn't be read is asked for again, by channel. Opening the channel anew ends the pause.
struct Pauses {
  std::unordered_map<Snowflake, Pause> by_channel;
  static constexpr auto lives = Lives::Channel;
};

// Channels whose mentions can only be counted once their lists are loaded, whatever channel is open.
struct ListsForBadges {
  std::unordered_set<Snowflake> channels;
};

bool is_pausing(App& app, Snowflake channel) {
  const auto& pauses = app.state<Pauses>().by_channel;
  const auto pause = pauses.find(channel);
  if (store::history(app.store(), channel)->load_error.empty() || pause == pauses.end()) return false;
  const std::chrono::duration<double> rest = pause->second.end - steady_clock::now();
  if (rest.count() > 0) app.ctx().request_redraw_after(rest.count());
  return rest.count() > 0;
}

// Shows the messages of the last run until the service has answered.
void show_cached(App& app, Snowflake channel) {
  const auto& session = app.state<Session>();
  if (session.demo || !session.account) return;
  auto messages = message_cache::load(*session.account, channel);
  if (!messages.empty()) store::show_cached_messages(app.store(), channel, std::move(messages));
}

// Whether a message that isn't there may still be loaded.
bool can_come(const store::HistoryState& history, Snowflake message) {
  return !history.is_live() || !(history.covers(message) || history.hides_older);
}

// Finds the first unread message. The last one that was read may have been deleted.
void look_behind_read(const store::Store& store, const store::HistoryState& history, ListOrders& orders) {
  if (can_come(history, *orders.jump)) return;
  const auto unread = std::ranges::find_if(history.messages, [&](const store::Message& message) {
    return message.id > *orders.jump && !store::is_me(store, message.author.id);
  });
  const bool may_be_in_gap = history.has_gap() && *orders.jump <= history.place_end;
  if (may_be_in_gap && (unread == history.messages.end() || unread->id > history.place_end))
    return (void)(orders.jump = Snowflake{history.place_end.value + 1});  // what follows there is loaded first
  if (unread != history.messages.end()) orders.jump = unread->id;
  orders.jump_leads_behind = false;
}

// The user stays where they are.
void give_up_jump(App& app, Snowflake channel) {
  cancel_jump(app);
  store::set_reading_place(app.store(), channel, app.state<ListOrders>().read_before_jump);
  toast(app, "Couldn't find that message (it may have been deleted).");
}

void go_on_jumping(App& app, Snowflake channel) {
  auto& orders = app.state<ListOrders>();
  const store::HistoryState* history = store::history(app.store(), channel);
  if (!orders.jump || !history) return;
  if (orders.jump_leads_behind) look_behind_read(app.store(), *history, orders);
  const bool is_there = std::ranges::binary_search(history->messages, *orders.jump, {}, &store::Message::id);
  if (!is_there && !can_come(*history, *orders.jump)) return give_up_jump(app, channel);
  store::set_reading_place(app.store(), channel, *orders.jump);  // the list loads what is around it
  // After a jump by keyboard, the focus goes to the message, not to the message box.
  if (is_there && orders.jump_by_keys == now(app).actions) app.state<ComposerOrders>().focus = false;
}

void begin_jump(App& app, Snowflake channel, Snowflake message, bool leads_behind) {
  reveal_chat(app);
  store::clear_load_error(app.store(), channel);  // a jump doesn't wait for the end of a pause
  load_messages(app, channel);
  auto& orders = app.state<ListOrders>();
  if (!orders.jump) orders.read_before_jump = store::history(app.store(), channel)->reads_at;
  orders.jump = message;
  orders.jump_leads_behind = leads_behind;
  orders.jump_by_keys = leads_by_keys(app) ? std::optional(now(app).actions) : std::nullopt;
  go_on_jumping(app, channel);
  app.ctx().request_redraw();
}

}

void load_messages(App& app, Snowflake channel) {
  constexpr std::chrono::hours FILES_LAST{12};  // their addresses expire after a day
  store::touch_channel_messages(app.store(), channel);
  const store::HistoryState* history = store::history(app.store(), channel);
  if (history->is_live() && store::Clock::now() - history->read_at > FILES_LAST) store::read_anew(app.store(), channel);
  if (history->loading() || is_pausing(app, channel)) return;
  const bool is_connected = app.state<Session>().connection == Connection::Connected;
  if (history->loaded() && !store::can_view_channel(app.store(), channel)) return;  // until the right is back
  if (history->from_cache() && !is_connected) return;
  if (!history->loaded()) show_cached(app, channel);
  if (!history->is_live())
    return send_command(app.link(), commands::FetchMessages{channel, store::ask_for_newest(app.store(), channel)});
  if (!history->load_error.empty()) load_further(app, channel, history->has_gap());
}

void load_for_badge(App& app, Snowflake channel) {
  load_messages(app, channel);  // of a closed conversation, too
  app.state<ListsForBadges>().channels.insert(channel);
}

Snowflake newest_message(const store::HistoryState& history) {
  const auto newest = std::ranges::find_if(history.messages.rbegin(), history.messages.rend(), store::is_live);
  return newest == history.messages.rend() ? Snowflake{} : newest->id;
}

void load_further(App& app, Snowflake channel, bool fills_gap) {
  store::Store& store = app.store();
  const store::HistoryState* history = store::history(store, channel);
  if (!history || !history->is_live() || history->loading()) return;
  if (fills_gap && !history->has_gap() && !history->lacks_place()) return;  // the user has gone elsewhere meanwhile
  const PageQuestion question = history->lacks_place() ? store::ask_for_place(store, channel)
                                : fills_gap            ? store::ask_to_fill_gap(store, channel)
                                                       : store::ask_for_older(store, channel);
  send_command(app.link(), commands::FetchMessages{channel, question});
}

void jump_to_message(App& app, Snowflake channel, Snowflake message) {
  begin_jump(app, channel, message, false);
}

void jump_to_unread(App& app) {
  const auto channel = place(app).channel;
  auto& marker = app.state<UnreadMarker>();
  if (!channel || !marker.shown || !marker.read_to) return;
  marker.shown = false;
  const Snowflake before_first{channel->value - 1};  // no message is older than its channel
  begin_jump(app, *channel, std::max(*marker.read_to, before_first), true);
}

void cancel_jump(App& app) {
  app.state<ListOrders>().jump.reset();
}

void check_jump(App& app, Snowflake channel, const PageQuestion& question, const std::vector<store::Message>& page) {
  const auto& orders = app.state<ListOrders>();
  const store::HistoryState* history = store::history(app.store(), channel);
  const bool is_its_page = place(app).channel == channel && orders.jump && question.around == orders.jump;
  if (!history || !is_its_page || orders.jump_leads_behind) return;
  const auto is_in = [&](const auto& messages) {
    return std::ranges::count(messages, *orders.jump, &store::Message::id);
  };
  if (!is_in(page) && !is_in(history->logged)) give_up_jump(app, channel);
}

void history_arrived(App& app, Snowflake channel) {
  if (place(app).channel == channel) go_on_jumping(app, channel);
  // Loads all of today, so that a user who looks through the day needn't wait at the list's beginning.
  const store::HistoryState* history = store::history(app.store(), channel);
  if (!history || !history->has_more || history->place_end.value || !history->load_error.empty()) return;
  const auto& messages = history->messages;
  if (messages.size() < ENOUGH_OF_TODAY && !messages.empty() && messages[0].id >= store::local_midnight_snowflake())
    load_further(app, channel, false);
}

void history_failed(App& app, Snowflake channel, const PageQuestion& question, const std::string& error) {
  constexpr std::chrono::seconds FIRST_PAUSE{2}, LONGEST_PAUSE{60};
  const store::HistoryState* before = store::history(app.store(), channel);
  const bool has_failed_before = before && !before->load_error.empty();
  const bool is_connected = app.state<Session>().connection == Connection::Connected;
  // Messages from the last run stay until the service is back.
  const bool can_wait = before && before->from_cache() && !is_connected;
  store::history_failed(app.store(), channel, question, can_wait ? "" : error);
  if (store::history(app.store(), channel)->load_error.empty()) return;  // or nobody waited for it any more

  Pause& pause = app.state<Pauses>().by_channel[channel];
  pause.length = has_failed_before ? std::clamp(2 * pause.length, FIRST_PAUSE, LONGEST_PAUSE) : FIRST_PAUSE;
  pause.end = steady_clock::now() + pause.length;
  // Without a connection the user's panel says why, and the page comes by itself.
  if (!has_failed_before && is_connected && place(app).channel == channel)
    toast_error(app, i18n::translate_format("Couldn't load messages: {e}", {{"e", format::cause(error)}}));
}

void load_open_channel(App& app, toolkit::Context&) {
  const auto channel = place(app).channel;
  const store::Channel* record = channel ? store::channel(app.store(), *channel) : nullptr;
  if (record && holds_messages(record->type)) {
    load_messages(app, *channel);
    if (!is_pausing(app, *channel)) go_on_jumping(app, *channel);  // its page may have been lost
  }
  auto& awaited = app.state<ListsForBadges>().channels;
  std::erase_if(awaited, [&](Snowflake id) {
    const store::HistoryState* list = store::history(app.store(), id);
    return !list || list->is_live() || !store::channel_mention_count(app.store(), id);
  });
  for (const Snowflake id : awaited) load_messages(app, id);
}

}
