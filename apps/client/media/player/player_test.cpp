#include <cstdlib>
#include <thread>

#include <doctest/doctest.h>

#include "base/carried.h"
#include "media/player/playback.h"
#include "platform/sound_server_test.h"
#include "toolkit/images.h"

extern "C" const base::CarriedFile carried_demo_flower_mp4;

using namespace std::chrono_literals;

namespace player {
namespace {

// A machine without a sound server.
struct Film {
  toolkit::Context ctx;

  Film() {
    setenv("PULSE_SERVER", "unix:/nowhere", 1);
    toolkit::install_standard_loaders(ctx, {});
    ctx.put_bytes("bytes://film.mp4", std::string(carried_demo_flower_mp4.text()));
    ctx.put_bytes("bytes://torn.mp4", std::string(carried_demo_flower_mp4.text().substr(0, 2000)));
  }
};

template <class Wanted> bool comes_true(Wanted wanted) {
  for (const auto end = std::chrono::steady_clock::now() + 10s; std::chrono::steady_clock::now() < end;) {
    if (wanted()) return true;
    std::this_thread::sleep_for(5ms);
  }
  return false;
}

}

TEST_CASE("a video plays without a sound device, rests, and shows the place that is sought") {
  Film film;
  Player player(film.ctx, "bytes://film.mp4", Kind::Video);
  CHECK(player.status().loading);
  REQUIRE(comes_true([&] { return player.picture() && player.status().position > 100ms; }));
  CHECK(player.status().duration->count() == doctest::Approx(12).epsilon(0.01));
  CHECK(player.status().playing);

  REQUIRE(comes_true([&] { return player.status().position > 2s; }));  // though nothing shows its pictures
  player.toggle_play();
  CHECK_FALSE(player.status().playing);
  CHECK(comes_true([&] {  // once the picture that was on its way has come
    const Seconds rest = player.status().position;
    std::this_thread::sleep_for(150ms);
    return player.status().position == rest;
  }));
  CHECK(player.status().position < 10s);  // not at its end

  player.seek(0.5f);
  CHECK(player.status().position == 6s);
  std::this_thread::sleep_for(60ms);
  CHECK(comes_true([&] { return std::chrono::abs(player.status().position - 6s) < 50ms; }));
}

TEST_CASE("a video is heard again after the sound server was restarted") {
  Film film;
  sound_test::SoundServer server;
  Player player(film.ctx, "bytes://film.mp4", Kind::Video);
  const auto is_heard = [&] { return server.heard().find_first_not_of('\0') != std::string::npos; };
  REQUIRE(comes_true(is_heard));
  server.stop();
  server.start();
  CHECK(comes_true(is_heard));
}

TEST_CASE("nothing is streamed in the clear from a stranger's host") {
  Film film;
  CHECK(Player(film.ctx, "http://127.0.0.1:9/film.mp4", Kind::Video).status().cause == "unknown address");
}

TEST_CASE("at its end a video stops, and begins again when asked to play") {
  Film film;
  Player player(film.ctx, "bytes://film.mp4", Kind::Video);
  REQUIRE(comes_true([&] { return bool(player.picture()); }));
  player.seek(7);
  REQUIRE(comes_true([&] { return !player.status().playing; }));
  CHECK(player.status().position > 11800ms);
  player.toggle_play();
  CHECK(comes_true([&] { return player.status().playing && player.status().position < 1s; }));
}

TEST_CASE("what can't be played says why") {
  Film film;
  for (const char* address : {"bytes://torn.mp4", "bytes://missing.mp4", "file:///etc/passwd", "/etc/passwd"}) {
    INFO(std::string(address));
    Player player(film.ctx, address, Kind::Video);
    REQUIRE(comes_true([&] { return player.status().error != nullptr; }));
    CHECK_FALSE(player.status().loading);
    CHECK_FALSE(player.status().playing);
  }
}

TEST_CASE("sound keeps to the pictures, and small differences pass unnoticed") {
  const struct {
    Seconds late, allowed, skip, silence;
  } CASES[] = {{100ms, 150ms, 0s, 0s}, {100ms, 5ms, 100ms, 0s}, {-200ms, 150ms, 0s, 200ms}, {-100ms, 150ms, 0s, 0s}};
  for (const auto& [late, allowed, skip, silence] : CASES) {
    CAPTURE(late.count());
    CHECK(align(late, allowed).skip == skip);
    CHECK(align(late, allowed).silence == silence);
  }
}

}
