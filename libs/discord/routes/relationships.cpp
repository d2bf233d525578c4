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
  // Accounts of the older kind are known by a name and four digits: "bob#4998".
  constexpr size_t DIGITS = 4;
  const size_t mark = name.rfind('#');
  const bool has_number = mark != name.npos && mark > 0 && name.size() == mark + 1 + DIGITS &&
                          name.find_first_not_of("0123456789", mark + 1) == name.npos;
  const std::string_view number = has_number ? name.substr(mark + 1) : "";
  return {Post, path("/users/@me/relationships"),
          object({{"username", has_number ? name.substr(0, mark) : name}, {"discriminator", null_if_empty(number)}})};
}

Route<> set_friend_nickname(Snowflake user, std::string_view nickname) {
  return {Patch, relationship_path(user), one_field("nickname", null_if_empty(nickname))};
}

Route<> block(Snowflake user) {
  return {Put, relationship_path(user), object({{"type", int(RelationshipType::Blocked)}})};
}

Route<> remove_relationship(Snowflake user) {
  return {Delete, relationship_path(user)};
}

Route<> set_ignored(Snowflake user, bool ignored) {
  Route<> route(ignored ? Put : Delete, path("/users/@me/relationships/{}/ignore", user));
  route.context = "User Profile";
  return route;
}

}
