/*
 * Decides which news may be written to the store's tables. One counter, Dates::now, numbers
 * dispatches, questions and my own changes, and take_news compares those numbers through is_older
 * before a caller writes. A change runs from begin_change through AsOf::taken to end_change;
 * dispatches that hear receives meanwhile are kept, and those held back are heard again when a
 * change ends. The methods at the end drop derived values and raise revisions, so that readers
 * work them out anew.
 */
#include "store/store.h"

#include <algorithm>
#include <utility>

#include "store/writer.h"

namespace store {

Store::Store() : index_(std::make_unique<Index>()) {}
Store::~Store() = default;
Store::Store(Store&&) noexcept = default;

// Words and colours belong to the person at this machine and outlast the account.
Store& Store::operator=(Store&& other) noexcept {
  // other is given what has to stay here before its tables and index are moved over whole;
  // afterwards our own values would be gone.
  other.tables_.color_saturation = tables_.color_saturation;
  std::swap(other.index_->unnamed, index_->unnamed);
  std::swap(other.index_->someone, index_->someone);
  tables_ = std::move(other.tables_);
  index_ = std::move(other.index_);
  return *this;
}

AsOf AsOf::asked(const Store& store) {
  // Taken when the question is asked, not when its answer comes, so whatever is told in between
  // has a higher number and wins.
  return {Kind::Asked, Writer::index_of(store).dates.now};
}

AsOf AsOf::taken_back(const Store& store) {
  return {Kind::TakenBack, Writer::index_of(store).dates.now};
}

AsOf AsOf::taken(Store& store, uint32_t change) {
  Dates& dates = Writer(store, mine()).index.dates;
  if (const auto place = dates.changes.find(change); place != dates.changes.end()) place->second = ++dates.now;
  return {Kind::Taken, change};
}

bool Dates::has_unanswered_change(const Date& date) const {
  return std::ranges::any_of(changes, [&](const auto& change) { return !change.second && date.mine >= change.first; });
}

// An answered change counts too if its answer came after the question: with an answer at 8, a
// question asked at 6 may still show the state before the change.
bool Dates::was_asked_before_change(AsOf news) const {
  return std::ranges::any_of(changes, [&](const auto& change) {
    const auto [begun, answered] = change;
    return !answered || answered > news.moment_;
  });
}

bool Dates::is_older(const Date& date, AsOf news) const {
  const uint32_t told = std::max({all, date.told, date.anew});
  switch (news.kind_) {
  case AsOf::Kind::Now:
    return true;
  case AsOf::Kind::Mine:
    return !shown_again || date.anew <= shown_again;  // what was removed since isn't changed any more
  case AsOf::Kind::Taken: {
    const auto change = changes.find(news.moment_);
    // A change that has ended is no longer found, so its answer must be written before end_change.
    if (change == changes.end() || std::max(all, date.anew) > news.moment_) return false;
    return date.mine <= news.moment_ || date.mine == change->second;  // the later change was this very answer
  }
  case AsOf::Kind::Asked:
    // For a question asked at 5, a dispatch told at 7 makes the answer too old, while one told at
    // 3 lets it through unless a change is in the way.
    return std::max(told, date.mine) <= news.moment_ && !(is_changing(date) && was_asked_before_change(news));
  case AsOf::Kind::Again:
  case AsOf::Kind::TakenBack:
    return told <= news.moment_;
  case AsOf::Kind::Before:
    return !told && !date.mine;
  }
}

bool Writer::take_news(Date& date) const {
  Dates& dates = index.dates;
  if (!dates.is_older(date, as_of_)) return false;
  switch (as_of_.kind_) {
  case AsOf::Kind::Now:
  case AsOf::Kind::Again:
    if (dates.is_changing(date)) {
      // Tells hear and end_change that this dispatch needs another hearing.
      dates.has_held_back = true;
      return false;
    }
    // An earlier change of mine may be shown once more, on top of this.
    dates.has_held_back |= !dates.changes.empty() && date.anew >= dates.changes.begin()->first;
    date.told = as_of_.is_now() ? ++dates.now : as_of_.moment_;
    return true;
  case AsOf::Kind::Taken:
    // What was reported since the request may be older or newer than the change, so it is heard again.
    if (date.told > as_of_.moment_)
      for (Dates::Dispatch& dispatch : dates.dispatches) dispatch.is_unheard |= dispatch.as_of.moment_ > as_of_.moment_;
    date.told = std::min(date.told, as_of_.moment_);
    dates.last_written = date.mine = dates.changes[as_of_.moment_];
    return true;
  case AsOf::Kind::Mine:
    dates.last_written = date.mine = ++dates.now;
    return true;
  default:
    // These kinds leave the date as it is, so they don't stand in the way of later news.
    return true;
  }
}

bool Writer::take_last_word(Date& date) const {
  if (!as_of_.is_now()) return take_news(date);
  // Replaces the whole date, my own write included, so a removal isn't held back by an open
  // change.
  date = {.anew = ++index.dates.now};
  return true;
}

bool take_news(Store& store, Date& date, AsOf as_of) {
  return Writer(store, as_of).take_news(date);
}

bool is_changing(const Store& store, const Date& date) {
  return Writer::index_of(store).dates.is_changing(date);
}

bool has_open_changes(const Store& store) {
  return !Writer::index_of(store).dates.changes.empty();
}

uint32_t begin_change(Store& store) {
  Dates& dates = Writer(store, AsOf::mine()).index.dates;
  // 0 stands for no answer yet, and the moment of beginning serves as the change's id.
  return dates.changes.emplace(++dates.now, 0).first->first;
}

void end_change(Store& store, uint32_t change) {
  Dates& dates = Writer(store, AsOf::mine()).index.dates;
  if (!dates.changes.erase(change)) return;
  auto dispatches = std::exchange(dates.dispatches, {});
  for (auto& [as_of, hear, is_unheard] : dispatches) {
    if (!is_unheard) continue;
    dates.has_held_back = false;
    hear(as_of);
    // What another open change still holds back stays marked for the next end_change.
    is_unheard = dates.has_held_back;
  }
  if (!dates.changes.empty()) dates.dispatches = std::move(dispatches);
}

void show_again(Store& store, uint32_t change, const std::function<void()>& show) {
  uint32_t& shown_again = Writer(store, AsOf::mine()).index.dates.shown_again;
  shown_again = change;
  show();
  shown_again = 0;
}

bool has_written(const Store& store, uint32_t change) {
  return Writer::index_of(store).dates.last_written >= change;
}

void set_my_changes_aside(Store& store, bool are_aside) {
  Writer(store, AsOf::mine()).index.dates.are_changes_aside = are_aside;
}

void hear(Store& store, std::function<void(AsOf)> dispatch) {
  Dates& dates = Writer(store, AsOf::now()).index.dates;
  dates.has_held_back = false;
  dispatch(AsOf::now());
  // If the dispatch wrote at 8 and 9, this is 10: heard again, it may replace its own writes but
  // nothing told from 11 on.
  const AsOf again(AsOf::Kind::Again, ++dates.now);  // later than all that it has just written
  if (!dates.changes.empty()) dates.dispatches.push_back({again, std::move(dispatch), dates.has_held_back});
}

void Writer::guild_changed(Snowflake guild) const {
  index.guilds.erase(guild);
  if (!index.channel_permissions.empty()) index.channel_permissions.clear();
  index.mentions.reset();
  ++tables_.revisions.guilds;
  ++tables_.revisions.channels;
  freeze_hidden_lists(*this, guild);
}

void Writer::reads_changed(const Channel& channel) const {
  ++tables_.revisions.read_states;
  index.mentions.reset();
  if (!channel.guild_id) return;
  if (GuildIndex* guild = look_up(index.guilds, *channel.guild_id)) {
    guild->unread.reset();
    guild->mentions.reset();
  }
}

void Writer::private_channels_changed() const {
  index.private_lists.reset();
  ++tables_.revisions.channels;
}

void Writer::names_changed() const {
  index.joined_names.clear();
  ++tables_.revisions.people;
}

void Writer::emojis_changed() const {
  index.emojis.reset();
  ++tables_.revisions.guilds;
}

}
