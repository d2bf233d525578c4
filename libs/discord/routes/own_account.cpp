#include "discord/routes/own_account.h"

#include "discord/routes/building.h"

namespace discord::routes {

Route<AccountDetails> account_details() {
  return {Get, path("/users/@me")};
}

Route<DeviceSessions> device_sessions() {
  return {Get, path("/auth/sessions")};
}

Route<> change_username(std::string_view name, std::string_view password) {
  return {Patch, path("/users/@me"), fields_together(object({{"username", name}, {"password", password}}))};
}

Route<> send_email_code() {
  return {Put, path("/users/@me/email")};
}

Route<> verify_email_code(std::string_view code) {
  return {Post, path("/users/@me/email/verify-code"), object({{"code", code}})};
}

Route<> change_email(std::string_view email, std::string_view email_token, std::string_view password) {
  return {Patch, path("/users/@me"),
          fields_together(object({{"email", email}, {"email_token", email_token}, {"password", password}}))};
}

Route<> change_password(std::string_view password, std::string_view new_password) {
  return {Patch, path("/users/@me"), fields_together(object({{"password", password}, {"new_password", new_password}}))};
}

Route<> log_out_device(std::string_view id_hash) {
  return {Post, path("/auth/sessions/logout"), object({{"session_id_hashes", list({id_hash})}})};
}

Route<User> set_display_name(std::string_view name) {
  return {Patch, path("/users/@me"), one_field("global_name", null_if_empty(name))};
}

Route<User> set_avatar(std::string_view data_address) {
  return {Patch, path("/users/@me"), one_field("avatar", data_address)};
}

Route<> change_own_profile(std::optional<std::string> pronouns, std::optional<std::string> bio) {
  return {Patch, path("/users/@me/profile"), given_fields({{"pronouns", pronouns}, {"bio", bio}})};
}

Route<> request_own_data(const std::vector<std::string>& backends) {
  return {Post, path("/users/@me/harvest"), object({{"backends", backends}})};
}

Route<std::vector<Authorisation>> authorisations() {
  return {Get, path("/oauth2/tokens")};
}

Route<> revoke_authorisation(Snowflake id) {
  return {Delete, path("/oauth2/tokens/{}", id)};
}

}
