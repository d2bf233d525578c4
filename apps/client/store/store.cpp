#include "store/store.h"

#include <algorithm>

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

bool Dates::is_older(uint32_t date, AsOf told) const {
  switch (told.kind_) {
  case AsOf::Kind::Before:
    return !date && !all;
  case AsOf::Kind::Asked:
    return std::max(date, all) <= told.word_;
  case AsOf::Kind::Mine:
  case AsOf::Kind::Now:
    return true;
  }
}

bool Writer::is_news(uint32_t& date) const {
  if (as_of_.is_now()) date = ++index.dates.now;
  return index.dates.is_older(date, as_of_);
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
