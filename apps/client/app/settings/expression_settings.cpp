#include "app/settings/expression_settings.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <utility>

#include "app/account/session.h"
#include "app/requests.h"
#include "app/toasts.h"
#include "base/json/value.h"
#include "base/log.h"
#include "discord/routes/account.h"
#include "discord/settings_proto/frecency.h"
#include "local/prefs/experiments.h"
#include "text/format/local_time.h"
#include "text/format/service_labels.h"
#include "toolkit/context.h"

namespace app {
namespace {

using namespace std::chrono_literals;
using discord::settings_proto::FrecencyMap;
using json::Value, routes::SettingsRecord;
using std::chrono::steady_clock;

constexpr std::string_view TARGET = "talverno::app";
constexpr auto BETWEEN_READS = 120s, AFTER_USE = 30s, AFTER_FAILURE = 120s;

struct Use {
  std::string key;
  uint64_t at = 0;  // Unix ms
  EmojiUse kind{};
};

struct Expressions {
  std::optional<FrecencySettings> settings;
  std::optional<steady_clock::time_point> read_at;
  bool reading = false, changing_gif = false, sending_uses = false;
  std::vector<Use> unsent;
  std::optional<steady_clock::time_point> send_at;
};

void record(FrecencySettings& settings, const Use& use) {
  FrecencyMap& map = use.kind == EmojiUse::Reaction ? settings.reactions : settings.emoji;
  map[use.key].record_use(use.at);
}

// Uses that the service doesn't know yet count here already.
bool adopt(App& app, const Value& answer) {
  auto settings = discord::settings_proto::decode_frecency_settings(answer["settings"].text());
  if (!settings || answer["settings"].kind() != json::Kind::Text) return false;  // "": the account has no record yet
  auto& state = app.state<Expressions>();
  for (const Use& use : state.unsent) record(*settings, use);
  state.settings = std::move(*settings);
  return true;
}

void read_again(App& app) {
  app.state<Expressions>().read_at.reset();
  refresh_expression_settings(app);
}

routes::Route<Value> change_of(const FrecencySettings& settings, std::string_view encoded) {
  return routes::change_settings_record(SettingsRecord::Frecency, encoded, settings.data_version);
}

void write_favourite_gif(App& app, FavoriteGif gif, bool add, bool is_retry) {
  auto& state = app.state<Expressions>();
  if (!state.settings) return;
  auto encoded = discord::settings_proto::encode_favourite_gifs(*state.settings, gif, add);
  const auto tell = [](App& app, const base::Error& error) {
    toast_error(app, i18n::translate_format("Couldn't update your favourite GIFs: {error}",
                                            {{"error", format::cause(error.text)}}));
  };
  if (!encoded) return tell(app, encoded.error());
  const auto change = change_of(*state.settings, *encoded);
  apply_favourite_gif(*state.settings, gif, add);
  state.changing_gif = true;
  request(app, change, [=](App& app, const ApiResult<Value>& answer) {
    app.state<Expressions>().changing_gif = false;
    if (!answer) tell(app, answer.error());
    const bool is_known = answer && adopt(app, *answer);
    const bool is_outdated = is_known && (*answer)["out_of_date"].boolean();
    if (is_outdated && !is_retry) return write_favourite_gif(app, gif, add, true);
    if (!is_known || is_outdated) read_again(app);
  });
}

void plan_sending(App& app, std::chrono::seconds delay) {
  app.state<Expressions>().send_at = steady_clock::now() + delay;
  app.ctx().request_redraw_after(double(delay.count()));
}

void uses_sent(App& app, size_t count, const ApiResult<Value>& answer) {
  auto& state = app.state<Expressions>();
  state.sending_uses = false;
  if (!answer) {
    log::warn(TARGET, "emoji frecency: {}", answer.error().text);
    return plan_sending(app, AFTER_FAILURE);
  }
  if ((*answer)["out_of_date"].boolean()) {
    log::info(TARGET, "emoji frecency: changed elsewhere, merging");
    read_again(app);
    return plan_sending(app, AFTER_USE);
  }
  const size_t sent = std::min(count, state.unsent.size());
  state.unsent.erase(state.unsent.begin(), state.unsent.begin() + ptrdiff_t(sent));
  adopt(app, *answer);
  log::info(TARGET, "emoji frecency: sent {} uses", sent);
}

}

const FrecencySettings* expression_settings(App& app) {
  const auto& settings = app.state<Expressions>().settings;
  return settings ? &*settings : nullptr;
}

bool expression_settings_loading(App& app) {
  return app.state<Expressions>().reading;
}

void refresh_expression_settings(App& app) {
  auto& state = app.state<Expressions>();
  const auto now = steady_clock::now();
  const bool is_fresh = state.read_at && now - *state.read_at < BETWEEN_READS;
  if (is_fresh || state.reading || state.changing_gif || app.state<Session>().demo) return;
  state.read_at = now;
  state.reading = true;
  request(app, routes::settings_record(SettingsRecord::Frecency), [](App& app, const ApiResult<Value>& answer) {
    app.state<Expressions>().reading = false;
    if (!answer)
      log::warn(TARGET, "frecency settings: {}", answer.error().text);
    else if (!adopt(app, *answer))
      log::warn(TARGET, "frecency settings: couldn't decode");
  });
}

void change_favourite_gif(App& app, FavoriteGif gif, bool add) {
  if (!app.state<Expressions>().changing_gif) write_favourite_gif(app, std::move(gif), add, false);
}

void note_emoji_uses(App& app, std::vector<std::string> keys, EmojiUse kind) {
  if (keys.empty()) return;
  auto& state = app.state<Expressions>();
  const auto now = uint64_t(std::max<int64_t>(0, format::now_ms()));
  for (std::string& key : keys) {
    const Use& use = state.unsent.emplace_back(std::move(key), now, kind);
    if (state.settings) record(*state.settings, use);
  }
  plan_sending(app, AFTER_USE);
  refresh_expression_settings(app);
}

void send_emoji_uses(App& app, toolkit::Context&) {
  auto& state = app.state<Expressions>();
  if (!state.send_at || steady_clock::now() < *state.send_at) return;
  const bool is_allowed = app.state<prefs::Advanced>().experiments.emoji_sync && !app.state<Session>().demo;
  const bool is_busy = state.reading || state.changing_gif || state.sending_uses;
  if (!is_allowed || is_busy || !state.settings || state.unsent.empty()) return;
  state.send_at.reset();
  state.sending_uses = true;
  const auto map_of = [&](EmojiUse kind, const FrecencyMap& map) {
    return std::ranges::find(state.unsent, kind, &Use::kind) != state.unsent.end() ? &map : nullptr;
  };
  std::string encoded = discord::settings_proto::encode_frecency_maps(
      map_of(EmojiUse::Message, state.settings->emoji), map_of(EmojiUse::Reaction, state.settings->reactions));
  request(app, change_of(*state.settings, encoded),
          [count = state.unsent.size()](App& app, const ApiResult<Value>& answer) { uses_sent(app, count, answer); });
}

}
