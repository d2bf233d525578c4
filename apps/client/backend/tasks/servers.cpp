#include "backend/tasks/servers.h"

#include <algorithm>

#include "backend/events/requests.h"
#include "base/json/parse.h"
#include "base/text/encodings.h"
#include "discord/model/guild_features.h"
#include "discord/routes/invites.h"
#include "text/i18n.h"

namespace backend {
namespace {

using commands::CreateServer, commands::JoinServer;
using discord::http::ApiResult, discord::http::failed;
using i18n::translate;

// An id that is sent as a number has lost its last digits.
std::optional<Snowflake> text_id(const json::Value& value) {
  return value.kind() == json::Kind::Text ? discord::model::id_from(value) : std::nullopt;
}

discord::http::Header join_context(const json::Value& invite, Snowflake guild) {
  const json::Value context = json::object({{"location", "Join Guild"},
                                            {"location_guild_id", guild},
                                            {"location_channel_id", invite["channel"]["id"]},
                                            {"location_channel_type", invite["channel"]["type"]}});
  return {"X-Context-Properties", text::base64(to_text(context))};
}

net::Task<ApiResult<Snowflake>> join(discord::http::ApiClient api, JoinServer join) {
  // Codes come out of messages, too: nothing but a code may end up in the path.
  const auto code = discord::http::parse_invite_code(join.code);
  if (!code) co_return failed(std::string(translate("The invite is invalid or has expired.")));
  const auto invite = co_await send(api, routes::invite(*code, join.input));
  if (!invite && invite.error().status == 404)
    co_return failed(std::string(translate("The invite is invalid or has expired.")));
  if (!invite) co_return std::unexpected(invite.error());

  auto guild = text_id((*invite)["guild"]["id"]);
  if (!guild) guild = text_id((*invite)["guild_id"]);
  if (!guild) co_return failed(std::string(translate("That invite isn't to a server.")));

  const auto answer =
      co_await send(api, routes::accept_invite(*code, join.session_id), {join_context(*invite, *guild)});
  if (!answer) co_return std::unexpected(answer.error());
  constexpr uint64_t WITHOUT_APPLYING = 1 << 3;  // of an invite's flags
  // "new_member" is missing if the user has only applied. Some servers that others run never send it.
  const bool has_gate = std::ranges::count((*invite)["guild"]["features"].items(), discord::model::feature::RULES_GATE);
  if (has_gate && !answer->has("new_member") && !((*invite)["flags"].integer().value_or(0) & WITHOUT_APPLYING))
    co_return failed(std::string(translate("This server takes applications. Apply on Discord's website to join it.")));
  co_return *guild;
}

net::Task<ApiResult<Snowflake>> create(discord::http::ApiClient api, CreateServer create) {
  const auto answer = co_await send_for_text(api, routes::create_guild(create));
  if (!answer) co_return std::unexpected(answer.error());
  const auto guild = text_id(json::parse(*answer).value_or(json::Value())["id"]);
  if (!guild) co_return failed("Discord didn't say which server it made");
  co_return *guild;
}

// The dialog shows the service's own words.
std::string short_text(const std::string& error) {
  const size_t words = error.find(": ");
  return error.starts_with("Discord returned") && words != error.npos ? error.substr(words + 2) : error;
}

}

net::Task<> add_server_task(TaskContext session, commands::AddServer add) {
  const auto* invite = std::get_if<JoinServer>(&add.request);
  auto guild = invite ? co_await join(session->api, *invite)
                      : co_await create(session->api, std::get<CreateServer>(add.request));
  if (guild) co_return session->events.send(events::RequestDone{add.key, json::object({{"id", *guild}})});
  guild.error().text = short_text(guild.error().text);
  session->events.send(events::RequestDone{add.key, std::unexpected(guild.error())});
}

}
