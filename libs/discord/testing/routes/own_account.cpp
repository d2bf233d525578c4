// Name, e-mail address, password, profile and devices. In the furnished world cleo has an authenticator app. Such apps
// always show 123456, and the code in every e-mail is 654321.
#include <algorithm>

#include "base/text/strings.h"
#include "discord/testing/edits.h"
#include "discord/testing/records.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object, json::list, json::Value;

constexpr std::string_view TOTP_CODE = "123456", EMAIL_CODE = "654321";

// Each secret can be used once.
bool uses_up(Value& secret, std::string_view given) {
  const bool matches = !given.empty() && secret.text() == given;
  if (matches) secret = nullptr;
  return matches;
}

std::string fresh_secret(Call& call, std::string_view name) {
  return std::string((call.me->documents[std::string(name)] = text::random_hex(12)).text());
}

bool has_authenticator(Call& call) {
  return call.me->documents["account"]["mfa_enabled"].boolean();
}

bool is_confirmed(Call& call) {
  return uses_up(call.me->documents["mfa_token"],
                 net::find_header(call.request.headers, "X-Discord-MFA-Authorization").value_or(""));
}

Answer demand_mfa(Call& call) {
  const Value methods = has_authenticator(call) ? list({object({{"type", "totp"}}), object({{"type", "backup"}})})
                                                : list({object({{"type", "password"}})});
  const Value demand = object({{"ticket", fresh_secret(call, "mfa_ticket")}, {"methods", methods}});
  return ok(object({{"message", "Two factor is required for this operation"}, {"code", 60003}, {"mfa", demand}}), 401);
}

Answer finish_mfa(Call& call) {
  const std::string_view proof = has_authenticator(call) ? TOTP_CODE : call.me->password;
  if (call.body["data"].text() != proof || !uses_up(call.me->documents["mfa_ticket"], call.body["ticket"].text()))
    return error(400, "Invalid two-factor code", 60008);
  return ok(object({{"token", fresh_secret(call, "mfa_token")}}));
}

Answer own_record(Call& call) {
  return ok(merged(user_record(*call.me), call.me->documents["account"]));
}

Answer change_login(Call& call) {
  Person& me = *call.me;
  if (call.body["password"].text() != me.password) refuse_field("password", "Password does not match.");
  if (has_authenticator(call) && !is_confirmed(call)) return demand_mfa(call);
  if (call.body.has("username")) {
    require_text(call.body, "username", 2, 32);
    if (call.world.person_by_name(call.body["username"].text())) refuse_field("username", "Username is unavailable.");
    me.name = call.body["username"].text();
    change_user(call.world, me, {});
  }
  if (call.body.has("email")) {
    if (!uses_up(me.documents["email_token"], call.body["email_token"].text()))
      refuse_field("email_token", "Invalid token.");
    me.documents["account"].set("email", call.body["email"]);
  }
  if (call.body.has("new_password")) {
    require_text(call.body, "new_password", 8, 72);
    me.password = call.body["new_password"].text();
    me.token += text::random_hex(2);
    auto& devices = me.collections["devices"];
    devices.resize(std::min<size_t>(devices.size(), 1));  // the others are logged out
  }
  return ok(merged(merged(user_record(me), me.documents["account"]), object({{"token", me.token}})));
}

Answer change_own_record(Call& call) {
  if (call.body.has("username") || call.body.has("email") || call.body.has("new_password")) return change_login(call);
  Value fields = only(call.body, {"global_name", "avatar"});
  keep_picture(call.world, fields, "avatar", "avatars/" + to_string(call.me->id));
  change_user(call.world, *call.me, fields);
  return own_record(call);
}

Answer change_profile(Call& call) {
  Value& profile = call.me->documents["profile"];
  profile = merged(profile, only(call.body, {"bio", "pronouns"}));
  return ok(profile);
}

Answer verify_email_code(Call& call) {
  if (call.body["code"].text() != EMAIL_CODE) refuse_field("code", "Invalid verification code");
  return ok(object({{"token", fresh_secret(call, "email_token")}}));
}

Answer devices(Call& call) {
  return ok(object({{"user_sessions", call.me->collections["devices"]}}));
}

Answer log_out_devices(Call& call) {
  if (!is_confirmed(call)) return demand_mfa(call);
  for (const Value& hash : call.body["session_id_hashes"].items())
    std::erase_if(call.me->collections["devices"], [&](const Value& device) { return device["id_hash"] == hash; });
  return done();
}

Answer authorisations(Call& call) {
  return ok(call.me->collections["authorisations"]);
}

Answer revoke(Call& call) {
  const auto is_meant = [&](const Value& token) { return id_of(token["id"]) == call.id(0); };
  return std::erase_if(call.me->collections["authorisations"], is_meant) ? done() : error(404, "Unknown Token", 10012);
}

Answer accept(Call&) {
  return done();
}

void furnish(World& world) {
  const auto device = [](const char* os, const char* platform, int64_t hours_ago) {
    return object({{"id_hash", text::random_hex(8)},
                   {"approx_last_used_time", timestamp(-3600 * hours_ago)},
                   {"client_info", object({{"os", os}, {"platform", platform}, {"location", "Lisbon, Portugal"}})}});
  };
  for (auto& [id, person] : world.people) {
    person.documents["account"] =
        object({{"email", person.name + "@example.org"}, {"phone", nullptr}, {"mfa_enabled", person.name == "cleo"}});
    person.collections["devices"] = {device("Linux", "Desktop", 0), device("Android", "Mobile", 30)};
    person.collections["authorisations"] = {object(
        {{"id", new_id()},
         {"scopes", list({"identify", "guilds"})},
         {"application", object({{"id", new_id()}, {"name", "Recipe Box"}, {"description", "Keeps your recipes."}})}})};
  }
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/users/@me", own_record},
    {"PATCH", "/users/@me", change_own_record},
    {"PATCH", "/users/@me/profile", change_profile},
    {"PUT", "/users/@me/email", accept},
    {"POST", "/users/@me/email/verify-code", verify_email_code},
    {"POST", "/users/@me/harvest", accept},
    {"POST", "/mfa/finish", finish_mfa},
    {"GET", "/auth/sessions", devices},
    {"POST", "/auth/sessions/logout", log_out_devices},
    {"GET", "/oauth2/tokens", authorisations},
    {"DELETE", "/oauth2/tokens/:", revoke},
};
// clang-format on

}

extern const Subject OWN_ACCOUNT{.routes = ROUTES, .furnish = furnish};

}
