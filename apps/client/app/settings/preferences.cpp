#include "app/settings/preferences.h"

#include <chrono>
#include <optional>
#include <tuple>
#include <utility>

#include "app/app.h"
#include "app/settings/theme.h"
#include "app/settings/user_settings.h"
#include "app/toasts.h"
#include "base/files.h"
#include "base/json/parse.h"
#include "base/log.h"
#include "discord/api/reqlog.h"
#include "local/prefs/appearance.h"
#include "local/prefs/applied.h"
#include "local/prefs/chat.h"
#include "local/prefs/experiments.h"
#include "local/prefs/notifications.h"
#include "local/prefs/privacy.h"
#include "local/prefs/store.h"
#include "platform/desktop_look.h"
#include "store/names.h"
#include "style/fonts.h"
#include "toolkit/context.h"

namespace prefs {
namespace {

// All records of the file.
auto records(app::App& app) {
  return std::tie(app.state<Appearance>(), app.state<Chat>(), app.state<Typing>(), app.state<Forums>(),
                  app.state<Notifications>(), app.state<SelfVoice>(), app.state<Privacy>(), app.state<StreamerMode>(),
                  app.state<Advanced>());
}

// A slider that is dragged costs one write.
struct Unwritten {
  std::optional<std::chrono::steady_clock::time_point> since;
  static constexpr auto lives = base::Lives::Program;
};

struct Unsaved {
  double next_try = 0;  // InputState::time
  bool is_told = false;
  static constexpr auto lives = base::Lives::Program;
};

template <class Record> void add_members(json::Value& whole, const Record& record) {
  json::Writer writer;
  write(writer, record);
  const json::Value written = json::parse(writer.take()).value();
  for (const json::Member& member : written.members()) whole.set(member.key, member.value);
}

json::Value held(app::App& app) {
  json::Value whole = json::object({});
  std::apply([&](const auto&... record) { (add_members(whole, record), ...); }, records(app));
  return whole;
}

}

void load(app::App& app, const std::filesystem::path& path) {
  File& file = app.state<File>();
  file = File(path);
  const json::Value stored = file.read();
  std::apply([&](auto&... record) { (read_each(stored, record), ...); }, records(app));
  file.remember(held(app));
  if (const auto& locale = app.state<Appearance>().locale) app::use_language(app, *locale);
  apply(app);
}

void save(app::App& app) {
  app.state<Unwritten>().since = std::chrono::steady_clock::now();
  apply(app);
  app.ctx().request_redraw();
}

void write_changes(app::App& app, toolkit::Context& ctx) {
  constexpr std::chrono::milliseconds QUIET{500};
  const auto since = app.state<Unwritten>().since;
  if (!since) return;
  const std::chrono::duration<double> left = *since + QUIET - std::chrono::steady_clock::now();
  if (left.count() > 0) return ctx.request_redraw_after(left.count());
  finish(app);
}

void finish(app::App& app) {
  app.state<Unwritten>().since.reset();
  app.state<File>().save(held(app));
}

void tell_unsaved(app::App& app, toolkit::Context& ctx) {
  constexpr double BETWEEN_TRIES = 4;
  constexpr auto NOTICE = toolkit::Id::of("unsaved_settings");
  auto& [next_try, is_told] = app.state<Unsaved>();
  if (ctx.input().time < next_try) return;
  next_try = ctx.input().time + BETWEEN_TRIES;
  const auto problem = files::retry_unkept();
  if (problem.has_value() == std::exchange(is_told, problem.has_value())) return;
  if (!problem) return app::close_toast(app, NOTICE);
  app::toast_until_closed(
      app, i18n::translate_format("Your settings can't be saved on this computer ({e}).", {{"e", *problem}}), NOTICE);
}

void apply(app::App& app) {
  const auto& appearance = app.state<Appearance>();
  const bool desktop_reduces_motion = appearance.reduced_motion_sync && desktop_look::reduces_motion();
  set_applied({appearance, app.state<Chat>(), app.state<StreamerMode>(), desktop_reduces_motion});
  store::set_color_saturation(app.store(), appearance.saturation_custom ? applied().appearance.saturation : 1);
  fonts::set_chat_size(applied().chat.chat_font_size);
  const bool records = app.state<Advanced>().experiments.request_log;
  if (discord::reqlog::set_recording(records) && !records) discord::reqlog::clear();
  log::set_max_level(app.state<Advanced>().debug_logging ? log::Level::Debug : log::Level::Info);

  app::apply_theme(app);

  constexpr float SAME_ZOOM = 0.001f;
  toolkit::Context& ctx = app.ctx();
  if (std::abs(ctx.zoom() - appearance.zoom) > SAME_ZOOM) ctx.set_zoom(appearance.zoom);
}

}
