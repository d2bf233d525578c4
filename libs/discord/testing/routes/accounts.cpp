#include <fmt/format.h>

#include "discord/testing/hosts.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

Answer signed_in(const Person& person) {
  return ok(json::object({{"token", person.token}, {"user_id", person.id}}));
}

Answer log_in(Call& call) {
  Person* const person = call.world.person_by_name(call.body["login"].text());
  if (!person || person->password != call.body["password"].text())
    return error(400, "Login or password is invalid.", 50035);
  return signed_in(*person);
}

Answer sign_up(Call& call) {
  if (!call.body["consent"].boolean()) return error(400, "Accept the rules first.", 50035);
  const std::string name(call.body["username"].text());
  if (name.empty() || call.world.person_by_name(name)) return error(400, "That name is taken.", 50035);
  Person& person = call.world.add_person(name, std::string(call.body["password"].text()));
  person.documents["account"] = json::object({{"email", call.body["email"]}});
  return signed_in(person);
}

Answer log_out(Call&) {
  return done();
}

Answer gateway_address(Call&) {
  return ok(json::object({{"url", fmt::format("wss://{}", GATEWAY_HOST)}}));
}

// clang-format off
constexpr Route ROUTES[] = {
    {"POST", "/auth/login", log_in, true},
    {"POST", "/auth/register", sign_up, true},
    {"POST", "/auth/logout", log_out},
    {"GET", "/gateway", gateway_address, true},
};
// clang-format on

}

extern const Subject ACCOUNTS{.routes = ROUTES};

}
