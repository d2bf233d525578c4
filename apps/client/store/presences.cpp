#include "store/presences.h"

#include "base/json/reader.h"
#include "base/log.h"
#include "store/payload.h"
#include "store/relationships.h"
#include "store/users.h"
#include "store/writer.h"

namespace store {
namespace {

constexpr std::string_view OFFLINE = "offline";

void add_activities(std::vector<Activity>& activities, std::optional<json::Reader> list) {
  if (!list || list->next() != json::Kind::List) return;
  for (json::Items item(*list, json::kept_whole(sizeof(Activity))); item.next();) {
    json::Reader ahead = *list;
    Activity activity;
    if (read(ahead, activity)) {
      *list = std::move(ahead);
      activities.push_back(std::move(activity));
    } else if (log::enabled(log::Level::Debug, "talverno::store")) {
      log::debug("talverno::store", "skipped activity ({}): {}", ahead.error(), to_text(list->value()));
    }
  }
}

void put_told_presence(Store& store, const json::Reader& reader, AsOf as_of, decltype(put_presence)* put) {
  auto id = reader.get<Snowflake>("user_id");
  if (auto about = part(reader, "user")) {
    if (!id.value) id = about->get<Snowflake>("id");
    // Most presences carry only the id.
    if (!is_me(store, id) && part(*about, "username")) apply_user_update(store, *about, as_of);
  }
  UserPresence fresh = read_presence(reader);
  // Some servers send only what has changed.
  if (const UserPresence* known = presence(store, id); known && reader.get<std::string>("status").empty()) {
    fresh.status = known->status;
    fresh.client_status = known->client_status;
  }
  put(store, id, std::move(fresh), as_of);
}

}

UserPresence read_presence(const json::Reader& reader) {
  UserPresence presence;
  presence.status = reader.get<std::string>("status", std::string(OFFLINE));
  presence.client_status = reader.get<ClientStatus>("client_status");
  add_activities(presence.activities, part(reader, "activities"));
  return presence;
}

void put_presence(Store& store, Snowflake user, UserPresence presence, AsOf as_of) {
  if (!user.value) return;
  const Writer writer(store, as_of);
  writer->presences[user] = std::move(presence);
  ++writer->revisions.presences;
}

void put_guild_presence(Store& store, Snowflake user, UserPresence presence, AsOf as_of) {
  const bool is_friend = relationship_type(store, user) == RelationshipType::Friend;
  if (!is_friend || !store->presences.contains(user)) put_presence(store, user, std::move(presence), as_of);
}

const UserPresence* presence(const Store& store, Snowflake user) {
  return look_up(store->presences, user);
}

std::span<const Activity> activities(const Store& store, Snowflake user) {
  if (is_me(store, user)) return store->own_activities;
  const UserPresence* known = presence(store, user);
  return known ? std::span(known->activities) : std::span<const Activity>();
}

std::string_view user_status(const Store& store, Snowflake user) {
  if (is_me(store, user)) {
    const std::string_view status = store->own_status;
    return status == "invisible" ? OFFLINE : status.empty() ? "online" : status;
  }
  const UserPresence* known = presence(store, user);
  return known ? known->status : OFFLINE;
}

std::string_view status_with_mobile(const Store& store, Snowflake user) {
  const std::string_view status = user_status(store, user);
  const UserPresence* known = presence(store, user);
  if (!known || status != "online") return status;
  const ClientStatus& on = known->client_status;
  return on.mobile == "online" && on.desktop.empty() && on.web.empty() ? "mobile" : status;
}

void apply_presence(Store& store, json::Reader& reader, AsOf as_of) {
  const bool is_of_guild = reader.get<Snowflake>("guild_id").value;
  put_told_presence(store, reader, as_of, is_of_guild ? put_guild_presence : put_presence);
}

void apply_guild_presence(Store& store, json::Reader& reader, AsOf as_of) {
  put_told_presence(store, reader, as_of, put_guild_presence);
}

void apply_sessions_replace(Store& store, json::Reader& reader, AsOf as_of) {
  std::vector<Activity> of_all, of_each;
  bool has_all = false;
  for_each(reader, [&](json::Reader& session) {
    const bool is_all = session.get<std::string>("session_id") == "all";
    has_all |= is_all;
    add_activities(is_all ? of_all : of_each, part(session, "activities"));
  });
  const Writer writer(store, as_of);
  writer->own_activities = std::move(has_all ? of_all : of_each);
  ++writer->revisions.presences;
}

}
