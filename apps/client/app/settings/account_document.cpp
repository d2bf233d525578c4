#include "app/settings/account_document.h"

#include <algorithm>
#include <utility>

#include "app/changes.h"
#include "app/pages.h"
#include "app/requests.h"
#include "app/settings/preferences.h"
#include "app/settings/theme.h"
#include "base/log.h"
#include "discord/model/lenient.h"
#include "discord/routes/account.h"
#include "local/prefs/chat.h"
#include "store/date.h"

namespace app {
namespace {

struct AccountDocument {
  json::Value settings;
  store::Date date;
  bool is_outdated = false;
  std::optional<uint64_t> failed;  // gateway_returns() when it couldn't be renewed
  std::optional<base::Error> error;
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

}

void account_document_changed(App& app) {
  app.state<AccountDocument>().is_outdated = true;
  app.state<AccountDocument>().failed.reset();
}

void renew_account_document(App& app, toolkit::Context&) {
  const auto& document = app.state<AccountDocument>();
  const bool waits = document.failed == gateway_returns(app) || has_unanswered_changes(app);
  if (document.is_outdated && !waits) load_account_document(app);
}

void load_account_document(App& app) {
  app.state<AccountDocument>().error.reset();
  app.state<AccountDocument>().is_outdated = false;
  request(app, routes::account_settings(), [](App& app, ApiResult<json::Value> answer, AsOf as_of) {
    // Without an answer what is known stays. One that was asked for before a change would take the change back.
    auto& document = app.state<AccountDocument>();
    if (!answer || answer->kind() != json::Kind::Object) {
      document.error = base::Error{answer ? "the answer can't be read" : answer.error().text};
      document.is_outdated = true;
      document.failed = gateway_returns(app);
      return;
    }
    const bool may_be_older = has_account_document(app) && has_unanswered_changes(app);
    if (may_be_older || !store::is_news(app.store(), document.date, as_of)) return account_document_changed(app);
    std::optional<std::string> theme_before;
    if (has_account_document(app)) theme_before = document.settings["theme"].text();
    document.settings = std::move(*answer);
    apply_sticker_animation(app);
    hear_account_theme(app, theme_before, document.settings["theme"].text());
  });
}

bool awaits_account_document(App& app) {
  return !has_account_document(app) && !app.state<AccountDocument>().error;
}

bool read_bool_setting(App& app, std::string_view key, bool by_default) {
  const json::Value& value = app.state<AccountDocument>().settings[key];
  return value.kind() == json::Kind::Bool ? value.truth() : by_default;
}

void write_setting(App& app, const std::string& key, const json::Value& value, const char* failure) {
  const auto set_to = [&](const json::Value& shown) {
    return [key, shown](App& app, AsOf as_of) {
      auto& document = app.state<AccountDocument>();
      if (!store::is_news(app.store(), document.date, as_of)) return;
      document.settings.set(key, shown);
      apply_sticker_animation(app);
    };
  };
  const json::Value before = app.state<AccountDocument>().settings[key];
  change(app, routes::change_account_setting(key, before, value), set_to(value), set_to(before), failure);
}

bool has_account_document(App& app) {
  return app.state<AccountDocument>().settings.kind() == json::Kind::Object;
}

const base::Error* account_document_error(App& app) {
  const auto& error = app.state<AccountDocument>().error;
  return error ? &*error : nullptr;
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
