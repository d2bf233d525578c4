/*
 * Keeps the account's settings record in step with the service. Records come from the gateway or
 * from a reload, are decoded and spread over the store and the app's states by
 * apply_user_settings. Changes go the other way through change_user_settings, which shows them at
 * once by way of put and reads the record anew if the service refuses. The AsOf given to take_news
 * decides between these sources, so that a late answer doesn't undo something newer.
 */
#include "app/settings/user_settings.h"

#include <tuple>

#include <fmt/format.h>

#include "app/account/own_status.h"
#include "app/account/session.h"
#include "app/changes.h"
#include "app/pages.h"
#include "app/people/shared_activities.h"
#include "app/requests.h"
#include "app/settings/account_document.h"
#include "app/settings/preferences.h"
#include "app/settings/spoiler_mode.h"
#include "app/settings/theme.h"
#include "base/json/reader.h"
#include "base/log.h"
#include "discord/api/fingerprint.h"
#include "discord/api/service_clock.h"
#include "discord/routes/account.h"
#include "discord/settings_proto/fields.h"
#include "discord/settings_proto/settings.h"
#include "local/prefs/appearance.h"
#include "store/custom_status.h"
#include "store/date.h"
#include "store/guild_order.h"
#include "store/names.h"
#include "text/i18n.h"

