#include "base/files.h"
#include "calls/caller_test.h"
#include "calls/preferences.h"

using namespace calls_test;

namespace {

using CameraFeed = Feed<voice::CameraFeed>;

voice::Picture picture(uint32_t width, uint64_t number) {
  return {std::make_shared<uint8_t[]>(width * 2 * 4), width, 2, number};
}

}

TEST_CASE("camera: one that starts after it was turned off again is never shown") {
  Caller me;
  me.connect();
  camera::toggle_camera(me.app);
  camera::toggle_camera(me.app);
  me.forget_sent();
  const auto feed = std::make_shared<CameraFeed>();
  me.receive(events::Camera{feed});
  CHECK_FALSE(me.sent<commands::SetCamera>().camera);
  CHECK(feed.use_count() == 1);
}

TEST_CASE("camera: a trial ends as soon as nobody sees it") {
  Caller me;
  camera::start_camera(me.app);
  const auto is_on_after = [&](bool is_seen) {
    if (is_seen) camera::update_test_preview(me.app);
    me.frame();
    return camera::is_testing(me.app);
  };
  CHECK(is_on_after(true));
  CHECK(is_on_after(true));
  CHECK_FALSE(is_on_after(false));
}

TEST_CASE("camera: a failure is told, and leaving lets go of the camera") {
  Caller me;
  me.connect();
  camera::toggle_camera(me.app);
  me.receive(events::Camera{std::unexpected(base::Error{"it is busy"})});
  CHECK(me.toasts() == "Couldn't turn on your camera: it is busy");
  CHECK_FALSE(camera::is_on(me.app));

  camera::toggle_camera(me.app);
  const auto feed = std::make_shared<CameraFeed>();
  me.receive(events::Camera{feed});
  CHECK(camera::has_video(me.app, ME));
  leave_voice(me.app);
  CHECK(feed.use_count() == 1);
}

TEST_CASE("camera: one that a reconnect has ended is told") {
  Caller me;
  me.connect();
  camera::toggle_camera(me.app);
  me.receive(events::Camera{std::make_shared<CameraFeed>()});
  me.report(voice::Ended{voice::Failure{"the network is gone"}});
  me.receive(events::Camera{nullptr});
  CHECK(me.toasts() == "Voice reconnecting: your camera is off.");
  CHECK_FALSE(camera::is_on(me.app));
}

TEST_CASE("camera: choosing another while it is on sends that one, and keeps it for the next start") {
  const auto file = std::filesystem::temp_directory_path() / fmt::format("talverno-camera-{}", getpid());
  Caller me;
  prefs::load_voice(me.app, file);
  me.connect();
  camera::toggle_camera(me.app);
  const auto feed = std::make_shared<CameraFeed>();
  me.receive(events::Camera{feed});
  me.forget_sent();
  camera::choose_camera(me.app, voice::ShareSource{"camera:7", "Webcam"});
  CHECK(me.sent<commands::SetCamera>().camera == "camera:7");
  CHECK(prefs::read_voice_prefs(file).camera_device == "camera:7");
  files::remove_tree(file);
  CHECK(feed.use_count() == 1);
}

TEST_CASE("camera: a picture is uploaded once, and only when it is asked for") {
  Caller me;
  const auto feed = std::make_shared<CameraFeed>();
  me.app.state<camera::Camera>().feed = feed;
  const auto uploads = [&](bool is_shown) {
    const auto& output = me.screen.frame([&](toolkit::Context&) {
      if (is_shown) CHECK(camera::update_self_preview(me.app).value().size.x == 4);
    });
    return std::ranges::count(output.textures.uploads, me.app.state<camera::Camera>().texture.texture.key(),
                              [](const auto& upload) { return upload.first; });
  };
  feed->picture = picture(4, 1);
  CHECK(uploads(true) == 1);
  CHECK(uploads(true) == 0);
  feed->picture = picture(0, 2);
  CHECK(uploads(true) == 0);
  feed->picture = picture(4, 3);
  CHECK(uploads(false) == 0);
  CHECK(uploads(true) == 1);
}
