#include "discord/routes/connections.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<> change_connection(std::string_view type, std::string_view id, std::string_view key, const Value& value) {
  return {Patch, path("/users/@me/connections/{}/{}", type, id), one_field(key, value)};
}

Route<> remove_connection(std::string_view type, std::string_view id) {
  return {Delete, path("/users/@me/connections/{}/{}", type, id)};
}

Route<> refresh_connection(std::string_view type, std::string_view id) {
  return {Post, path("/users/@me/connections/{}/{}/refresh", type, id)};
}

Route<Value> renew_access_token(std::string_view type, std::string_view id) {
  return {Get, path("/users/@me/connections/{}/{}/access-token", type, id)};
}

Route<Value> authorise_connection(std::string_view type, std::optional<std::string> handle) {
  return {Get, path("/connections/{}/authorize?handle={}", type, handle)};
}

Route<> finish_connection(const Value& callback) {
  const std::string_view provider = callback["provider"].text();
  return {Post, path("/connections/{}/callback", provider),
          object({{"code", callback["code"]},
                  {"state", callback["state"]},
                  {"openid_params", callback["openid_params"]},
                  {"insecure", false},
                  {"friend_sync", provider == "facebook" || provider == "contacts"}})};
}

Route<> verify_domain(std::string_view domain) {
  return {Post, path("/users/@me/connections/domain/{}", domain), object({})};
}

}