namespace app {
namespace {

namespace settings_proto = discord::settings_proto;

constexpr std::string_view SPOILER_MODES[] = {"ON_CLICK", "IF_MODERATOR", "ALWAYS"};  // in the order of the enum

SpoilerMode spoiler_mode(const settings_proto::Fields& fields) {
  // The place in the array is the enum's value: "ALWAYS" is at 2, SpoilerMode::Always. A text that
  // isn't listed counts as OnClick.
  const auto mode = std::ranges::find(SPOILER_MODES, settings_proto::spoiler_mode(fields));
  return mode == std::end(SPOILER_MODES) ? SpoilerMode::OnClick : SpoilerMode(mode - SPOILER_MODES);
}

struct SettingsDate {
  store::Date date;
};

bool take_news(App& app, AsOf as_of) {
  // One date stands for the whole record: a local change, a reload and a gateway update all
  // compete for it.
  return store::take_news(app.store(), app.state<SettingsDate>().date, as_of);
}

// All but the language, the theme and the status.
void apply_record(App& app, settings_proto::UserSettings& settings, AsOf as_of) {
  store::set_guild_folders(app.store(), std::move(settings.guild_folders), as_of);
  // An account that never chose sees its favourites as soon as it has one.
  const bool shows_favourites = settings.favourites_shown.value_or(!settings.favourites.empty());
  store::set_favourites(app.store(), shows_favourites, std::move(settings.favourites), as_of);
  // Must read the fields before the next line moves them away.
  app.state<SpoilerMode>() = spoiler_mode(settings.fields);
  app.state<AccountSettings>().fields = std::move(settings.fields);
}

// Reloads the settings, unless the gateway has sent them by then.
void reload_after_changes(App& app) {
  store::hear(app.store(), [&app](AsOf as_of) {
    if (take_news(app, as_of)) reload_user_settings(app);
  });
}

// Nothing is taken back: after a refusal the record is read anew.
routes::SettingsChange put(App& app, routes::SettingsChange change, AsOf as_of) {
  if (!take_news(app, as_of)) return change;
  const settings_proto::Fields& now = app.state<AccountSettings>().fields;
  // The change is laid over the fields known now, so the others survive. Encoding and decoding the
  // result gives the same form as a received record, and apply_record serves both.
  const auto fields = settings_proto::merge_fields(now, change(now));
  if (auto settings = settings_proto::decode_user_settings(settings_proto::encode_fields(fields)))
    apply_record(app, *settings, as_of);
  return change;
}

void change_setting(App& app, const routes::SettingsChange& change) {
  change_user_settings(app, change, "Couldn't save that setting: {e}");
}

void adopt_locale(App& app, const std::string& locale) {
  discord::http::set_locale(locale);
  use_language(app, locale);
  // exchange stores the new language and returns the old one, so the file is only written if it
  // differs.
  if (std::exchange(app.state<prefs::Appearance>().locale, locale) != locale) prefs::save(app);
}

void adopt_theme(App& app, settings_proto::AccountTheme theme) {
  auto& chosen = app.state<AccountTheme>().chosen;
  // Only for the log: the theme comes again with each record, even when another setting changed.
  const auto parts = [](const auto& of) { return std::tie(of.colors, of.angle, of.base_mix, of.preset); };
  if (parts(theme) != parts(chosen))
    log::info("talverno::app", "settings: client theme {} (colours [{}], angle {})",
              theme.preset ? std::to_string(*theme.preset) : "without a preset",
              fmt::format("{}", fmt::join(theme.colors, ", ")), theme.angle);
  chosen = std::move(theme);
  apply_theme(app);
}

}

void use_language(App& app, const std::string& locale) {
  // Has to come first: the store keeps the two words as finished texts and would otherwise get
  // them in the old language.
  i18n::set_language(locale);
  store::set_words(app.store(), std::string(i18n::translate("Unnamed")), std::string(i18n::translate("Someone")));
}

void apply_user_settings(App& app, settings_proto::UserSettings settings, bool take_status, AsOf as_of) {
  if (settings.locale) adopt_locale(app, *settings.locale);
  // Read before apply_record moves the fields away. An end of 0 means that the status has none.
  // One that has passed by the service's clock, not this computer's, makes the status "online", as
  // does an empty status.
  const uint64_t end = settings_proto::status_end(settings.fields);
  if (settings.status.empty() || (end && end <= discord::http::service_now_ms())) settings.status = "online";
  if (take_status)
    store::set_own_status(app.store(), std::move(settings.status), std::move(settings.custom_status), as_of);
  if (!settings.fields.empty()) apply_record(app, settings, as_of);  // otherwise READY's own folders stay
  adopt_theme(app, std::move(settings.theme));
}

void reload_user_settings(App& app) {
  if (app.state<Session>().demo) return;
  request(app, routes::settings_record(routes::SettingsRecord::Account),
          [](App& app, const ApiResult<json::Value>& answer, AsOf as_of) {
            // Something newer was taken while the request was under way, so this answer is
            // dropped. Asking again at once could go round in circles while a change is still
            // pending, hence the detour.
            if (answer && !take_news(app, as_of)) return reload_after_changes(app);
            // If the answer can't be read, the known settings stay.
            if (!answer || (*answer)["settings"].kind() != json::Kind::Text) return;
            if (auto settings = settings_proto::decode_user_settings_base64((*answer)["settings"].text()))
              apply_user_settings(app, std::move(*settings), false, as_of);
          });
}

// `failure` is kept as a bare pointer until the answer arrives, so it must be a text that lives
// on, such as a literal. `wanted` goes both to the request and to put, so it should depend only on
// the fields it is given and on values it has copied.
void change_user_settings(App& app, const routes::SettingsChange& wanted, const char* failure) {
  const auto refused = [failure](App& app, const ApiError& error) {
    toast_failure(app, failure, error);
    reload_user_settings(app);
  };
  change(app, routes::change_account_record(wanted), wanted, put, refused);
}

void show_favourites(App& app, bool shown) {
  change_setting(app, [=](const auto& now) { return settings_proto::with_favourites_shown(now, shown); });
}

void set_spoiler_mode(App& app, SpoilerMode mode) {
  change_setting(app,
                 [=](const auto& now) { return settings_proto::with_spoiler_mode(now, SPOILER_MODES[size_t(mode)]); });
}

void choose_language(App& app, const std::string& locale) {
  // A demo session, too, changes its language, but has no account to write it to.
  adopt_locale(app, locale);
  if (!app.state<Session>().demo) write_setting(app, "locale", locale);
}

uint32_t afk_timeout(App& app) {
  return settings_proto::afk_timeout(app.state<AccountSettings>().fields);
}

void set_afk_timeout(App& app, uint32_t seconds) {
  change_setting(app, [=](const auto& now) { return settings_proto::with_afk_timeout(now, seconds); });
}

void user_settings(App& app, events::UserSettings&& event) {
  log::info("talverno::app", "settings: {} folders, status {}", event.settings.guild_folders.size(),
            event.settings.status);
  replace_account(app, [&] { apply_user_settings(app, std::move(event.settings), true, AsOf::now()); });
  if (app.state<Session>().connection == Connection::Connected) tell_status(app);  // otherwise READY will do it
}

void connections_changed(App& app, json::Reader&) {
  // The event serves only as a signal. Its data isn't read, the list is requested instead.
  reload(app, routes::connections());
  watch_spotify_anew(app);
}

void user_settings_changed(App& app, json::Reader& data, AsOf as_of) {
  // A copy, because enter moves the reader into "settings", while "partial" stands beside it and
  // is read from `data` further down.
  json::Reader record = data;
  if (!record.enter("settings") || record.get<uint64_t>("type") != uint64_t(routes::SettingsRecord::Account)) return;
  renew_account_document(app);  // another form of the same settings
  auto received = settings_proto::parse_base64(record.get<json::Value>("proto").text());
  // take_news comes last, so that an unreadable or empty record doesn't count as the latest news.
  if (!received || received->empty() || !take_news(app, as_of)) return;
  // A partial record holds only what changed and is merged into the known fields. Without the flag
  // it is taken as partial, which loses nothing; a full one replaces them all.
  if (data.get<bool>("partial", true))
    received = settings_proto::merge_fields(app.state<AccountSettings>().fields, *received);
  auto settings = settings_proto::decode_user_settings(settings_proto::encode_fields(*received));
  if (!settings) return;
  apply_user_settings(app, std::move(*settings), true, as_of);
  tell_status(app);  // another client may have set it
}

}
