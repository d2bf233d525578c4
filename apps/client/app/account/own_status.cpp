#include "app/account/own_status.h"

#include <utility>

#include "app/account/session.h"
#include "backend/commands/presence.h"
#include "backend/link.h"
#include "services/presence/account_status.h"
#include "store/custom_status.h"
#include "store/guilds.h"
#include "store/presences.h"
#include "store/users.h"

namespace app {
namespace {

void save(App& app, std::string status, std::optional<CustomStatus> custom) {
  store::set_own_status(app.store(), status, custom, store::AsOf::mine());
  json::Value emoji = presence::status_emoji(custom, status_emoji(app, custom));
  send_command(app.link(),
               commands::SetStatus{
                   {.status = std::move(status), .custom_status = std::move(custom), .emoji = std::move(emoji)}});
}

}

std::string own_status(App& app) {
  const std::string& status = app.store()->own_status;
  return status.empty() ? "online" : status;
}

std::string_view shown_status(App& app, Snowflake user) {
  const bool is_connected = app.state<Session>().connection == Connection::Connected;
  return is_connected || !store::is_me(app.store(), user) ? store::status_with_mobile(app.store(), user) : "offline";
}

void set_status(App& app, std::string_view status) {
  save(app, std::string(status), app.store()->own_custom_status);
}

void set_custom_status(App& app, std::optional<CustomStatus> custom) {
  save(app, own_status(app), std::move(custom));
}

const discord::model::GuildEmoji* status_emoji(App& app, const std::optional<CustomStatus>& status) {
  const auto emoji = status ? status->emoji_id : std::nullopt;
  return emoji ? store::find_emoji(app.store(), *emoji).emoji : nullptr;
}

}
