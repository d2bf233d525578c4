#include "app/account/own_status.h"

#include "app/account/session.h"
#include "app/changes.h"
#include "app/settings/user_settings.h"
#include "backend/commands/presence.h"
#include "backend/link.h"
#include "discord/routes/account.h"
#include "services/presence/account_status.h"
#include "store/custom_status.h"
#include "store/guilds.h"
#include "store/presences.h"
#include "store/users.h"

namespace app {
namespace {

struct ChosenStatus {
  std::string status;
  std::optional<CustomStatus> custom;
};

// It stays when it can't be saved, since the gateway has told others of it.
ChosenStatus put(App& app, ChosenStatus chosen, AsOf as_of) {
  store::set_own_status(app.store(), chosen.status, chosen.custom, as_of);
  return chosen;
}

void save(App& app, const ChosenStatus& chosen) {
  change(app, routes::change_status(chosen.status, chosen.custom), chosen, put, "Couldn't save your status: {e}");
  tell_status(app);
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
  save(app, {std::string(status), app.store()->own_custom_status});
}

void set_custom_status(App& app, std::optional<CustomStatus> custom) {
  save(app, {own_status(app), std::move(custom)});
}

void tell_status(App& app) {
  const auto& custom = app.store()->own_custom_status;
  send_command(app.link(),
               commands::UpdatePresence{{.status = own_status(app),
                                         .custom_status = custom,
                                         .afk_timeout_s = afk_timeout(app),
                                         .emoji = presence::status_emoji(custom, status_emoji(app, custom))}});
}

const discord::model::GuildEmoji* status_emoji(App& app, const std::optional<CustomStatus>& status) {
  const auto emoji = status ? status->emoji_id : std::nullopt;
  return emoji ? store::find_emoji(app.store(), *emoji).emoji : nullptr;
}

}
