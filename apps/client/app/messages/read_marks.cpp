#include "app/messages/read_marks.h"

#include <algorithm>
#include <chrono>
#include <limits>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>

#include "app/account/session.h"
#include "app/frame.h"
#include "app/messages/chat_sight.h"
#include "app/messages/history.h"
#include "app/navigation.h"
#include "backend/commands/messages.h"
#include "backend/link.h"
#include "base/json/reader.h"
#include "discord/model/message_type.h"
#include "store/channels.h"
#include "store/message_rights.h"
#include "store/messages.h"
#include "store/permissions.h"
#include "store/read_states.h"
#include "store/users.h"
#include "toolkit/context.h"

namespace app {
namespace {

using std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr auto BETWEEN_ACKNOWLEDGEMENTS = 1500ms;

struct KeptUnread {
  bool by_hand = false;
  bool is_told = false;  // by another device, as the gateway has reported
  static constexpr auto lives = Lives::Channel;
};

// The account's copy from the last run doesn't say what was read since.
struct ReadStates {
  bool have_arrived = false;
};

struct LastAcknowledged {
  std::optional<steady_clock::time_point> at;
  std::optional<Snowflake> message;
  int times = 0;  // in a row
};

// Read marks that the gateway hasn't confirmed yet. Until it does, whatever else it reports for that channel is older,
// unless another device has read further. A refused mark is never confirmed.
struct UnconfirmedMarks {
  struct Mark {
    Snowflake message;
    bool is_unread = false;  // everything after the message; the service calls this "manual"
    steady_clock::time_point at;
  };
  std::unordered_map<Snowflake, Mark> by_channel;
};

// Messages from here that the gateway hasn't reported yet.
struct SentFromHere {
  std::set<std::string> nonces;
};

// With a number of mentions, everything after that message is unread again.
void send_mark(App& app, Snowflake channel, Snowflake message, std::optional<uint32_t> mentions = {}) {
  note_mark(app, channel, message, mentions.has_value());
  if (mentions) return send_command(app.link(), commands::MarkUnread{channel, message, *mentions});
  send_command(app.link(), commands::AckMessage{channel, message});
}

const UnconfirmedMarks::Mark* unconfirmed_mark(App& app, Snowflake channel) {
  constexpr auto LONGEST = 20s;
  const auto& marks = app.state<UnconfirmedMarks>().by_channel;
  const auto found = marks.find(channel);
  return found != marks.end() && steady_clock::now() - found->second.at < LONGEST ? &found->second : nullptr;
}

// The same mark isn't sent for ever, whatever the service makes of it.
void acknowledge(App& app, Snowflake channel, int most_times) {
  auto& last = app.state<LastAcknowledged>();
  const auto message = store::mark_channel_read(app.store(), channel);
  if (!message) return;
  if (last.message != message) last.times = 0;
  if (last.times >= most_times) return;
  last = {steady_clock::now(), message, last.times + 1};
  send_mark(app, channel, *message);
}

// Whether the newest message is out of sight because of messages that couldn't be sent, which are below all others.
bool is_newest_pushed_out(App& app, Snowflake channel) {
  const store::HistoryState* history = store::history(app.store(), channel);
  const bool stands_last = !history || history->messages.empty() || store::is_live(history->messages.back());
  return !stands_last && !history->is_scrolled_up() && !chat_seen_to(app);
}

// A forum has no messages to load: what is new in it are its posts.
bool is_newest_in_sight(App& app, Snowflake id) {
  if (const store::Channel* channel = store::channel(app.store(), id); channel && is_forum(channel->type)) return true;
  const store::HistoryState* history = store::history(app.store(), id);
  // If everything new has been deleted, the messages that were read before needn't come into view again.
  const auto seen_to = is_newest_pushed_out(app, id) ? open_channel_read_to(app) : chat_seen_to(app);
  return history && history->is_live() && seen_to >= newest_message(*history);
}

// Another device has read on, so the "NEW" line goes, unless the user is reading here.
void drop_line_read_elsewhere(App& app, std::optional<Snowflake> read_before) {
  if (!chat_looked_at(app) && open_channel_read_to(app) > read_before) app.state<UnreadMarker>() = {};
}

// The newest loaded message before that one. If none is loaded, any lower id will do.
Snowflake message_before(const store::Store& store, Snowflake channel, Snowflake message) {
  const Snowflake below{message.value ? message.value - 1 : 0};
  const store::HistoryState* history = store::history(store, channel);
  if (!history || !history->covers(below)) return below;
  const auto at = std::ranges::lower_bound(history->messages, message, {}, &store::Message::id);
  return at == history->messages.begin() ? below : std::prev(at)->id;
}

}

std::optional<Snowflake> open_channel_read_to(App& app) {
  const auto& states = app.store()->read_states;
  const auto state = states.find(place(app).channel.value_or(Snowflake{}));
  return state == states.end() ? std::nullopt : state->second.last_message_id;
}

void read_states_arrived(App& app, std::optional<Snowflake> read_before) {
  const bool are_first = !std::exchange(app.state<ReadStates>().have_arrived, true);
  app.state<UnconfirmedMarks>().by_channel.clear();
  const auto read_to = open_channel_read_to(app);
  drop_line_read_elsewhere(app, read_before);
  if (are_first || !read_to || read_to >= read_before) return;
  auto& kept = app.state<KeptUnread>();
  kept.is_told = true;
  if (!kept.by_hand) show_unread_marker(app, *place(app).channel);
}

void show_unread_marker(App& app, Snowflake channel) {
  if (!app.state<ReadStates>().have_arrived || !store::has_unread_messages(app.store(), channel)) return;
  app.state<UnreadMarker>() = {store::read_up_to(app.store(), *store::channel(app.store(), channel)), true};
}

void mark_channel_read(App& app, Snowflake channel) {
  if (place(app).channel == channel) {
    app.state<KeptUnread>() = {};
    app.state<UnreadMarker>() = {};
  }
  acknowledge(app, channel, std::numeric_limits<int>::max());
}

void mark_unread_from(App& app, Snowflake channel, Snowflake message) {
  const Snowflake below{message.value ? message.value - 1 : 0};
  if (place(app).channel == channel) {
    app.state<KeptUnread>().by_hand = true;
    app.state<UnreadMarker>() = {below, true};
  }
  store::set_last_read(app.store(), channel, below);
  send_mark(app, channel, message_before(app.store(), channel, message), 0);
}

void await_own_message(App& app, Snowflake channel, const std::string& nonce) {
  app.state<SentFromHere>().nonces.insert(nonce);
  if (place(app).channel != channel) return;  // one can forward a message there without looking
  app.state<KeptUnread>() = {};
  const auto read_to = store::mark_channel_read(app.store(), channel);
  // Marked separately, since the message itself may be refused. Without the gateway it isn't, since another device may
  // have read on.
  if (read_to && app.state<Session>().connection == Connection::Connected) send_mark(app, channel, *read_to);
}

void own_message_told(App& app, const discord::model::Message& mine) {
  store::Store& store = app.store();
  const Snowflake id = mine.channel_id;
  const bool is_from_here = app.state<SentFromHere>().nonces.erase(mine.nonce) > 0;
  const auto* mark = unconfirmed_mark(app, id);
  if ((mark && mark->is_unread) || mine.type == discord::model::message_type::POLL_RESULT) return;
  const store::Channel* channel = store::channel(store, id);
  const bool is_unread = store::mention_count(store, id) > 0 ||
                         (store::has_unread_messages(store, id) && channel->last_message_id < mine.id);
  if (is_from_here && is_unread && chat_looked_at(app) != id) {
    const Snowflake read_to = store::read_up_to(store, channel ? *channel : store::Channel{.id = id});
    return send_mark(app, id, read_to, store::mention_count(store, id));
  }
  store::mark_read_to(store, id, mine.id, store::AsOf::now());
  if (mark && mark->message < mine.id) send_mark(app, id, mine.id);  // the older mark may arrive after it
}

void note_mark(App& app, Snowflake channel, Snowflake message, bool is_unread) {
  app.state<UnconfirmedMarks>().by_channel[channel] = {message, is_unread, steady_clock::now()};
}

void read_state_told(App& app, json::Reader& told) {
  const auto channel = told.get<Snowflake>("channel_id"), message = told.get<Snowflake>("message_id");
  const auto* mine = unconfirmed_mark(app, channel);
  const bool by_hand = told.get<bool>("manual");
  const bool is_mine = mine && message == mine->message && by_hand == mine->is_unread;
  if (mine && !is_mine && (mine->is_unread || message < mine->message)) return;
  app.state<UnconfirmedMarks>().by_channel.erase(channel);
  const auto read_before = open_channel_read_to(app);
  store::apply_message_ack(app.store(), told, store::AsOf::now());
  if (place(app).channel != channel) return;
  drop_line_read_elsewhere(app, read_before);
  auto& kept = app.state<KeptUnread>();
  kept.is_told = by_hand && !is_mine && store::has_unread_messages(app.store(), channel);
  if (kept.is_told && !kept.by_hand) show_unread_marker(app, channel);
}

void show_unread_in_background(App& app, toolkit::Context&) {
  const auto channel = place(app).channel;
  const auto& marker = app.state<UnreadMarker>();
  if (!app.state<Session>().wanted || !channel || (marker.shown && !marker.missed_to)) return;
  if (!chat_looked_at(app) || is_newest_pushed_out(app, *channel)) show_unread_marker(app, *channel);
}

void acknowledge_open_channel(App& app, toolkit::Context& ctx) {
  constexpr int MOST_BY_ITSELF = 3;
  const auto channel = chat_looked_at(app);
  // The account's copy from the last run may know less than the service.
  if (app.state<Session>().connection != Connection::Connected) return;
  if (const auto& kept = app.state<KeptUnread>(); !channel || kept.by_hand || kept.is_told) return;
  if (!is_newest_in_sight(app, *channel)) return;
  if (auto& marker = app.state<UnreadMarker>(); marker.shown && !marker.missed_to) marker.missed_to = chat_seen_to(app);

  if (const auto last = app.state<LastAcknowledged>().at) {
    const auto since = steady_clock::now() - *last;
    if (since < BETWEEN_ACKNOWLEDGEMENTS) {
      if (store::has_unread_messages(app.store(), *channel) || store::mention_count(app.store(), *channel)) {
        const std::chrono::duration<double> rest = BETWEEN_ACKNOWLEDGEMENTS - since + 20ms;
        ctx.request_redraw_after(rest.count());
      }
      return;
    }
  }
  acknowledge(app, *channel, MOST_BY_ITSELF);
}

}
