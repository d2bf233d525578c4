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

// A jump to a message that isn't loaded yet.
struct PendingJump {
  std::optional<Snowflake> message;
  bool leads_behind = false;        // to the first one that others wrote after it
  std::optional<uint64_t> by_keys;  // a key asked for it: how often the user had acted until then
  static constexpr auto lives = Lives::Channel;
};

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

// Finds the first unread message. The last one that was read may have been deleted.
void look_behind_read(const store::Store& store, const store::HistoryState& history, PendingJump& jump) {
  const auto& messages = history.messages;
  if (history.has_more && !messages.empty() && *jump.message < messages.front().id) return;
  const auto unread = std::ranges::find_if(messages, [&](const store::Message& message) {
    return message.id > *jump.message && !store::is_me(store, message.author.id);
  });
  if (unread != messages.end()) {
    if (!history.is_unbroken_to(unread->id)) return;  // older ones may be missing before it
    jump.message = unread->id;
  }
  jump.leads_behind = false;
}

void go_on_jumping(App& app, Snowflake channel) {
  auto& jump = app.state<PendingJump>();
  const store::HistoryState* history = store::history(app.store(), channel);
  if (!jump.message || !history) return;
  if (jump.leads_behind) look_behind_read(app.store(), *history, jump);
  const bool is_in_run = history->is_unbroken_to(*jump.message);
  if (is_in_run && std::ranges::binary_search(history->messages, *jump.message, {}, &store::Message::id)) {
    auto& orders = app.state<ListOrders>();
    orders.jump_takes_focus = jump.by_keys == now(app).actions;
    if (orders.jump_takes_focus) app.state<ComposerOrders>().focus = false;  // not to the message box
    store::move_reading_place(app.store(), channel, *jump.message);
    orders.jump = std::exchange(jump, {}).message;
    app.ctx().request_redraw();
    return;
  }
  // The newest messages come first. Pages before and after others may take seconds, and the jump doesn't wait for them.
  const auto& asked = history->asked;
  const bool comes_at_once = asked && !asked->question.before && !asked->question.after;
  if (comes_at_once || !history->loaded() || history->from_cache()) return;
  const bool lies_further_back = !history->messages.empty() && *jump.message < history->messages.front().id;
  if (!is_in_run || (lies_further_back && history->has_more)) return load_messages_around(app, channel, *jump.message);
  jump = {};
  toast(app, "Couldn't find that message (it may have been deleted).");
}

void begin_jump(App& app, Snowflake channel, PendingJump jump) {
  reveal_chat(app);
  load_messages(app, channel);
  if (leads_by_keys(app)) jump.by_keys = now(app).actions;
  app.state<PendingJump>() = jump;
  go_on_jumping(app, channel);
}

}

void load_messages(App& app, Snowflake channel) {
  constexpr std::chrono::hours FILES_LAST{12};  // their addresses expire after a day
  store::touch_channel_messages(app.store(), channel);
  const store::HistoryState* history = store::history(app.store(), channel);
  const bool is_read = history->is_complete() || history->read_anew_to.value;
  if (is_read && store::Clock::now() - history->read_at > FILES_LAST) store::read_anew(app.store(), channel);
  if (history->loading() || is_pausing(app, channel)) return;
  const bool is_connected = app.state<Session>().connection == Connection::Connected;
  if (history->loaded() && !store::can_view_channel(app.store(), channel)) return;  // until the right is back
  const bool is_read_here = place(app).channel == channel && store::is_read_around_place(*history);
  if (history->is_complete() || is_read_here) {
    if (!history->load_error.empty()) load_older_messages(app, channel);
    return;
  }
  if (history->from_cache() && !is_connected) return;
  if (!history->loaded()) show_cached(app, channel);
  send_command(app.link(), commands::FetchMessages{channel, store::ask_for_missing(app.store(), channel)});
}

void load_end(App& app, Snowflake channel) {
  if (place(app).channel != channel) store::set_reading_place(app.store(), channel, {});
  load_messages(app, channel);
}

void load_for_badge(App& app, Snowflake channel) {
  load_end(app, channel);  // of a closed conversation, too
  app.state<ListsForBadges>().channels.insert(channel);
}

Snowflake newest_message(const store::HistoryState& history) {
  const auto newest = std::ranges::find_if(history.messages.rbegin(), history.messages.rend(), store::is_live);
  return newest == history.messages.rend() ? Snowflake{} : newest->id;
}

bool can_load_older(const store::HistoryState& history) {
  if (history.loading() || !history.has_more) return false;
  return !history.needs_refresh() || history.is_scrolled_up();  // otherwise the newest page takes its place first
}

void load_older_messages(App& app, Snowflake channel) {
  const store::HistoryState* history = store::history(app.store(), channel);
  if (!history || !can_load_older(*history)) return;
  send_command(app.link(), commands::FetchMessages{channel, store::ask_for_older(app.store(), channel)});
}

void load_messages_around(App& app, Snowflake channel, Snowflake message) {
  send_command(app.link(), commands::FetchMessages{channel, store::ask_around(app.store(), channel, message)});
}

void jump_to_message(App& app, Snowflake channel, Snowflake message) {
  begin_jump(app, channel, {.message = message});
}

void jump_to_unread(App& app) {
  const auto channel = place(app).channel;
  auto& marker = app.state<UnreadMarker>();
  if (!channel || !marker.shown || !marker.read_to) return;
  marker.shown = false;
  const Snowflake before_first{channel->value - 1};  // no message is older than its channel
  begin_jump(app, *channel, {.message = std::max(*marker.read_to, before_first), .leads_behind = true});
}

void cancel_jump(App& app) {
  app.state<PendingJump>() = {};
}

void history_arrived(App& app, Snowflake channel) {
  if (place(app).channel == channel) go_on_jumping(app, channel);
  // Loads all of today, so that a user who looks through the day needn't wait at the list's beginning.
  const store::HistoryState* history = store::history(app.store(), channel);
  if (!history || !history->is_complete() || !history->load_error.empty() || history->messages.empty()) return;
  if (history->messages.size() < ENOUGH_OF_TODAY && history->messages.front().id >= store::local_midnight_snowflake())
    load_older_messages(app, channel);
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
    return !list || list->is_complete() || !store::channel_mention_count(app.store(), id);
  });
  for (const Snowflake id : awaited) load_end(app, id);
}

}
