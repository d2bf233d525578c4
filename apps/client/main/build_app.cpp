#include "main/build_app.h"

#include <atomic>
#include <cmath>
#include <thread>
#include <utility>

#include "app/account/session.h"
#include "app/app.h"
#include "app/desktop/leaving.h"
#include "app/desktop/open_address.h"
#include "app/desktop/window.h"
#include "app/memory_trims.h"
#include "app/messages/drafts.h"
#include "app/messages/outbox.h"
#include "app/process_clock.h"
#include "app/remembered_place.h"
#include "app/settings/css_theme.h"
#include "app/settings/plugins.h"
#include "app/settings/preferences.h"
#include "backend/commands/session.h"
#include "base/files.h"
#include "base/log.h"
#include "calls/connection.h"
#include "calls/last_call.h"
#include "calls/preferences.h"
#include "calls/voice_call.h"
#include "local/data_folders.h"
#include "local/window_place.h"
#include "main/demo_files.h"
#include "main/diagnostics/frame_check.h"
#include "main/diagnostics/idle_memory.h"
#include "main/diagnostics/performance.h"
#include "main/event_handlers.h"
#include "main/frame_steps.h"
#include "main/quit_requests.h"
#include "main/tray_menu.h"
#include "media/decoding/call_video.h"
#include "media/emoji_images.h"
#include "media/net_images/loaders.h"
#include "platform/file_dialog.h"
#include "platform/installation.h"
#include "platform/window_picture.h"
#include "style/desktop_settings.h"
#include "style/fonts.h"
#include "style/toolkit_style.h"
#include "text/i18n.h"
#include "text/spelling/spellcheck.h"
#include "toolkit/translate.h"
#include "ui/main_frame/autoscroll.h"
#include "ui/settings/updates.h"
#include "voice/call/controls.h"
#include "web/view.h"

