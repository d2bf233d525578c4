#include "store/messages.h"

#include <algorithm>
#include <ctime>

#include "discord/model/message_type.h"
#include "discord/model/type_numbers.h"
#include "store/channels.h"
#include "store/members.h"
#include "store/notification_settings.h"
#include "store/permissions.h"
#include "store/read_states.h"
#include "store/relationships.h"
#include "store/users.h"
#include "store/writer.h"

namespace store {
namespace {

// A list is complete while its run is Live: it was read up to the newest message, and every change since then arrives
// by the gateway. freeze() ends that, and the pages that ask_for_missing() names bring it back.
constexpr size_t KEPT_MESSAGES = 300, TRIMMED_AT_ONCE = 64, PAGE_SIZE = 50, KEPT_LISTS = 40;
constexpr int MOST_OUTDATED = 3;  // the last of so many outdated pages in a row is taken as it is

constexpr uint64_t MARKS_COPY = uint64_t{1} << 63;

using Run = HistoryState::Run;

bool is_mine_alone(const Message& message) {
  return message.pending || message.failed;
}

// A thread begins with a message that was already reported in its channel.
bool is_repeated(const Message& message) {
  return message.type == discord::model::message_type::THREAD_STARTER;
}

Snowflake oldest_confirmed(const std::vector<Message>& messages) {
  const auto oldest = std::ranges::find_if_not(messages, is_mine_alone);
  return oldest == messages.end() ? Snowflake{} : oldest->id;
}

Snowflake newest_confirmed(const std::vector<Message>& messages) {
  const auto newest = std::ranges::find_if_not(messages.rbegin(), messages.rend(), is_mine_alone);
  return newest == messages.rend() ? Snowflake{} : newest->id;
}

template <class History> auto find_message(History* history, Snowflake id) -> decltype(history->messages.data()) {
  if (!history) return nullptr;
  const auto place = std::ranges::lower_bound(history->messages, id, {}, &Message::id);
  return place != history->messages.end() && place->id == id ? &*place : nullptr;
}

template <class AnyIndex> auto* find_message(AnyIndex& index, Snowflake channel, Snowflake id) {
  auto* listed = find_message(look_up(index.histories, channel), id);
  if (listed || id != channel) return listed;
  const auto first = index.first_messages.find(id);
  return first == index.first_messages.end() || !first->second ? nullptr : &*first->second;
}

bool is_whole(const HistoryState& history) {
  return history.loaded() && history.begins_here();
}

// A forum's card shows the post's first message, so it is kept before the list drops its oldest messages.
void keep_first_message(const Writer& writer, Snowflake channel, const HistoryState& history) {
  if (const Message* first = find_message(&history, channel))
    writer.index.first_messages[channel] = *first;
  else if (is_whole(history))
    writer.index.first_messages[channel].reset();
}

// Keeps what only the client knows about a message when the message is replaced. Also keeps an edit that is newer than
// the replacement: on a slow gateway a message may arrive after the answer to its edit.
void keep_marks(Message& fresh, Message& known) {
  if (fresh.edited_timestamp < known.edited_timestamp) {
    fresh.content = std::move(known.content);
    fresh.edited_timestamp = std::move(known.edited_timestamp);
  }
  fresh.deleted = known.deleted;
  fresh.deleted_overlay = known.deleted_overlay;
  fresh.show_edits_inline = known.show_edits_inline;
  if (fresh.edit_history.empty()) fresh.edit_history = std::move(known.edit_history);
  fresh.revision = known.revision + 1;
}

bool is_logged(const Message& message) {
  return message.deleted || message.show_edits_inline || !message.edit_history.empty();
}

void trim(const Writer& writer, Snowflake channel, HistoryState& history) {
  constexpr std::chrono::minutes LEFT{1};  // a list that shows is marked as used in every frame
  auto& messages = history.messages;
  const bool is_being_read = history.is_scrolled_up() && Clock::now() - history.last_used < LEFT;
  if (is_being_read || history.asked || messages.size() < KEPT_MESSAGES + TRIMMED_AT_ONCE) return;
  // All messages of today are kept, so on a busy day there is often nothing to drop: this looks only now and then.
  if ((messages.size() - KEPT_MESSAGES) % TRIMMED_AT_ONCE != 0) return;
  const auto most = messages.end() - ptrdiff_t(KEPT_MESSAGES);
  const auto first_kept =
      std::ranges::lower_bound(messages.begin(), most, local_midnight_snowflake(), {}, &Message::id);
  if (first_kept == messages.begin()) return;
  keep_first_message(writer, channel, history);
  messages.erase(messages.begin(), first_kept);
  history.has_more = true;
}

void meet_author_and_thread(const Writer& writer, const Message& message) {
  if (!message.webhook_id) meet_user(writer.store(), message.author, writer.as_of());
  meet_thread(writer, message);
}

// The service's answers to requests don't name the guild.
void complete(const Store& store, Snowflake channel, std::vector<Message>& page) {
  const auto guild = guild_of(store, channel);
  for (Message& message : page)
    if (!message.guild_id) message.guild_id = guild;
  std::ranges::sort(page, {}, &Message::id);
  page.erase(std::ranges::unique(page, {}, &Message::id).begin(), page.end());
}

// The ids that a page covers, both ends included.
struct Range {
  Snowflake from, to;
  bool has(Snowflake id) const { return from <= id && id <= to; }
};

Range range_of(const PageQuestion& question, const std::vector<Message>& page, bool is_full, Snowflake newest) {
  const Snowflake first = page.empty() ? Snowflake{} : page.front().id,
                  last = page.empty() ? Snowflake{} : page.back().id;
  if (question.around) return {first, std::max(last, *question.around)};
  if (question.after) return {{question.after->value + 1}, is_full ? last : std::max(newest, last)};
  if (question.before) return {is_full ? first : Snowflake{}, {question.before->value - 1}};
  return {is_full ? first : Snowflake{}, std::max(newest, last)};
}

// Removes the messages that meet the condition, but not my own copies. Those that the message logger has marked are
// kept aside.
template <class Condition> void let_go(HistoryState& history, Condition goes) {
  std::erase_if(history.messages, [&](Message& message) {
    if (is_mine_alone(message) || !goes(message)) return false;
    if (is_logged(message)) history.logged.push_back(std::move(message));
    return true;
  });
}

// Inserts the page in one piece, since sorting would move every message of a long history. No known message is left
// within the page's range.
void insert_page(std::vector<Message>& messages, std::vector<Message> page) {
  if (page.empty()) return;
  const auto place = std::ranges::lower_bound(messages, page.front().id, {}, &Message::id);
  messages.insert(place, std::make_move_iterator(page.begin()), std::make_move_iterator(page.end()));
}

// Messages that the logger has marked show again as soon as the list reaches back to them.
void bring_back_logged(HistoryState& history) {
  const Snowflake start = history.has_more ? oldest_confirmed(history.messages) : Snowflake{};
  std::erase_if(history.logged, [&](Message& marked) {
    if (marked.id < start) return false;
    const auto place = std::ranges::lower_bound(history.messages, marked.id, {}, &Message::id);
    if (place != history.messages.end() && place->id == marked.id)
      keep_marks(*place, marked);
    else if (marked.deleted)
      history.messages.insert(place, std::move(marked));
    return true;
  });
}

PageQuestion ask(const Writer& writer, HistoryState& history, PageQuestion question) {
  question.number = ++writer.index.page_questions;
  history.asked = {question, AsOf::asked(writer.store()), newest_confirmed(history.messages), {}, {}};
  return question;
}

// The question that this page answers. None: nobody waits for the page any more.
std::optional<HistoryState::Asked> take_asked(const Store& store, HistoryState& history, const PageQuestion& question) {
  if (!question.number && !history.asked)
    return HistoryState::Asked{question, AsOf::asked(store), newest_confirmed(history.messages), {}, {}};
  if (!history.asked || (question.number && history.asked->question.number != question.number)) return {};
  return std::exchange(history.asked, {});
}

void put_message(const Writer& writer, Message message) {
  const Snowflake channel = message.channel_id;
  const bool is_copy = is_mine_alone(message);
  if (is_copy) writer.index.histories.try_emplace(channel);
  HistoryState* history = look_up(writer.index.histories, channel);
  if (!history || !(history->loaded() || history->loading() || is_copy || !history->messages.empty())) return;
  auto& messages = history->messages;
  meet_author_and_thread(writer, message);

  if (!message.nonce.empty() && is_me(writer.store(), message.author.id))
    std::erase_if(messages, [&](const Message& copy) {
      return is_mine_alone(copy) && copy.nonce == message.nonce && copy.id != message.id;
    });
  // A message older than the list belongs to a page that isn't loaded.
  if (!is_copy && history->has_more && message.id < oldest_confirmed(messages)) return;

  if (messages.empty() || messages.back().id < message.id) {
    messages.push_back(std::move(message));
  } else {
    const auto place = std::ranges::lower_bound(messages, message.id, {}, &Message::id);
    if (place->id == message.id) {
      keep_marks(message, *place);
      *place = std::move(message);
    } else {
      messages.insert(place, std::move(message));
    }
  }
  trim(writer, channel, *history);
}

// In threads that I haven't joined and channels that I haven't picked, only mentions notify me.
bool is_in(const Store& store, Snowflake id) {
  const Channel* known = channel(store, id);
  return known && (!is_thread(known->type) || store->joined_threads.contains(id)) && is_chosen(store, id);
}

bool may_go(const HistoryState& history) {
  return !history.loading() && std::ranges::none_of(history.messages, is_mine_alone);
}

}

const HistoryState* history(const Store& store, Snowflake channel) {
  return look_up(Writer::index_of(store).histories, channel);
}

const Message* message(const Store& store, Snowflake channel, Snowflake id) {
  const Message* known = find_message(Writer::index_of(store), channel, id);
  const HistoryState* history = known || !(id.value & MARKS_COPY) ? nullptr : store::history(store, channel);
  if (!history) return known;
  const auto is_it = [&](const Message& sent) { return is_me(store, sent.author.id) && copy_id(sent.nonce) == id; };
  const auto arrived = std::ranges::find_if(history->messages, is_it);
  return arrived == history->messages.end() ? nullptr : &*arrived;
}

Snowflake copy_id(std::string_view nonce) {
  const auto id = discord::model::id_from(nonce);
  return {id ? id->value | MARKS_COPY : 0};
}

int64_t written_ms(const Message& message) {
  return discord::model::created_ms({message.id.value & ~MARKS_COPY});
}

Snowflake local_midnight_snowflake() {
  const std::time_t now = std::time(nullptr);
  std::tm day{};
  if (!localtime_r(&now, &day)) return {};
  const int date = day.tm_mday;
  day.tm_hour = day.tm_min = day.tm_sec = 0;
  day.tm_isdst = -1;
  const std::time_t midnight = std::mktime(&day);
  if (midnight == -1 || day.tm_mday != date || day.tm_hour != 0) return {};  // clocks were put forward at midnight
  return snowflake_at(int64_t(midnight) * 1000);
}

bool names_me(const Store& store, const Message& message) {
  if (!store->me || is_me(store, message.author.id) || is_repeated(message)) return false;
  if (std::ranges::find(message.mentions, store->me->id, &User::id) != message.mentions.end()) return true;
  const auto guild = guild_of(store, message);
  if (!guild)
    return message.type != discord::model::message_type::RECIPIENT_REMOVED && !channel_muted(store, message.channel_id);
  const GuildNotifications& settings = guild_notifications(store, guild);
  if (message.mention_everyone && !settings.suppress_everyone) return true;
  if (message.mention_roles.empty() || settings.suppress_roles) return false;
  const Member* me = member(store, guild, store->me->id);
  return me && std::ranges::find_first_of(me->roles, message.mention_roles) != me->roles.end();
}

bool mentions_me(const Store& store, const Message& message) {
  return relationship_type(store, message.author.id) != RelationshipType::Blocked && names_me(store, message);
}

bool counts_as_mention(const Store& store, const Message& message) {
  return !Writer::index_of(store).told_unheard.contains(message.author.id) && names_me(store, message);
}

bool should_notify(const Store& store, const Message& message) {
  if (!store->me || is_me(store, message.author.id) || is_repeated(message)) return false;
  if (channel_muted(store, message.channel_id)) return false;
  const auto guild = guild_of(store, message);
  if (!guild) {
    const Channel* conversation = channel(store, message.channel_id);
    return !conversation || !conversation->is_spam;
  }
  if (guild_muted(store, *guild)) return false;
  const uint8_t level = notification_level(store, message.channel_id);
  return (level == notification_level::ALL_MESSAGES && is_in(store, message.channel_id)) ||
         (level != notification_level::NOTHING && mentions_me(store, message));
}

void apply_message_create(Store& store, Message message) {
  put_message(Writer(store, AsOf::now()), std::move(message));
}

void apply_message_sent(Store& store, Snowflake channel, std::string_view nonce, Message sent) {
  const Writer writer(store, AsOf::mine());
  HistoryState* history = look_up(writer.index.histories, channel);
  const auto is_its_copy = [&](const Message& copy) { return is_mine_alone(copy) && copy.nonce == nonce; };
  if (!history || std::ranges::none_of(history->messages, is_its_copy)) return;
  if (!sent.id.value || history->has_passed_copy) freeze(*history);
  if (sent.id.value && !find_message(history, sent.id)) {
    sent.channel_id = channel;
    sent.guild_id = guild_of(store, channel);
    put_message(Writer(store, AsOf::before_everything()), std::move(sent));  // others may have got new names meanwhile
  }
  std::erase_if(history->messages, is_its_copy);
}

PageQuestion ask_for_missing(Store& store, Snowflake channel) {
  const Writer writer(store, AsOf::mine());
  HistoryState& history = writer.index.histories[channel];
  const auto& messages = history.messages;
  const Snowflake newest = newest_confirmed(messages);
  if (history.run != Run::Frozen || !history.is_scrolled_up() || !history.unbroken_to.value || !newest.value)
    return ask(writer, history, {});
  // A user who has scrolled up keeps their place: the run begins again a little above it, and goes on from there. It
  // doesn't begin before a gap above that place, where thousands of messages may be missing.
  const Snowflake read = std::min(history.reads_at, newest);
  const bool is_behind_gap = read > history.unbroken_to;
  if (history.read_anew_to.value && !is_behind_gap) return ask(writer, history, {.after = history.read_anew_to});
  history.read_anew_to = {};
  const auto row_of = [&](Snowflake id) { return std::ranges::lower_bound(messages, id, {}, &Message::id); };
  const auto first = is_behind_gap ? row_of({history.unbroken_to.value + 1}) : messages.begin();
  const auto place = row_of(read);
  const Snowflake above = (place - std::min(place - first, ptrdiff_t(PAGE_SIZE / 2)))->id;
  const Snowflake begin = is_behind_gap ? above : std::min(above, history.unbroken_to);
  return ask(writer, history, {.after = Snowflake{begin.value - 1}});
}

PageQuestion ask_for_older(Store& store, Snowflake channel) {
  const Writer writer(store, AsOf::mine());
  HistoryState& history = writer.index.histories[channel];
  const Snowflake oldest = oldest_confirmed(history.messages);
  return ask(writer, history, {.before = oldest.value ? std::optional(oldest) : std::nullopt});
}

PageQuestion ask_around(Store& store, Snowflake channel, Snowflake message) {
  const Writer writer(store, AsOf::mine());
  return ask(writer, writer.index.histories[channel], {.around = message});
}

void move_reading_place(Store& store, Snowflake channel, Snowflake message) {
  HistoryState* history = look_up(Writer(store, AsOf::mine()).index.histories, channel);
  if (!history || history->from_cache()) return;  // the newest messages take the place of a cached list first
  if (history->asked && !history->asked->question.before) history->asked.reset();
  history->reads_at = message;
}

void apply_message_page(Store& store, Snowflake channel, const PageQuestion& question, std::vector<Message> page,
                        size_t unreadable) {
  const bool is_full = page.size() + unreadable >= PAGE_SIZE;
  complete(store, channel, page);
  HistoryState& history = Writer(store, AsOf::mine()).index.histories[channel];
  const auto asked = take_asked(store, history, question);
  if (!asked) return;
  const Writer writer(store, asked->as_of);
  for (const Message& message : page) meet_author_and_thread(writer, message);
  std::erase_if(page, [&](const Message& one) { return std::ranges::count(asked->deleted, one.id); });
  const auto has_changed = [&](const Message& one) { return std::ranges::count(asked->changed, one.id); };
  if (std::ranges::any_of(page, has_changed) && ++history.outdated_pages < MOST_OUTDATED) return;

  auto& messages = history.messages;
  // These copies were sent after all, although no answer said so.
  std::erase_if(messages, [&](const Message& copy) {
    return is_mine_alone(copy) && !copy.nonce.empty() && std::ranges::count(page, copy.nonce, &Message::nonce);
  });
  const bool is_newest = !question.before && !question.after && !question.around;
  const bool begins_anew = is_newest || question.around || (question.after && !history.read_anew_to.value);
  // Without the right to read the history, I get an empty page, whatever there is.
  const bool is_hidden = page.empty() && !is_full && !allows(store, channel, READ_MESSAGE_HISTORY);
  const Range range = is_hidden ? Range{{1}, {}} : range_of(question, page, is_full, asked->newest);
  const Snowflake last = page.empty() ? Snowflake{} : page.back().id;
  if (range.has(channel))
    writer.index.first_messages.erase(channel);
  else
    keep_first_message(writer, channel, history);
  const bool joins_on = oldest_confirmed(messages) <= last;
  for (Message& fresh : page)
    if (const Message* known = find_message(&history, fresh.id)) fresh.revision = known->revision + 1;
  if (begins_anew) history.read_at = Clock::now();
  if (begins_anew && question.after)
    history.has_more |= std::min(oldest_confirmed(messages), history.unbroken_to) < range.from;
  // A list remembers only one gap. So a jump that leads further back drops what an earlier jump has loaded. If the
  // jump's message is gone, the user stays where they are, and nothing is dropped.
  const bool has_gap = !history.is_unbroken_to(newest_confirmed(messages));
  const bool leads_back = question.around && !joins_on && std::ranges::count(page, *question.around, &Message::id);
  const Snowflake left_behind = has_gap && leads_back ? history.unbroken_to : Snowflake{};
  let_go(history, [&](const Message& known) {
    return range.has(known.id) || std::ranges::count(page, known.id, &Message::id) ||
           (begins_anew && known.id < range.from) || known.id <= left_behind;
  });
  insert_page(messages, std::move(page));

  if (!question.after) {
    history.has_more = question.around ? last.value && range.from < *question.around : is_full;
    history.hides_older = is_hidden;
  }
  if (question.after) {
    history.read_anew_to = last;
    history.unbroken_to = std::max(history.unbroken_to, last);
  }
  if (question.around && !(joins_on && history.run == Run::Live)) {
    history.run = Run::Frozen;
    history.read_anew_to = std::max(last, *question.around);
    history.unbroken_to = joins_on ? std::max(history.unbroken_to, history.read_anew_to) : history.read_anew_to;
    history.reads_at = *question.around;
  }
  if (is_newest || (question.after && !is_full)) history.run = Run::Live;
  history.ahead = question.number;
  history.is_in_doubt &= !is_newest;
  history.has_passed_copy = std::ranges::any_of(messages, &Message::pending);
  bring_back_logged(history);
  history.load_error.clear();
  recount_mentions(store, channel);
}

void gateway_caught_up(Store& store, Snowflake channel, const PageQuestion& question) {
  HistoryState* history = look_up(Writer(store, AsOf::now()).index.histories, channel);
  if (!history || history->ahead != question.number) return;
  history->ahead = 0;
  if (!history->is_in_doubt)
    history->outdated_pages = 0;
  else if (++history->outdated_pages < MOST_OUTDATED)
    freeze(*history);
}

void read_anew(Store& store, Snowflake channel) {
  if (HistoryState* history = look_up(Writer(store, AsOf::mine()).index.histories, channel)) freeze(*history);
}

void history_failed(Store& store, Snowflake channel, const PageQuestion& question, std::string error) {
  const Writer writer(store, AsOf::mine());
  HistoryState& history = writer.index.histories[channel];
  if (take_asked(store, history, question)) history.load_error = std::move(error);
}

void clear_load_error(Store& store, Snowflake channel) {
  const Writer writer(store, AsOf::mine());
  if (HistoryState* history = look_up(writer.index.histories, channel)) history->load_error.clear();
}

void show_cached_messages(Store& store, Snowflake channel, std::vector<Message> messages) {
  complete(store, channel, messages);
  const Writer writer(store, AsOf::before_everything());
  for (const Message& message : messages) meet_author_and_thread(writer, message);
  HistoryState& history = writer.index.histories[channel];
  if (history.loaded()) return;  // the service was faster than the disk
  // Messages that came since or are to be sent follow them.
  if (const auto& newer = history.messages; !newer.empty())
    std::erase_if(messages, [&](const Message& kept) { return kept.id >= newer.front().id; });
  insert_page(history.messages, std::move(messages));
  history.unbroken_to = newest_confirmed(history.messages);
  history.run = Run::Cached;
  history.has_more = true;
}

void touch_channel_messages(Store& store, Snowflake channel) {
  const Writer writer(store, AsOf::mine());
  auto& histories = writer.index.histories;
  histories[channel].last_used = Clock::now();
  while (histories.size() > KEPT_LISTS) {
    auto oldest = histories.end();
    for (auto place = histories.begin(); place != histories.end(); ++place)
      if (place->first != channel && may_go(place->second) &&
          (oldest == histories.end() || place->second.last_used < oldest->second.last_used))
        oldest = place;
    if (oldest == histories.end()) return;
    keep_first_message(writer, oldest->first, oldest->second);
    const auto guild = guild_of(store, oldest->first);
    histories.erase(oldest);
    const auto is_of_guild = [&](const auto& entry) { return guild_of(store, entry.first) == guild; };
    if (guild && std::ranges::none_of(histories, is_of_guild)) forget_members(writer, *guild);
  }
}

bool is_read_around_place(const HistoryState& history) {
  constexpr ptrdiff_t AHEAD = 70;  // more than a high window shows
  const auto& messages = history.messages;
  const auto place = std::ranges::upper_bound(messages, history.reads_at, {}, &Message::id);
  const auto read = std::ranges::upper_bound(messages, history.read_anew_to, {}, &Message::id);
  return history.is_scrolled_up() && read - place >= AHEAD;
}

void set_reading_place(Store& store, Snowflake channel, Snowflake message) {
  const Writer writer(store, AsOf::mine());
  if (HistoryState* history = look_up(writer.index.histories, channel)) history->reads_at = message;
}

void apply_first_message(Store& store, Message message, AsOf as_of) {
  const Writer writer(store, as_of);
  Index& index = writer.index;
  const Snowflake post = message.channel_id;
  meet_author_and_thread(writer, message);
  writer.take_news(index.dates.first_messages[post]);
  if (!find_message(index, post, post)) index.first_messages[post] = std::move(message);
}

void answer_first_message(Store& store, Snowflake post, std::optional<Message> message, AsOf as_of) {
  const Writer writer(store, as_of);
  Index& index = writer.index;
  if (message) meet_author_and_thread(writer, *message);
  if (!writer.take_news(index.dates.first_messages[post])) return;
  index.doubtful_posts.erase(post);
  HistoryState* history = look_up(index.histories, post);
  Message* listed = find_message(history, post);
  if (listed && (!history->needs_refresh() || listed->deleted)) return;
  if (listed && message) {
    message->guild_id = listed->guild_id;
    keep_marks(*message, *listed);
    *listed = std::move(*message);
    return;
  }
  if (listed) std::erase_if(history->messages, [=](const Message& one) { return one.id == post; });
  index.first_messages[post] = std::move(message);
}

bool knows_first_message(const Store& store, Snowflake post) {
  const Index& index = Writer::index_of(store);
  if (index.doubtful_posts.contains(post)) return false;
  const HistoryState* history = look_up(index.histories, post);
  return index.first_messages.contains(post) || find_message(history, post) || (history && is_whole(*history));
}

Message* edit_message(Store& store, Snowflake channel, Snowflake id, AsOf as_of) {
  const Writer writer(store, as_of);
  Index& index = writer.index;
  HistoryState* history = look_up(index.histories, channel);
  if (history && history->asked && !as_of.is_taken_back()) history->asked->changed.push_back(id);
  Message* known = find_message(index, channel, id);
  if (!known) return nullptr;
  if (id == channel) index.dates.first_messages[id].told = ++index.dates.now;  // an answer on its way is older
  ++known->revision;
  return known;
}

bool is_news_of_message(Store& store, Snowflake id, AsOf as_of) {
  return take_news(store, Writer(store, as_of).index.dates.messages[id], as_of);
}

void replace_message(Store& store, Message message, AsOf as_of) {
  const Writer writer(store, as_of);
  Message* known = find_message(writer.index, message.channel_id, message.id);
  if (!known) return;
  if (message.pinned != known->pinned || message.embeds.size() != known->embeds.size())  // an update may leave them out
    writer.take_last_word(writer.index.dates.messages[message.id]);
  message.revision = known->revision + 1;
  *known = std::move(message);
}

void remove_message(Store& store, Snowflake channel, Snowflake id, AsOf as_of) {
  const Writer writer(store, as_of);
  if (id == channel) {
    writer.index.first_messages[id].reset();
    writer.take_news(writer.index.dates.first_messages[id]);
  }
  HistoryState* history = look_up(writer.index.histories, channel);
  if (!history) return;
  if (history->asked) history->asked->deleted.push_back(id);
  std::erase_if(history->messages, [=](const Message& one) { return one.id == id; });
}

void freeze(HistoryState& history) {
  if (history.run == Run::Live) {
    history.unbroken_to = newest_confirmed(history.messages);
    history.run = Run::Frozen;
  }
  history.read_anew_to = {};
  history.asked.reset();
  history.is_in_doubt = false;
}

void freeze_without(const Writer& writer, Snowflake channel, Snowflake message) {
  HistoryState* history = look_up(writer.index.histories, channel);
  if (history && !find_message(history, message)) freeze(*history);
}

void freeze_hidden_lists(const Writer& writer, Snowflake guild) {
  const Store& store = writer.store();
  for (auto& [id, history] : writer.index.histories) {
    if (guild_of(store, id) != guild) continue;
    const bool shows_older = history.hides_older && allows(store, id, READ_MESSAGE_HISTORY);
    if (shows_older) {
      history.hides_older = false;
      history.has_more = true;
    }
    if (shows_older || !can_view_channel(store, id)) freeze(history);
  }
}

}
