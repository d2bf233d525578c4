#include "store/users.h"

#include "store/payload.h"
#include "store/writer.h"

namespace store {
namespace {

bool same_name(const User& a, const User& b) {
  return a.global_name == b.global_name && a.username == b.username;
}

// Takes what even the shortest record of a user has. The other fields may be missing, and then stay as they are known.
User with_told(const User& known, const User& told) {
  User fresh = known;
  fresh.username = told.username;
  fresh.global_name = told.global_name;
  fresh.discriminator = told.discriminator;
  fresh.avatar = told.avatar;
  if (told.primary_guild) fresh.primary_guild = told.primary_guild;
  if (told.clan) fresh.clan = told.clan;
  if (told.avatar_decoration_data) fresh.avatar_decoration_data = told.avatar_decoration_data;
  if (told.collectibles) fresh.collectibles = told.collectibles;
  if (told.display_name_styles) fresh.display_name_styles = told.display_name_styles;
  return fresh;
}

// Conversations have copies of their recipients.
void renew_recipient(const Writer& writer, const User& user) {
  for (const Snowflake id : writer.index.private_channels)
    for (User& recipient : writer->channels.at(id).recipients.make())
      if (recipient.id == user.id) recipient = user;
}

void put_user(const Writer& writer, User&& user) {
  User& known = writer->users[user.id];
  const bool is_renamed = !same_name(known, user);
  if (is_renamed || known.avatar != user.avatar) renew_recipient(writer, user);
  known = std::move(user);
  if (is_renamed) writer.names_changed();
  ++writer->revisions.people;
}

}

const User* user(const Store& store, Snowflake id) {
  return is_me(store, id) ? &*store->me : look_up(store->users, id);
}

bool is_me(const Store& store, Snowflake user) {
  return store->me && store->me->id == user;
}

const User& as_known(const Store& store, const User& copy) {
  const User* known = user(store, copy.id);
  return known ? *known : copy;
}

const User& author(const Store& store, const Message& message) {
  return message.webhook_id ? message.author : as_known(store, message.author);
}

void meet_user(Store& store, const User& told, AsOf as_of) {
  if (told.username.empty()) return;
  const Writer writer(store, as_of.of_others());
  const User* known = look_up(writer->users, told.id);
  if (known && (as_of.is_before_everything() || is_me(store, told.id))) return;  // my own record comes in full
  if (!writer.take_news(writer.index.dates.users[told.id]) && known) return;
  User fresh = known ? with_told(*known, told) : told;
  if (!known || fresh != *known) put_user(writer, std::move(fresh));
}

void apply_user_update(Store& store, json::Reader& reader, AsOf as_of) {
  const User* known = user(store, reader.get<Snowflake>("id"));
  User fresh = known ? *known : User{};
  if (take_or_skip(reader, fresh, "user")) update_user(store, std::move(fresh), as_of);
}

void update_user(Store& store, User user, AsOf as_of) {
  const Writer writer(store, as_of);
  if (user.username.empty() || !writer.take_news(writer.index.dates.users[user.id])) return;
  if (is_me(store, user.id)) {
    // A record that is made for others says less about me than READY.
    if (!user.premium_type) user.premium_type = writer->me->premium_type;
    writer->me = user;
  }
  put_user(writer, std::move(user));
}

void set_own_server_tag(Store& store, std::optional<PrimaryGuild> tag, AsOf as_of) {
  const Writer writer(store, as_of);
  if (!writer->me || !writer.take_news(writer.index.dates.users[writer->me->id])) return;
  writer->me->primary_guild = tag;
  writer->me->clan = std::move(tag);
  if (User* known = look_up(writer->users, writer->me->id)) *known = *writer->me;
  ++writer->revisions.people;
}

}
