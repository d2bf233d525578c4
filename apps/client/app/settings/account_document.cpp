#include "app/settings/account_document.h"

#include <algorithm>
#include <utility>

#include "app/account/session.h"
#include "app/changes.h"
#include "app/pages.h"
#include "app/requests.h"
#include "app/settings/preferences.h"
#include "app/settings/theme.h"
#include "base/files.h"
#include "base/json/parse.h"
#include "base/log.h"
#include "discord/model/lenient.h"
#include "discord/routes/account.h"
#include "local/data_folders.h"
#include "local/prefs/chat.h"
#include "store/date.h"

namespace app {
namespace {

struct AccountDocument {
  json::Value settings;
  store::Date date;
  bool is_wanted = false, is_loaded = false;
  uint64_t tries = 0;
};

struct Setting {
  std::string key;
  json::Value value;
};

// Stickers are drawn without the application, so their setting goes into the preferences.
void apply_sticker_animation(App& app) {
  const json::Value& value = app.state<AccountDocument>().settings["animate_stickers"];
  const auto mode =
      prefs::AnimateStickers(uint8_t(std::clamp(discord::model::taken<double>(value).value_or(0), 0., 2.)));
  if (std::exchange(app.state<prefs::Chat>().animate_stickers, mode) == mode) return;
  log::info("talverno::app", "settings: sticker animations {} (0 always, 1 on interaction, 2 never)", int(mode));
  prefs::save(app);
}

// The next start uses this copy until the settings are loaded: their defaults would show a game to others.
files::Path file_of_settings(App& app) {
  const auto& account = app.state<Session>().account;
  const auto folder = account ? data_folders::of_account(*account) : files::Path();
  return folder.empty() ? folder : folder / "settings";
}

void changed(App& app) {
  apply_sticker_animation(app);
  if (const files::Path file = file_of_settings(app); !file.empty())
    files::keep(file, to_text(app.state<AccountDocument>().settings));
}

// An answer that is older than a change of mine would take it back.
ApiResult<bool> take_document(App& app, json::Value&& answer, AsOf as_of) {
  auto& document = app.state<AccountDocument>();
  if (answer.kind() != json::Kind::Object) return std::unexpected(ApiError({"the answer can't be read"}));
  const bool may_be_older = document.is_loaded && has_unanswered_changes(app);
  if (may_be_older || !store::take_news(app.store(), document.date, as_of)) {
    renew_account_document(app);
    return true;
  }
  std::optional<std::string> theme_before;
  if (document.is_loaded) theme_before = document.settings["theme"].text();
  document.settings = std::move(answer);
  document.is_loaded = true;
  changed(app);
  hear_account_theme(app, theme_before, document.settings["theme"].text());
  return true;
}

Setting put(App& app, Setting setting, AsOf as_of) {
  auto& document = app.state<AccountDocument>();
  if (!store::take_news(app.store(), document.date, as_of)) return setting;
  json::Value before = document.settings[setting.key];
  document.settings.set(setting.key, std::exchange(setting.value, std::move(before)));
  changed(app);
  return setting;
}

}

Loaded<json::Value> load_account_document(App& app) {
  constexpr double PAUSE = 60;
  auto& document = app.state<AccountDocument>();
  Loaded<bool> answer;
  if (!has_unanswered_changes(app)) answer = load(app, routes::account_settings(), take_document, document.tries);
  // Nobody sees that it is missing, so it is asked for again by itself.
  if (answer.error && answer.error->is_temporary()) document.tries = uint64_t(app.ctx().input().time / PAUSE);
  return {document.is_loaded ? &document.settings : nullptr, answer.error, answer.again};
}

void recall_account_document(App& app) {
  auto& document = app.state<AccountDocument>();
  const auto kept = files::read(file_of_settings(app));
  if (!document.is_loaded && kept) document.settings = json::parse(*kept).value_or(json::Value());
}

void renew_account_document(App& app) {
  app.state<AccountDocument>().is_wanted = true;
  reload(app, routes::account_settings());
}

void follow_account_document(App& app, toolkit::Context&) {
  if (app.state<AccountDocument>().is_wanted) load_account_document(app);
}

bool read_bool_setting(App& app, std::string_view key, bool by_default) {
  const json::Value& value = app.state<AccountDocument>().settings[key];
  return value.kind() == json::Kind::Bool ? value.boolean() : by_default;
}

void write_setting(App& app, const std::string& key, const json::Value& value, const char* failure) {
  const json::Value& before = app.state<AccountDocument>().settings[key];
  change(app, routes::change_account_setting(key, before, value), Setting{key, value}, put, failure);
}

bool is_in_list_setting(App& app, std::string_view key, discord::model::Snowflake id) {
  return std::ranges::any_of(app.state<AccountDocument>().settings[key].items(),
                             [&](const json::Value& entry) { return discord::model::id_from(entry) == id; });
}

void set_in_list_setting(App& app, const std::string& key, discord::model::Snowflake id, bool listed) {
  std::vector<json::Value> entries;
  for (const json::Value& entry : app.state<AccountDocument>().settings[key].items())
    if (discord::model::id_from(entry) != id) entries.push_back(entry);
  if (listed) entries.emplace_back(id);
  write_setting(app, key, std::move(entries), "Couldn't save the privacy setting: {e}");
}

}
