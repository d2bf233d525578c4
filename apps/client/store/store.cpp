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
  other.tables_.color_saturation = tables_.color_saturation;
  std::swap(other.index_->unnamed, index_->unnamed);
  std::swap(other.index_->someone, index_->someone);
  tables_ = std::move(other.tables_);
  index_ = std::move(other.index_);
  return *this;
}

AsOf AsOf::asked(const Store& store) {
  return {Kind::Asked, Writer::index_of(store).dates.now};
}

AsOf AsOf::taken_back(const Store& store) {
  return {Kind::TakenBack, Writer::index_of(store).dates.now};
}

bool Dates::is_older(const Date& date, AsOf news) const {
  switch (news.kind_) {
  case AsOf::Kind::Now:
  case AsOf::Kind::Mine:
    return true;
  case AsOf::Kind::Asked:
    return std::max({all, date.told, date.mine}) <= news.moment_;
  case AsOf::Kind::TakenBack:
    return std::max(all, date.told) <= news.moment_;
  case AsOf::Kind::Before:
    return !all && !date.told && !date.mine;
  }
}

bool Writer::is_news(Date& date) const {
  if (as_of_.kind_ == AsOf::Kind::Now) date.told = ++index.dates.now;
  if (as_of_.kind_ == AsOf::Kind::Mine) date.mine = ++index.dates.now;
  return index.dates.is_older(date, as_of_);
}

bool is_news(Store& store, Date& date, AsOf as_of) {
  return Writer(store, as_of).is_news(date);
}

bool has_open_changes(const Store& store) {
  return Writer::index_of(store).dates.changes > 0;
}

void begin_change(Store& store) {
  Dates& dates = Writer(store, AsOf::mine()).index.dates;
  if (!dates.changes++) dates.changing_since = dates.now + 1;
}

void end_change(Store& store) {
  Dates& dates = Writer(store, AsOf::mine()).index.dates;
  if (!dates.changes || --dates.changes) return;
  for (const auto& hear : std::exchange(dates.waiting, {})) hear(store);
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
