#include "store/users.h"

#include "store/payload.h"
#include "store/writer.h"

namespace store {
namespace {

bool same_name(const User& a, const User& b) {
  return a.global_name == b.global_name && a.username == b.username;
}

// Conversations have copies of who is in them.
void renew_recipient(const Writer& writer, const User& user) {
  for (const Snowflake id : writer.index.private_channels)
    for (User& recipient : writer->channels.at(id).recipients.made())
      if (recipient.id == user.id) recipient = user;
}

// Messages have copies of who wrote them.
void renew_author(const Writer& writer, const User& user) {
  for (auto& [channel, history] : writer.index.histories)
    for (Message& message : history.messages) {
      if (message.author.id != user.id || message.webhook_id) continue;
      message.author = user;
      ++message.revision;
    }
}

}

const User* user(const Store& store, Snowflake id) {
  return is_me(store, id) ? &*store->me : look_up(store->users, id);
}

bool is_me(const Store& store, Snowflake user) {
  return store->me && store->me->id == user;
}

void remember_user(Store& store, User user) {
  if (user.username.empty()) return;
  const Writer writer(store, AsOf::before_everything());
  const Snowflake id = user.id;
  if (writer->users.try_emplace(id, std::move(user)).second) ++writer->revisions.people;
}

void apply_user_update(Store& store, json::Reader& reader, AsOf as_of) {
  const User* known = user(store, reader.get<Snowflake>("id"));
  User fresh = known ? *known : User{};
  if (take_or_skip(reader, fresh, "user")) update_user(store, std::move(fresh), as_of);
}

void update_user(Store& store, User user, AsOf as_of) {
  const Writer writer(store, as_of);
  if (user.username.empty() || !writer.is_news(writer.index.dates.users[user.id])) return;
  const bool is_stranger = !store::user(store, user.id);
  if (is_me(store, user.id)) {
    // Others see less of me than READY told.
    if (!user.premium_type) user.premium_type = writer->me->premium_type;
    writer->me = user;
  }
  User& known = writer->users[user.id];
  const bool renamed = !same_name(known, user);
  if (renamed || known.avatar != user.avatar) {
    renew_recipient(writer, user);
    if (!is_stranger) renew_author(writer, user);
  }
  known = std::move(user);
  if (renamed) writer.names_changed();
  ++writer->revisions.people;
}

void set_own_server_tag(Store& store, std::optional<PrimaryGuild> tag, AsOf as_of) {
  const Writer writer(store, as_of);
  if (!writer->me || !writer.is_news(writer.index.dates.users[writer->me->id])) return;
  writer->me->primary_guild = tag;
  writer->me->clan = std::move(tag);
  if (User* known = look_up(writer->users, writer->me->id)) *known = *writer->me;
  ++writer->revisions.people;
}

}
