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

constexpr size_t KEPT_MESSAGES = 300, TRIMMED_AT_ONCE = 64, PAGE_SIZE = 50, KEPT_LISTS = 40;
constexpr int MOST_OUTDATED = 3;  // the last of so many outdated pages in a row is taken as it is

constexpr uint64_t MARKS_COPY = uint64_t{1} << 63;

using Live = HistoryState::Live;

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

// A forum's card shows the post's first message, so it is kept before the list drops its oldest messages.
void keep_first_message(const Writer& writer, Snowflake channel, const HistoryState& history) {
  if (const Message* first = find_message(&history, channel))
    writer.index.first_messages[channel] = *first;
  else if (history.covers(channel))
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
  if (question.around) return {std::min(first, *question.around), std::max(last, *question.around)};
  if (question.after) return {{question.after->value + 1}, is_full ? last : std::max(newest, last)};
  if (question.before) return {is_full ? first : Snowflake{}, {question.before->value - 1}};
  return {is_full ? first : Snowflake{1}, std::max(newest, last)};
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

// The newest page takes the place of everything but a reader's place further back, which is old from then on. A page
// around a message is the new place. Other pages join on.
void take_in(HistoryState& history, const PageQuestion& question, const Range& range, std::vector<Message> page,
             bool is_full) {
  const bool is_newest = question.is_for_newest();
  if (is_newest && !history.is_scrolled_up()) history.place_end = {};
  const bool meets_end = range.to > history.place_end && history.covers(range.to);
  Range replaced = range;
  if (is_newest) replaced.from = std::min(range.from, Snowflake{history.place_end.value + 1});
  if (question.around) replaced = {{}, std::max(range.to, history.place_end)};
  let_go(history, [&](const Message& known) {
    return replaced.has(known.id) || std::ranges::count(page, known.id, &Message::id);
  });
  insert_page(history.messages, std::move(page));

  // If the old place reaches up to the newest page, no id is left between them, and has_gap() is false.
  if (is_newest) history.place_end = std::min(history.place_end, Snowflake{range.from.value - 1});
  if (question.around || question.after) history.place_end = meets_end ? Snowflake{} : range.to;
  if (history.place_end < oldest_confirmed(history.messages)) history.place_end = {};  // there is no place
  history.live = is_newest && history.place_end.value ? Live::End : Live::All;
  if (question.around) history.has_more = range.from.value && range.from < *question.around;
  if (question.before || (is_newest && !history.place_end.value)) history.has_more = is_full;
  if (is_newest) history.read_at = Clock::now();
}

// If all messages of the end were deleted, older ones are the newest now, and have to be loaded.
void look_for_end(HistoryState& history) {
  constexpr Snowflake NEWEST{MARKS_COPY - 1};
  if (history.is_live() && !history.hides_older && !history.covers(NEWEST)) freeze(history);
}

// Messages that the logger has marked show again as soon as the list covers them.
void bring_back_logged(HistoryState& history) {
  std::erase_if(history.logged, [&](Message& marked) {
    if (!history.covers(marked.id)) return false;
    const auto place = std::ranges::lower_bound(history.messages, marked.id, {}, &Message::id);
    if (place != history.messages.end() && place->id == marked.id)
      keep_marks(*place, marked);
    else if (marked.deleted)
      history.messages.insert(place, std::move(marked));
    return true;
  });
}

PageQuestion ask(Store& store, Snowflake channel, PageQuestion question) {
  const Writer writer(store, AsOf::mine());
  HistoryState& history = writer.index.histories[channel];
  question.number = ++writer.index.page_questions;
  history.asked = {question, AsOf::asked(store), newest_confirmed(history.messages), {}, {}};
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

bool HistoryState::has_gap() const {
  const auto behind = std::ranges::upper_bound(messages, place_end, {}, &Message::id);
  return place_end.value && behind != messages.end() && !is_mine_alone(*behind) &&
         behind->id.value > place_end.value + 1;
}

bool HistoryState::covers(Snowflake message) const {
  if (!loaded()) return false;
  const bool is_of_end = place_end.value && message > place_end;
  const auto part = is_of_end ? std::ranges::upper_bound(messages, place_end, {}, &Message::id) : messages.begin();
  const auto first = std::find_if_not(part, messages.end(), is_mine_alone);
  return (first != messages.end() && first->id <= message) || !(is_of_end || has_more || hides_older);
}

bool HistoryState::has_all_after(Snowflake message) const {
  const Snowflake next{message.value + 1};
  return is_live() && next > place_end && covers(next);
}

bool HistoryState::lacks_place() const {
  return is_scrolled_up() && !hides_older && (live != Live::All || !covers(reads_at));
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

PageQuestion ask_for_newest(Store& store, Snowflake channel) {
  return ask(store, channel, {});
}

PageQuestion ask_for_older(Store& store, Snowflake channel) {
  const Snowflake oldest = oldest_confirmed(history(store, channel)->messages);
  return ask(store, channel, {.before = oldest.value ? std::optional(oldest) : std::nullopt});
}

PageQuestion ask_to_fill_gap(Store& store, Snowflake channel) {
  return ask(store, channel, {.after = history(store, channel)->place_end});
}

PageQuestion ask_for_place(Store& store, Snowflake channel) {
  return ask(store, channel, {.around = history(store, channel)->reads_at});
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
  // Without the right to read the history, I get an empty page, whatever there is.
  const bool is_hidden = page.empty() && !is_full && !allows(store, channel, READ_MESSAGE_HISTORY);
  if (is_hidden && question.around) return (void)(history.hides_older = true);  // the user's place stays as it was
  const Range range = is_hidden ? Range{{1}, {}} : range_of(question, page, is_full, asked->newest);
  std::erase_if(page, [&](const Message& one) { return std::ranges::count(asked->deleted, one.id); });
  const auto has_changed = [&](const Message& one) { return std::ranges::count(asked->changed, one.id); };
  if (std::ranges::any_of(page, has_changed) && ++history.outdated_pages < MOST_OUTDATED) return;
  if (question.around && !range.has(history.reads_at)) return;  // the user has gone elsewhere meanwhile

  // These copies were sent after all, although no answer said so.
  std::erase_if(history.messages, [&](const Message& copy) {
    return is_mine_alone(copy) && !copy.nonce.empty() && std::ranges::count(page, copy.nonce, &Message::nonce);
  });
  if (range.has(channel))
    writer.index.first_messages.erase(channel);
  else
    keep_first_message(writer, channel, history);
  for (Message& fresh : page)
    if (const Message* known = find_message(&history, fresh.id)) fresh.revision = known->revision + 1;

  take_in(history, question, range, std::move(page), is_full);
  history.hides_older = is_hidden;
  history.ahead = question.number;
  history.is_in_doubt &= !question.is_for_newest();
  if (question.is_for_newest()) history.has_passed_copy = std::ranges::any_of(history.messages, &Message::pending);
  bring_back_logged(history);
  history.load_error.clear();
  look_for_end(history);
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
  history.place_end = newest_confirmed(history.messages);
  history.live = Live::Cached;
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

void set_reading_place(Store& store, Snowflake channel, Snowflake message) {
  const Writer writer(store, AsOf::mine());
  HistoryState* history = look_up(writer.index.histories, channel);
  if (!history || history->reads_at == message) return;
  history->reads_at = message;
  if (!history->is_live()) return;
  if (message.value && !history->covers(message)) return history->asked.reset();  // a jump doesn't wait for other pages
  // While the place is to be loaded anew, it stays in sight.
  const bool keeps_place = message.value && (message <= history->place_end || history->live == Live::End);
  if (!history->place_end.value || keeps_place) return;
  keep_first_message(writer, channel, *history);
  let_go(*history, [&](const Message& known) { return known.id <= history->place_end; });
  history->place_end = {};
  history->has_more = true;
  history->live = Live::All;
  history->asked.reset();  // for the place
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
  if (listed && (history->live == Live::All || listed->deleted)) return;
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
  return index.first_messages.contains(post) || find_message(history, post) || (history && history->covers(post));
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
  look_for_end(*history);
}

void freeze(HistoryState& history) {
  if (history.is_live()) {
    if (!history.has_gap()) history.place_end = newest_confirmed(history.messages);
    history.live = Live::Old;
  }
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
