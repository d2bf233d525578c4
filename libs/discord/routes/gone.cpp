#include "discord/routes/gone.h"

namespace discord::routes {
namespace {

struct Leaving {
  http::Method method;
  std::string_view before_id, after_id{};
};

constexpr Leaving LEAVINGS[] = {
    {http::Method::Delete, "/users/@me/guilds/"},
    {http::Method::Delete, "/guilds/"},
    {http::Method::Post, "/guilds/", "/delete"},
    {http::Method::Delete, "/channels/"},
};

}

std::optional<Snowflake> place_given_up(const Call& call) {
  const std::string_view path = std::string_view(call.path).substr(0, call.path.find('?'));
  for (const auto& [method, before, after] : LEAVINGS) {
    if (call.method != method || !path.starts_with(before) || !path.ends_with(after)) continue;
    if (const auto id = id_from(path.substr(before.size(), path.size() - before.size() - after.size()))) return id;
  }
  return {};
}

}
