// Accounts of other platforms. Nobody signs in there: the callback of an authorisation follows at once, and a domain's
// proof counts as published the second time it is asked for.
#include <fmt/format.h>

#include "base/text/strings.h"
#include "discord/testing/routes.h"

namespace discord::testing {
namespace {

using json::object, json::Value;

Value connection(std::string_view type, std::string_view name, Value metadata = {}) {
  return object({{"type", type},
                 {"id", new_id()},
                 {"name", name},
                 {"verified", true},
                 {"revoked", false},
                 {"visibility", 1},
                 {"show_activity", true},
                 {"metadata_visibility", 1},
                 {"metadata", std::move(metadata)}});
}

std::vector<Value>& mine(Call& call) {
  return call.me->collections["connections"];
}

Value& named(Call& call) {
  for (Value& linked : mine(call))
    if (linked["type"].text() == call.parts[0] && linked["id"].text() == call.parts[1]) return linked;
  refuse(404, "Unknown Connection", 10017);
}

Answer changed(Call& call) {
  call.world.tell(call.me->id, "USER_CONNECTIONS_UPDATE", object({{"user_id", call.me->id}}));
  return done();
}

// An account that is linked again is still listed once.
Answer link(Call& call, std::string_view type, std::string_view name) {
  std::erase_if(mine(call), [&](const Value& linked) { return linked["type"] == type && linked["name"] == name; });
  mine(call).push_back(connection(type, name));
  return changed(call);
}

Answer list(Call& call) {
  return ok(mine(call));
}

Answer change(Call& call) {
  named(call) = merged(named(call), only(call.body, {"visibility", "show_activity", "metadata_visibility"}));
  return changed(call);
}

Answer remove(Call& call) {
  std::erase(mine(call), Value(named(call)));
  return changed(call);
}

Answer authorise(Call& call) {
  const Value& state = call.me->documents["connection_state"] = text::random_hex(8);
  Answer answer =
      ok(object({{"url", fmt::format("https://{}.example/authorize?state={}", call.parts[0], state.text())}}));
  answer.afterwards = [&world = call.world, me = call.me->id,
                       callback = object({{"provider", call.parts[0]}, {"state", state}, {"code", "granted"}})] {
    world.tell(me, "USER_CONNECTIONS_CALLBACK", callback);
  };
  return answer;
}

Answer finish(Call& call) {
  if (call.body["state"] != call.me->documents["connection_state"]) return error(400, "Invalid state", 50025);
  return link(call, call.parts[0], call.me->name);
}

Answer verify_domain(Call& call) {
  if (std::exchange(call.me->documents["domain"], call.parts[0]) != Value(call.parts[0]))
    return ok(
        object({{"message", "Unable to validate domain."}, {"code", 50187}, {"proof", "dh=" + text::random_hex(20)}}),
        400);
  return link(call, "domain", call.parts[0]);
}

void furnish(World& world) {
  Person* ana = world.person_by_name("ana");
  ana->collections["connections"] = {
      connection("steam", "ana_bakes", object({{"created_at", "2019-03-05T10:00:00+00:00"}, {"game_count", "42"}}))};
}

// clang-format off
constexpr Route ROUTES[] = {
    {"GET", "/users/@me/connections", list},
    {"PATCH", "/users/@me/connections/:/:", change},
    {"DELETE", "/users/@me/connections/:/:", remove},
    {"POST", "/users/@me/connections/:/:/refresh", changed},
    {"POST", "/users/@me/connections/domain/:", verify_domain},
    {"GET", "/connections/:/authorize", authorise},
    {"POST", "/connections/:/callback", finish},
};
// clang-format on

}

extern const Subject CONNECTIONS{.routes = ROUTES, .furnish = furnish};

}
