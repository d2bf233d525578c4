#include "store/members.h"

#include <algorithm>

#include "base/json/reader.h"
#include "discord/api/service_clock.h"
#include "discord/model/lenient.h"
#include "discord/model/member_list_id.h"
#include "store/channels.h"
#include "store/message_words.h"
#include "store/payload.h"
#include "store/typing.h"
#include "store/users.h"
#include "store/writer.h"
#include "text/format/local_time.h"

namespace store {
namespace {

void member_changed(const Writer& writer, Snowflake guild, Snowflake user) {
  if (writer->me && writer->me->id == user) writer.guild_changed(guild);  // my roles decide what I see
  ++writer->revisions.people;
}

int64_t moment_in(json::Reader& reader) {
  std::string text;
  return take(reader, text) ? format::unix_ms_of(text).value_or(0) : 0;
}

void read_member(const Writer& writer, MemberDates& dates, json::Reader& reader, Member& member) {
  const auto is_deleted = [&](Snowflake role) { return writer.index.dates.roles[role].anew > 0; };
  for (json::Members field(reader); field.next();) {
    if (field.key == "nick" && writer.take_news(dates.nick))
      take(reader, member.nick);
    else if (field.key == "roles" && writer.take_news(dates.roles) && take(reader, member.roles))
      std::erase_if(member.roles, is_deleted);
    else if (field.key == "display_name_styles" && writer.take_news(dates.styles))
      take(reader, member.display_name_styles);
    else if (field.key == "communication_disabled_until" && writer.take_news(dates.timeout))
      member.timed_out_until = moment_in(reader) / 1000;
    else if (field.key == "joined_at" && writer.take_news(dates.joined))
      member.joined = snowflake_at(moment_in(reader));
    else if (field.key == "pending" && writer.take_news(dates.pending))
      take(reader, member.is_pending);
  }
}

std::vector<Snowflake> people_mentioned_in(std::string_view text) {
  std::vector<Snowflake> people;
  for (size_t at; (at = text.find("<@")) != text.npos;) {
    text.remove_prefix(at + 2);
    if (text.starts_with('!')) text.remove_prefix(1);
    if (const auto id = discord::model::id_from(text.substr(0, text.find('>')))) people.push_back(*id);
  }
  return people;
}

Snowflake member_id(const json::Reader& reader) {
  if (const auto id = reader.get<Snowflake>("user_id"); id.value) return id;
  const auto user = part(reader, "user");
  return user ? user->get<Snowflake>("id") : Snowflake{};
}

}

void forget_members(const Writer& writer, Snowflake guild) {
  if (auto* members = look_up(writer->members, guild))
    std::erase_if(*members, [&](const auto& entry) { return !writer->me || entry.first != writer->me->id; });
  std::erase_if(writer->requested_members, [&](const auto& asked) { return asked.first == guild; });
  writer.index.dates.members.erase(guild);
  ++writer->revisions.people;
}

const Member* member(const Store& store, std::optional<Snowflake> guild, Snowflake user) {
  const auto* members = guild ? members_of(store, *guild) : nullptr;
  return members ? look_up(*members, user) : nullptr;
}

const ById<Member>* members_of(const Store& store, Snowflake guild) {
  return look_up(store->members, guild);
}

bool is_timed_out(const Store& store, Snowflake guild, Snowflake user) {
  const Member* known = member(store, guild, user);
  return known && known->timed_out_until > int64_t(discord::http::service_now_ms() / 1000);
}

std::optional<std::pair<Snowflake, std::string>> member_list_id(const Store& store, Snowflake id) {
  const Channel* place = main_channel(store, id);
  if (!place || !place->guild_id) return {};
  const Snowflake guild = *place->guild_id;
  const Role* everyone = role(store, guild, guild);
  const Permissions granted = everyone ? everyone->permissions : Permissions{};
  return std::pair(guild, discord::model::member_list_id(guild, granted, place->permission_overwrites));
}

const MemberList* member_list(const Store& store, Snowflake channel) {
  const auto id = member_list_id(store, channel);
  return id ? look_up(store->member_lists, *id) : nullptr;
}

MemberCounts member_counts(const Store& store, Snowflake id) {
  if (const auto* counts = look_up(Writer::index_of(store).member_counts, id)) return *counts;
  const Guild* known = guild(store, id);
  return {.members = known ? known->member_count.value_or(0) : 0};
}

bool is_unasked_member(const Store& store, Snowflake guild, Snowflake user) {
  const auto* told = look_up(Writer::index_of(store).dates.members, guild);
  const bool is_known = is_me(store, user) || (member(store, guild, user) && told && told->contains(user));
  return !is_known && !store->requested_members.contains({guild, user});
}

std::vector<Snowflake> missing_members_in(const Store& store, Snowflake guild, std::span<const Message> messages) {
  std::vector<Snowflake> missing;
  const auto look_at = [&](const User& user) {
    if (!user.bot && is_unasked_member(store, guild, user.id)) missing.push_back(user.id);
  };
  for (const Message& message : messages) {
    if (!message.member && !message.webhook_id) look_at(message.author);
    if (const auto& answered = message.referenced_message; answered && !answered->webhook_id) look_at(answered->author);
    std::ranges::for_each(message.mentions, look_at);
    // The service doesn't name the people whom a card mentions.
    for (const std::string_view text : card_texts(message))
      for (const Snowflake id : people_mentioned_in(text)) look_at({.id = id});
  }
  std::ranges::sort(missing);
  missing.erase(std::ranges::unique(missing).begin(), missing.end());
  return missing;
}

void note_members_requested(Store& store, Snowflake guild, std::span<const Snowflake> users) {
  const Writer writer(store, AsOf::mine());
  for (const Snowflake user : users) writer->requested_members.emplace(guild, user);
}

std::vector<Snowflake> unanswered_members(const Store& store, Snowflake guild) {
  const auto* told = look_up(Writer::index_of(store).dates.members, guild);
  std::vector<Snowflake> unanswered;
  for (const auto& [place, user] : store->requested_members)
    if (place == guild && !(told && told->contains(user))) unanswered.push_back(user);
  return unanswered;
}

void apply_member_update(Store& store, Snowflake guild, json::Reader& reader, AsOf as_of) {
  const Snowflake id = member_id(reader);
  const Writer writer(store, as_of);
  if (!id.value || (!as_of.is_now() && !writer->guilds.contains(guild))) return;
  MemberDates& dates = writer.index.dates.members[guild][id];
  if (!member(store, guild, id)) {
    if (!writer.index.dates.is_older(dates.joined, as_of)) return;  // has left since
    // For a while the service still finds members who have left.
    if (!as_of.is_now() && format::unix_ms_of(reader.get<std::string>("joined_at")).value_or(0) < dates.left_ms) return;
  }
  auto about = part(reader, "user");
  read_member(writer, dates, reader, writer->members[guild][id]);
  if (about && !is_me(store, id)) apply_user_update(store, *about, as_of.of_others());
  member_changed(writer, guild, id);
}

void remove_member(Store& store, Snowflake guild, Snowflake user, AsOf as_of) {
  const Writer writer(store, as_of);
  if (writer->me && writer->me->id == user) return;
  MemberDates& dates = writer.index.dates.members[guild][user] = {.left_ms = format::now_ms()};
  writer.take_last_word(dates.joined);
  auto* members = look_up(writer->members, guild);
  if (members && members->erase(user)) member_changed(writer, guild, user);
  stop_typing(store, guild, user, as_of);
}

void apply_member_remove(Store& store, json::Reader& reader, AsOf as_of) {
  remove_member(store, reader.get<Snowflake>("guild_id"), member_id(reader), as_of);
}

bool has_left(const Store& store, Snowflake guild, Snowflake user) {
  const auto* told = look_up(Writer::index_of(store).dates.members, guild);
  const auto* dates = told ? look_up(*told, user) : nullptr;
  return dates && dates->left_ms && !member(store, guild, user);
}

void update_member(Store& store, Snowflake guild, Snowflake user, const PartialMember& fresh, AsOf as_of) {
  const Writer writer(store, as_of);
  MemberDates& dates = writer.index.dates.members[guild][user];
  Member& known = writer->members[guild][user];
  const auto changes = [&](Date& date, auto& value, const auto& told) {
    if (!writer.take_news(date) || value == told) return false;
    value = told;
    return true;
  };
  const bool has_other_name = changes(dates.nick, known.nick, fresh.nick);
  const bool has_other_roles = changes(dates.roles, known.roles, fresh.roles);
  const bool has_other_styles = changes(dates.styles, known.display_name_styles, fresh.display_name_styles);
  if (has_other_name || has_other_roles || has_other_styles) member_changed(writer, guild, user);
}

void set_member_role(Store& store, Snowflake guild, Snowflake user, Snowflake role, bool has, AsOf as_of) {
  const Writer writer(store, as_of);
  if (!as_of.is_now() && !member(store, guild, user)) return;  // their other roles are unknown
  if (!writer.take_news(writer.index.dates.members[guild][user].roles)) return;
  Member& known = writer->members[guild][user];
  std::erase(known.roles, role);
  if (has) known.roles.push_back(role);
  member_changed(writer, guild, user);
}

}
