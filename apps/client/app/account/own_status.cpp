#include "app/account/own_status.h"

#include "app/account/session.h"
#include "app/changes.h"
#include "app/settings/user_settings.h"
#include "backend/commands/presence.h"
#include "backend/link.h"
#include "base/files.h"
#include "discord/routes/account.h"
#include "discord/settings_proto/settings.h"
#include "local/data_folders.h"
#include "store/custom_status.h"
#include "store/guilds.h"
#include "store/presences.h"
#include "store/users.h"
#include "text/emoji/emoji.h"

namespace app {
namespace {

namespace settings_proto = discord::settings_proto;

struct ChosenStatus {
  std::string status;
  std::optional<CustomStatus> custom;
};

// It stays when it can't be saved, since the gateway has told others of it.
ChosenStatus put(App& app, ChosenStatus chosen, AsOf as_of) {
  store::set_own_status(app.store(), chosen.status, chosen.custom, as_of);
  return chosen;
}

// Holds the status, as the account's settings do, until the service has saved it: the program may end before.
files::Path unsaved_status(App& app) {
  const auto& account = app.state<Session>().account;
  const auto folder = account ? data_folders::of_account(*account) : files::Path();
  return folder.empty() ? folder : folder / "status";
}

void save(App& app, const ChosenStatus& chosen) {
  const files::Path file = unsaved_status(app);
  const std::string text = settings_proto::status_update({}, chosen.status, chosen.custom).value_or("");
  if (!file.empty()) files::keep(file, text);
  const auto answered = [=](App& app, const ApiError* refusal) {
    if (files::read(file) == text) files::keep(file, "");
    if (refusal) toast_failure(app, "Couldn't save your status: {e}", *refusal);
  };
  send_change(app, routes::change_status(chosen.status, chosen.custom), showing<ChosenStatus>(chosen, put),
              whoever_is_on(answered));
  tell_status(app);
}

// In the service's own shape. Null: there is none, or my servers no longer have it.
json::Value emoji_of(App& app, const std::optional<CustomStatus>& status) {
  if (!status) return {};
  const auto* custom = status->emoji_id ? store::find_emoji(app.store(), *status->emoji_id).emoji : nullptr;
  if (custom && custom->available.value_or(true))
    return json::object({{"id", custom->id},
                         {"name", custom->name.empty() ? json::Value() : json::Value(custom->name)},
                         {"animated", custom->animated}});
  const auto text = status->emoji_name ? emoji::unicode_emoji_text(*status->emoji_name) : std::nullopt;
  return text ? json::object({{"id", nullptr}, {"name", *text}, {"animated", false}}) : json::Value();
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
  send_command(app.link(), commands::UpdatePresence{{.status = own_status(app),
                                                     .custom_status = custom,
                                                     .afk_timeout_s = afk_timeout(app),
                                                     .emoji = emoji_of(app, custom)}});
}

void tell_status_anew(App& app) {
  const auto unsaved = settings_proto::decode_user_settings_base64(files::read(unsaved_status(app)).value_or(""));
  if (!unsaved || unsaved->status.empty()) return tell_status(app);
  save(app, {unsaved->status, unsaved->custom_status});
}

}
