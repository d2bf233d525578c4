#include "calls/camera.h"

#include <cmath>
#include <thread>

#include "app/desktop/window.h"
#include "app/mailbox.h"
#include "app/toasts.h"
#include "backend/commands/voice.h"
#include "backend/events/voice.h"
#include "backend/link.h"
#include "base/log.h"
#include "calls/preferences.h"
#include "calls/voice_call.h"
#include "store/users.h"
#include "toolkit/context.h"

namespace camera {
namespace {

constexpr const char* LOG = "talverno::camera";

using Opened = Result<std::shared_ptr<voice::CameraFeed>>;

struct CameraTest {
  std::shared_ptr<void> start;  // held while the camera is being opened; once released, the result is dropped
  std::shared_ptr<voice::CameraFeed> feed;
  golive::FrameTexture texture;
  std::optional<std::string> error;
  bool was_shown = false;  // since the last frame
};

struct CameraList {
  std::optional<std::vector<voice::ShareSource>> cameras;
};

std::string chosen_camera(App& app) {
  return app.state<prefs::VoicePrefs>().camera_device.value_or("");
}

std::vector<voice::ShareSource> list_cameras() {
  const auto engine = voice::engine();
  if (!engine) return {};
  return (*engine)->cameras().value_or(std::vector<voice::ShareSource>());
}

Opened open_for_test(std::string id, const voice::Redraw& redraw) {
  const auto engine = voice::engine();
  if (!engine) return std::unexpected(engine.error());
  if (id.empty()) {
    const auto cameras = list_cameras();
    if (cameras.empty()) return std::unexpected(base::Error{std::string(i18n::translate("No camera is connected"))});
    id = cameras.front().id;
  }
  return (*engine)->open_camera(id, redraw);
}

void test_opened(CameraTest& test, const Opened& opened) {
  test.start.reset();
  test.error.reset();
  if (opened)
    test.feed = *opened;
  else
    test.error = opened.error().text;
}

void open_test(App& app, std::chrono::seconds pause) {
  auto& test = app.state<CameraTest>();
  test.start = std::make_shared<bool>();
  app::run_in_thread(app, "talverno-camera",
                     [start = std::weak_ptr(test.start), pause, id = chosen_camera(app),
                      redraw = golive::picture_redraw(app)](const app::Mailbox& post) {
                       std::this_thread::sleep_for(pause);
                       if (start.expired()) return;
                       post([start, opened = open_for_test(id, redraw)](App& app) {
                         if (!start.expired()) test_opened(app.state<CameraTest>(), opened);
                       });
                     });
}

void send_camera(App& app) {
  stop_camera_test(app);  // a camera serves one capture at a time
  if (!voice_call::is_connected(app)) return;
  app.state<Camera>().starting = true;
  send_command(app.link(), app::commands::SetCamera{chosen_camera(app)});
}

bool has_failed(const std::shared_ptr<voice::CameraFeed>& feed) {
  const auto why = feed ? feed->failure() : std::nullopt;
  if (why) log::warn(LOG, "camera: {}", *why);
  return why.has_value();
}

// The engine reports an unplugged camera only when it is asked.
void notice_failures(App& app) {
  constexpr const char* STOPPED = "Your camera stopped. It may have been unplugged.";
  if (has_failed(app.state<Camera>().feed)) {
    toggle_camera(app);
    app::toast_error(app, STOPPED);
  }
  if (auto& test = app.state<CameraTest>(); has_failed(test.feed))
    test = {.error = std::string(i18n::translate(STOPPED))};
}

void tell_boxes(App& app) {
  auto& [frames, looks] = app.state<RemoteCameras>();
  const float pixels = app.ctx().pixels_per_point();
  for (auto& [user, look] : looks) {
    const toolkit::Vec2 box = std::exchange(look.box, {}) * pixels;
    if (frames && box.x > 0 && box.y > 0)
      frames->set_box(user.value, uint32_t(std::ceil(box.x)), uint32_t(std::ceil(box.y)));
  }
}

// A window that nobody looks at still draws its pages.
void end_unseen_test(App& app) {
  bool& preview_open = app.state<Camera>().preview_open;
  const bool is_forgotten = app::is_window_forgotten(app);
  if (is_forgotten || !voice_call::is_connected(app)) preview_open = false;
  const bool was_shown = std::exchange(app.state<CameraTest>().was_shown, false) && !is_forgotten;
  if (!was_shown && !preview_open) stop_camera_test(app);
}

bool is_out_of_sight(const RemoteCameras::Look& look) {
  constexpr std::chrono::seconds LOOKED_AWAY{3};
  return std::chrono::steady_clock::now() - look.last > LOOKED_AWAY;
}

std::optional<voice::Picture> look_at(App& app, Snowflake user) {
  auto& cameras = app.state<RemoteCameras>();
  const bool is_seen = !app::is_window_hidden(app) && app.ctx().input().window.minimized != true;
  const auto picture = cameras.frames ? cameras.frames->latest(user.value, is_seen) : std::nullopt;
  if (is_seen) golive::await_picture(app);
  if (!picture) return {};
  RemoteCameras::Look& look = cameras.looks[user];
  const auto now = std::chrono::steady_clock::now();
  const bool is_new = std::exchange(look.number, picture->number) != picture->number;
  if (is_new || !is_seen || is_out_of_sight(look)) look.new_picture = now;  // unseen, nothing new is expected
  look.last = now;
  return picture;
}

}

bool is_on(App& app) {
  const auto& camera = app.state<Camera>();
  return camera.feed || camera.starting;
}

void toggle_camera(App& app) {
  if (is_on(app)) {
    app.state<Camera>() = {};
    send_command(app.link(), app::commands::SetCamera{});
  } else if (!voice_call::is_connected(app)) {
    return;
  } else if (app.state<prefs::VoicePrefs>().always_preview_video) {
    app.state<Camera>().preview_open = true;
    start_camera(app);
  } else {
    send_camera(app);
  }
}

void turn_off(App& app) {
  if (app.state<Camera>().preview_open) cancel_preview(app);
  if (is_on(app)) toggle_camera(app);
}

void confirm_preview(App& app) {
  app.state<Camera>().preview_open = false;
  send_camera(app);
}

void cancel_preview(App& app) {
  app.state<Camera>().preview_open = false;
  stop_camera_test(app);
}

void choose_camera(App& app, std::optional<voice::ShareSource> chosen) {
  auto& wanted = app.state<prefs::VoicePrefs>();
  wanted.camera_device = chosen.transform([](const auto& camera) { return camera.id; });
  wanted.camera_device_name = chosen.transform([](const auto& camera) { return camera.name; });
  prefs::save_voice(app);
  if (is_on(app) && voice_call::is_connected(app)) {
    app.state<Camera>() = {};
    send_camera(app);
  } else if (is_testing(app)) {
    stop_camera_test(app);
    start_camera(app);
  }
}

void end_with_call(App& app) {
  if (app.state<Camera>().preview_open) stop_camera_test(app);
  app.state<Camera>() = {};
  app.state<RemoteCameras>() = {};
}

std::optional<toolkit::Texture> update_self_preview(App& app) {
  auto& camera = app.state<Camera>();
  if (!camera.feed) return {};
  return feed_texture(app, camera.feed.get(), camera.texture, "camera-self");
}

std::optional<toolkit::Texture> user_video_texture(App& app, Snowflake user, toolkit::Vec2 box) {
  if (store::is_me(app.store(), user)) return update_self_preview(app);
  const auto picture = look_at(app, user);
  if (!picture || !picture->rgba) return {};
  RemoteCameras::Look& look = app.state<RemoteCameras>().looks[user];
  look.box = {std::max(look.box.x, box.x), std::max(look.box.y, box.y)};
  return upload_frame_texture(app.ctx(), look.texture, "camera-remote", picture);
}

bool is_frozen(App& app, Snowflake user) {
  constexpr std::chrono::seconds PATIENCE{4};
  const auto& looks = app.state<RemoteCameras>().looks;
  const auto look = looks.find(user);
  return look != looks.end() && look->second.last - look->second.new_picture >= PATIENCE;
}

bool has_video(App& app, Snowflake user) {
  if (store::is_me(app.store(), user)) return app.state<Camera>().feed != nullptr;
  const auto picture = look_at(app, user);
  if (!picture || !picture->rgba) return false;
  // The voice server may have missed that the camera went off.
  const voice_call::VoiceCall* call = voice_call::current(app);
  return !is_frozen(app, user) || !call || store::voice_state_flags(app.store(), call->channel, user).camera;
}

bool is_too_large(App& app, Snowflake user) {
  const auto picture = look_at(app, user);
  return picture && !picture->rgba;
}

void start_camera(App& app) {
  if (is_testing(app) || is_on(app)) return;
  app.state<CameraTest>() = {.was_shown = true};
  open_test(app, {});
}

void stop_camera_test(App& app) {
  auto& test = app.state<CameraTest>();
  test = {.error = test.error};
}

bool is_testing(App& app) {
  const auto& test = app.state<CameraTest>();
  return test.start || test.feed;
}

std::optional<toolkit::Texture> update_test_preview(App& app) {
  auto& test = app.state<CameraTest>();
  test.was_shown = true;
  if (!test.feed) return {};
  return feed_texture(app, test.feed.get(), test.texture, "camera-test");
}

const std::optional<std::string>& test_error(App& app) {
  return app.state<CameraTest>().error;
}

void refresh_camera_list(App& app) {
  app::run_in_thread(app, "talverno-camera", [](const app::Mailbox& post) {
    post([cameras = list_cameras()](App& app) { app.state<CameraList>().cameras = cameras; });
  });
}

const std::optional<std::vector<voice::ShareSource>>& camera_list(App& app) {
  return app.state<CameraList>().cameras;
}

void update_camera(App& app, toolkit::Context& ctx) {
  constexpr double SOON = 0.25;
  notice_failures(app);
  end_unseen_test(app);
  if (app.state<Camera>().preview_open && !is_testing(app)) open_test(app, std::chrono::seconds(1));  // tries again
  if (is_testing(app)) ctx.request_redraw_after(SOON);  // for end_unseen_test()
  tell_boxes(app);
  std::erase_if(app.state<RemoteCameras>().looks, [](const auto& look) { return is_out_of_sight(look.second); });
}

void camera_changed(App& app, backend::events::Camera&& change) {
  const bool is_wanted = is_on(app);
  auto& camera = app.state<Camera>();
  camera = {.preview_open = camera.preview_open};
  if (!change.feed) {
    const std::string& why = change.feed.error().text;
    log::warn(LOG, "camera: {}", why);
    app::toast_error(app, i18n::translate_format("Couldn't turn on your camera: {e}", {{"e", why}}));
  } else if (!*change.feed) {
    log::info(LOG, "camera: off");
    if (is_wanted) app::toast(app, "Voice reconnecting: your camera is off.");
  } else if (is_wanted) {
    log::info(LOG, "camera: on");
    camera.feed = std::move(*change.feed);
  } else {
    send_command(app.link(), app::commands::SetCamera{});
  }
}

void call_media_changed(App& app, backend::events::CallMedia&& started) {
  if (voice_call::current(app)) app.state<RemoteCameras>() = {.frames = std::move(started.media)};
}

}
