#pragma once

#include <vector>

#include "discord/model/account.h"
#include "discord/model/user.h"
#include "discord/routes/route.h"

// The signed-in user's name, login and profile.
namespace discord::routes {

Route<AccountDetails> account_details();
Route<DeviceSessions> device_sessions();

// The service may want MFA for these: they go through app::send_account_request.
Route<> change_username(std::string_view name, std::string_view password);
Route<> send_email_code();
Route<> verify_email_code(std::string_view code);  // answers with the e-mail token
Route<> change_email(std::string_view email, std::string_view email_token, std::string_view password);
Route<> change_password(std::string_view password, std::string_view new_password);  // answers with a new login token
Route<> log_out_device(std::string_view id_hash);

Route<User> set_display_name(std::string_view name);  // empty: the user name shows
Route<User> set_avatar(std::string_view data_address);
Route<> change_own_profile(std::optional<std::string> pronouns, std::optional<std::string> bio);  // none: as it is

Route<> request_own_data(const std::vector<std::string>& backends);

Route<std::vector<Authorisation>> authorisations();
Route<> revoke_authorisation(Snowflake id);

}
