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

void Writer::guild_changed(Snowflake guild) const {
  index.guilds.erase(guild);
  if (!index.channel_permissions.empty()) index.channel_permissions.clear();
  index.mentions.reset();
  ++tables_.revisions.guilds;
  ++tables_.revisions.channels;
  freeze_hidden_lists(store_, guild);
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
