/*
 * Keeps the user's status and custom status in step between the store, the account's settings and
 * the gateway. A choice is written to a file, sent to the settings, and then told to others by
 * tell_status. The file is emptied when the service has answered, so after a restart or a lost
 * connection tell_status_anew finds what is still unsaved and sends it again. Statuses are
 * compared as encoded text.
 */
#include "app/account/own_status.h"

#include "app/account/session.h"
#include "app/changes.h"
#include "app/settings/user_settings.h"
#include "backend/commands/presence.h"
#include "backend/link.h"
#include "base/files.h"
#include "discord/routes/account.h"
#include "discord/settings_proto/fields.h"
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

using routes::ChosenStatus, routes::StatusChange;
using Custom = std::optional<CustomStatus>;

// A status stays even if it can't be saved, since others see it already.
StatusChange put(App& app, StatusChange chosen, AsOf as_of) {
  const auto* status = std::get_if<ChosenStatus>(&chosen);
  const auto* custom = std::get_if<Custom>(&chosen);
  // A change holds one of the two, so the other is handed back as it is in the store.
  store::set_own_status(app.store(), status ? status->over(app.store()->own_status) : app.store()->own_status,
                        custom ? *custom : app.store()->own_custom_status, as_of);
  return chosen;
}

// Files, each with a status in the format of the account's settings.
constexpr const char *UNSAVED = "status",
                     *UNSAVED_CUSTOM = "custom_status";  // the program may end before they are saved
constexpr const char* UNHIDES = "unhiding_status";       // the unsaved one, if it may end "invisible"
constexpr const char* REFUSED = "refused_status";        // a custom status that the gateway can't read

// Without a known account or its folder the path is empty, and save then writes no file.
files::Path file_of(App& app, const char* name) {
  const auto& account = app.state<Session>().account;
  const auto folder = account ? data_folders::of_account(*account) : files::Path();
  return folder.empty() ? folder : folder / name;
}

std::string as_text(const std::string& status, const Custom& custom) {
  return settings_proto::status_update({}, status, custom).value_or("");
}

// An empty file counts as nothing unsaved, since files are emptied here and not deleted.
std::optional<settings_proto::UserSettings> unsaved(App& app, const char* name) {
  const auto text = files::read(file_of(app, name));
  return text && !text->empty() ? settings_proto::decode_user_settings_base64(*text) : std::nullopt;
}

// The file comes before the request, so the choice is on disk if the program ends before the
// answer.
void save(App& app, const StatusChange& chosen) {
  const auto* status = std::get_if<ChosenStatus>(&chosen);
  const files::Path file = file_of(app, status ? UNSAVED : UNSAVED_CUSTOM);
  const std::string text = status ? as_text(status->name, {}) : as_text("", std::get<Custom>(chosen));
  if (!file.empty()) files::keep(file, text);
  if (!file.empty() && status) files::keep(file_of(app, UNHIDES), status->may_unhide ? text : "");
  const auto answered = [=](App& app, const ApiError* refusal) {
    // The user may have chosen again meanwhile. If "idle" was sent and "dnd" came after it, the
    // answer for "idle" finds the text of "dnd" and leaves it. A refusal empties the file too, so
    // that choice isn't repeated after the next READY.
    if (files::read(file) == text) files::keep(file, "");
    if (refusal) toast_failure(app, "Couldn't save your status: {e}", *refusal);
  };
  send_change(app, routes::change_status(chosen), showing<StatusChange>(chosen, put), for_any_account(answered));
  // Comes after the file is written, because tell_status looks there to see whether the settings'
  // end time still applies.
  tell_status(app);
}

// In the service's own format. Null: the status has no emoji, or it is from none of the user's servers any more.
json::Value emoji_of(App& app, const std::optional<CustomStatus>& status) {
  if (!status) return {};
  const auto* custom = status->emoji_id ? store::find_emoji(app.store(), *status->emoji_id).emoji : nullptr;
  // An emoji that doesn't say whether it is available counts as available.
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
  // Only the user's own dot depends on the connection; others keep the status last known.
  return is_connected || !store::is_me(app.store(), user) ? store::status_with_mobile(app.store(), user) : "offline";
}

void set_status(App& app, std::string_view status) {
  const auto told =
      settings_proto::decode_user_settings(settings_proto::encode_fields(app.state<AccountSettings>().fields));
  // A new status may end "invisible" only if this client knew of it, from its own status or from
  // the settings. Otherwise the user could have hidden on another device without this one having
  // heard, and the choice must not reveal them.
  const bool knows_hidden = own_status(app) == "invisible" || (told && told->status == "invisible");
  save(app, ChosenStatus{std::string(status), knows_hidden});
}

void set_custom_status(App& app, std::optional<CustomStatus> custom) {
  save(app, std::move(custom));
}

void tell_status(App& app) {
  if (app.store()->own_status.empty()) return;  // not known yet: they may be invisible
  Custom custom = app.store()->own_custom_status;
  // Until the chosen status is saved, the settings say when the one before it ends.
  const uint64_t end = unsaved(app, UNSAVED) ? 0 : settings_proto::status_end(app.state<AccountSettings>().fields);
  // A refused status is recognised by its text, so any other one is sent again without the file
  // having to be cleared.
  if (custom && files::read(file_of(app, REFUSED)) == as_text("", custom)) custom.reset();
  send_command(app.link(), commands::UpdatePresence{{.status = own_status(app),
                                                     .custom_status = custom,
                                                     .afk_timeout_s = afk_timeout(app),
                                                     .emoji = emoji_of(app, custom),
                                                     .status_end = end}});
}

void tell_status_anew(App& app) {
  // The permission to end "invisible" is restored as it was at the time of the choice, not worked
  // out anew from settings that may have changed since.
  if (const auto chosen = unsaved(app, UNSAVED))
    save(app, ChosenStatus{chosen->status, unsaved(app, UNHIDES).has_value()});
  if (const auto chosen = unsaved(app, UNSAVED_CUSTOM)) save(app, chosen->custom_status);
  tell_status(app);
}

void status_refused(App& app) {
  // Must be written before tell_status, which compares the custom status with this file and leaves
  // it out.
  files::keep(file_of(app, REFUSED), as_text("", app.store()->own_custom_status));
  tell_status(app);
}

}
