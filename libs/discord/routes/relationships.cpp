#include "discord/routes/relationships.h"

#include "discord/model/relationship.h"
#include "discord/routes/building.h"

namespace discord::routes {
namespace {

Path relationship_path(Snowflake user) {
  return path("/users/@me/relationships/{}", user);
}

}

Route<> add_friend(Snowflake user, bool confirm_stranger) {
  return {Put, relationship_path(user), confirm_stranger ? object({{"confirm_stranger_request", true}}) : object({})};
}

Route<> add_friend_by_name(std::string_view name) {
  return {Post, path("/users/@me/relationships"), object({{"username", name}, {"discriminator", nullptr}})};
}

Route<> set_friend_nickname(Snowflake user, std::string_view nickname) {
  return {Patch, relationship_path(user), object({{"nickname", null_if_empty(nickname)}})};
}

Route<> block(Snowflake user) {
  return {Put, relationship_path(user), object({{"type", int(RelationshipType::Blocked)}})};
}

Route<> remove_relationship(Snowflake user) {
  return {Delete, relationship_path(user)};
}

Route<> set_ignored(Snowflake user, bool ignored) {
  return {ignored ? Put : Delete, path("/users/@me/relationships/{}/ignore", user)};
}

}