namespace client {
namespace {

using toolkit::Context, toolkit::Rect;

// How long the window may stay blank while the channel that the user last had open is loading. That channel should be
// the first thing seen of an account.
constexpr std::chrono::milliseconds LONGEST_BLANK{300};

bool has_snapshot(app::App& app) {
  return !app.state<app::Session>().awaits_snapshot;
}

// Deletions aren't errands, since the next start goes on with them. So they are checked separately.
bool has_arrived(app::App& app) {
  bool is_deleting = false;
  app::for_each_draft(app, [&](auto, const drafts::Draft& draft) { is_deleting |= !draft.outbox.deletions.empty(); });
  return !is_deleting && !app::is_sending(app) && !app.link().has_errands();
}

// Handles what the network thread sends until `is_done`, but no longer than `longest`.
void await(app::App& app, std::chrono::milliseconds longest, bool (*is_done)(app::App&)) {
  for (const auto end = std::chrono::steady_clock::now() + longest; std::chrono::steady_clock::now() < end;) {
    handle_events(app, app.ctx());
    if (is_done(app)) return;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

class Client : public appshell::Application {
 public:
  Client(Context ctx, std::unique_ptr<backend::Link> link, bool demo)
      : pictures(ctx, {.caches = data_folders::cache(), .offline = demo}),
        app(ctx, std::move(link)),
        place_(window_place::load(window_place::file(demo))) {
    quit_requests::on_quit([wanted = close_wanted_, ctx](quit_requests::By by) {
      (by == quit_requests::By::Signal ? wanted->at_once : wanted->by_new_client) = true;
      ctx.request_redraw();
    });
  }

  void update(Context& ctx, const appshell::FrameInfo& frame) override {
    app.state<web::Host>().window = reinterpret_cast<uintptr_t>(frame.native_window);
    // After a reload or a change of account, the new picture replaces the old one without an empty one between them.
    const uint64_t session = app.state<app::Session>().number;
    if (std::exchange(session_, session) != session && frame.last_cpu_seconds) await(app, LONGEST_BLANK, has_snapshot);
    run_frame(app, ctx);
    if (const auto link = std::exchange(ctx.output().open_url, {}))
      app::open_address(app, link->url, "Couldn't open the link.");
    if (after_frame) after_frame(app);
    if (close_wanted_->at_once) app::quit_at_once(app);
    if (close_wanted_->by_new_client.exchange(false)) make_way();
    note_place(ctx, frame.units_per_point);
    diagnostics::note_frame_end(app, frame.last_cpu_seconds, pictures);
    if (!frame.last_cpu_seconds) return;
    if (!frame_check_) note_window_up(frame);
    frame_check_->step(app, ctx);
    idle_memory_.look(app, ctx);
  }

  // The shell asks for this now and then, not only at the exit: a client that lives in the tray for days may be killed,
  // or lose its power.
  void save() override {
    if (place_ && std::exchange(saved_place_, place_) != place_)
      window_place::save(window_place::file(app.state<app::Session>().demo), *place_);
  }

  void on_exit() override {
    quit_requests::answer(quit_requests::Answer::Wait);  // a busy disk may take long
    voice_call::leave_at_exit(app);
    // The last messages and changes must not be lost because the window was closed right after them.
    constexpr std::chrono::seconds LONGEST{2};
    if (!app.state<app::Session>().demo) await(app, LONGEST, has_arrived);
    if (app::log_out_at_exit(app)) await(app, LONGEST, has_arrived);
    send_command(app.link(), backend::commands::GoOffline{app.link().errand()});
    await(app, LONGEST / 2, [](app::App& app) { return !app.link().has_errands(); });
    app::keep_drafts_now(app);
    prefs::finish(app);
    app::save_place(app);
    if (app.state<ResetWanted>().is_wanted) on_reset_wanted();
    files::wait_until_kept();
    quit_requests::answer(quit_requests::Answer::Goes);
  }

  std::array<float, 4> clear_colour() const override {
    constexpr float ALPHA = 180 / 255.f, GREY = 12 / 255.f * ALPHA;
    return {GREY, GREY, GREY, ALPHA};
  }

  // A minimised window has no size, so the interface keeps the last one.
  void filter_raw_input(Context&, toolkit::RawInput& input) override {
    ui::main_frame::autoscroll::filter_input(app, input);
    if (app::is_window_hidden(app)) input.focused = false;
    if (input.window.minimized.value_or(false) || app::is_window_hidden(app)) {
      if (last_screen_) input.screen_rect = last_screen_;
    } else if (input.screen_rect && input.screen_rect->width() >= 1 && input.screen_rect->height() >= 1) {
      last_screen_ = input.screen_rect;
    }
  }

  net_images::Loaders pictures;
  app::App app;
  std::function<void()> on_reset_wanted;
  std::function<void(app::App&)> after_frame;

 private:
  // Another client was started and wants to take this one's place. It waits while this one saves, and for the user's
  // answer: perhaps the user was only looking for the window.
  void make_way() {
    quit_requests::answer(quit_requests::Answer::Wait);
    const auto stays = [](app::App&) { quit_requests::answer(quit_requests::Answer::Stays); };
    app::leave(app, {}, stays, voice_call::current(app));
  }

  void note_window_up(const appshell::FrameInfo& frame) {
    installation::has_painted();
    log::info("talverno::app", "startup: window up {} ms after start", app::millis_since_start());
    app::ask_for_saved_login(app);
    // With an account, the memory is trimmed when the account has loaded.
    if (!app.state<app::Session>().wanted) app::trim_memory_after(app, std::chrono::milliseconds(300));
    file_dialog::stay_above(frame.native_window);
    frame_check_.emplace(app, std::string(frame.graphics), [window = frame.native_window] {
      const auto corner = platform::read_window_corner(window, diagnostics::CORNER_WIDTH, diagnostics::CORNER_HEIGHT);
      return corner ? diagnostics::find_markers(*corner) : std::nullopt;
    });
  }

  // Remembers the window's place. For a maximised window, this is the place to which it will return.
  void note_place(Context& ctx, float units_per_point) {
    const toolkit::WindowInfo& window = ctx.input().window;
    if (app::is_window_hidden(app)) return;
    if (!window.inner_rect || window.minimized.value_or(false) || window.fullscreen.value_or(false)) return;
    const bool maximized = window.maximized.value_or(false);
    if (place_ && maximized) {
      place_->maximized = true;
      return;
    }
    const auto units = [=](float points) { return int32_t(std::lround(points * units_per_point)); };
    const Rect& rect = *window.inner_rect;
    const toolkit::Vec2 corner = window.outer_rect.value_or(rect).min;  // of the frame, since the window opens there
    place_ = {units(corner.x), units(corner.y), units(rect.width()), units(rect.height()), maximized};
  }

  diagnostics::IdleMemory idle_memory_;
  std::optional<diagnostics::FrameCheck> frame_check_;  // from the first picture on
  uint64_t session_ = 0;
  std::optional<Rect> last_screen_;
  std::optional<window_place::Placement> place_, saved_place_ = place_;
  struct CloseWanted {
    std::atomic<bool> at_once = false, by_new_client = false;
  };
  std::shared_ptr<CloseWanted> close_wanted_ = std::make_shared<CloseWanted>();  // requests from outside
};

}

StartUp start_up(bool demo) {
  StartUp start{.link = backend::spawn_network_thread(demo), .demo = demo};
  if (demo) {
    app::connect_demo(*start.link);
    return start;
  }
  const auto& folder = data_folders::config();
  start.server = accounts::load_server(folder / "server");
  start.accounts = accounts::load(folder / "accounts.json");
  app::connect_saved_login(*start.link, start.accounts);
  return start;
}

std::unique_ptr<appshell::Application> build_app(const appshell::CreationInfo& info, StartUp start,
                                                 std::function<void()> on_reset_wanted) {
  auto& [link, saved, server, demo, after_frame] = start;
  Context ctx = info.ctx;
  link->on_redraw([ctx](std::chrono::milliseconds delay) {
    ctx.request_redraw_after(std::chrono::duration<double>(delay).count());
  });
  style::apply_text_antialiasing();
  style::apply_wheel_scroll_speed(ctx);
  fonts::install_fonts(ctx, i18n::current_locale());
  toolkit::translate_with(ctx, i18n::translate);
  palette::apply(palette::for_theme("dark"), ctx);

  auto client = std::make_unique<Client>(ctx, std::move(link), demo);
  client->pictures.start_decoder();
  voice::controls().open_decoder_process = decoding::open_call_video;
  client->on_reset_wanted = std::move(on_reset_wanted);
  client->after_frame = std::move(after_frame);
  emoji::install_images(ctx);
  spellcheck::start(ctx);
  app::plugin_host(client->app) = plindor::load_plugins(data_folders::config() / "plindor.json", plindor::registry());
  prefs::load(client->app, data_folders::config() / "prefs.json");
  prefs::load_voice(client->app, data_folders::config() / "voice.json");
  app::load_saved_css_theme(client->app);
  app::start_tray(client->app, tray_menu());
  if (demo) {
    offer_demo_files(ctx);
    app::adopt_demo(client->app);
  } else {
    voice_call::load_last_call(client->app, data_folders::config() / "last-call.json");
    const bool has_no_account = saved.list.empty() && !data_folders::is_test_window();  // test windows share the caches
    app::adopt_saved_login(client->app, std::move(saved), std::move(server));
    std::thread([=] {
      data_folders::remove_leftovers();
      if (has_no_account) data_folders::wipe_shared_caches();  // the last run may have ended before that was done
    }).detach();
  }
  client->app.state<ui::settings::Updates>().updater = updater::Updater::start([ctx] { ctx.request_redraw(); });
  await(client->app, LONGEST_BLANK, has_snapshot);
  return client;
}

}
