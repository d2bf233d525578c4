#include <chrono>
#include <filesystem>
#include <future>
#include <string>
#include <thread>
#include <vector>

#include <doctest/doctest.h>
#include <fmt/format.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "base/carried.h"
#include "imaging/encode.h"
#include "imaging/small_files.h"
#include "media/decoding/door.h"
#include "media/decoding/film.h"
#include "media/decoding/helper.h"
#include "media/decoding/processes_test.h"
#include "media/net_images/loaders.h"
#include "media/video/animation_decode.h"
#include "platform/helper_process.h"
#include "toolkit/testing.h"

extern "C" const base::CarriedFile carried_demo_animation_0_mp4, carried_demo_animation_0_gif,
    carried_demo_sticker_camera_png;

using namespace decoding;
using namespace std::chrono_literals;
using decoding::testing::children_of, decoding::testing::text_at;

namespace {

constexpr std::string_view STICKER = R"({"fr": 30, "ip": 0, "op": 4, "layers": [{"ty": 1, "sw": 99, "sh": 50,
    "sc": "#ff0000", "ks": {}}]})";

std::string photo() {
  imaging::Picture picture{60, 40};
  for (size_t i = 0; i < picture.rgba.size(); ++i) picture.rgba[i] = i % 4 == 0 ? 200 : i % 4 == 3 ? 255 : uint8_t(i);
  return imaging::encode_png(picture).value();
}

template <class Wanted> bool comes_true(Wanted wanted) {
  for (const auto end = std::chrono::steady_clock::now() + 30s; std::chrono::steady_clock::now() < end;) {
    if (wanted()) return true;
    std::this_thread::sleep_for(5ms);
  }
  return false;
}

}

TEST_CASE("pictures come out of the helper process as its decoders make them") {
  Helper helper;
  const std::string file = photo();
  const auto image = helper.image(file, 1 << 20, true), own = net_images::decode_image(file, 1 << 20, true);
  REQUIRE(image);
  CHECK(image->pixels->width == 60);
  CHECK(image->pixels->pixels == own->pixels->pixels);
  CHECK(image->colour == own->colour);
  CHECK(helper.image(file, 600, false)->pixels->width == 30);
  CHECK(helper.image("hello", 600, false).error().text == "this is no picture of a known format");
  CHECK(helper.poster(carried_demo_animation_0_mp4.text())->pixels->width <= 256);

  for (const std::string_view moving : {carried_demo_animation_0_gif.text(), carried_demo_animation_0_mp4.text(),
                                        carried_demo_sticker_camera_png.text(), STICKER}) {
    const auto animation = helper.animation("x#lottie=200", moving),
               same = video::decode_animation("x#lottie=200", moving);
    REQUIRE(animation);
    CHECK((*animation)->ends == (*same)->ends);
    CHECK((*animation)->frame(3)->pixels == (*same)->frame(3)->pixels);
  }
}

TEST_CASE("a decoder has neither files nor connections nor the client's environment") {
  Use use = Use::Files;
  SUBCASE("for files") {}
  SUBCASE("for a film") {
    use = Use::Film;
  }
  SUBCASE("for a call") {
    use = Use::CallVideo;
  }
  const auto program = platform::start_helper("talverno-decoder", platform::HelperKind::Detached);
  REQUIRE(program);
  int other_socket = -1;
  const auto end = Wire::make(other_socket);
  REQUIRE(end);
  hand_over(program->socket, {.use = use, .end = {other_socket, end->memory}});
  close(other_socket);
  auto wire = std::make_unique<Wire>(*end);
  std::filesystem::path decoder;
  REQUIRE(comes_true([&] {
    for (const pid_t process : children_of(program->id)) decoder = "/proc/" + std::to_string(process);
    return !decoder.empty() && text_at(decoder / "status").contains("Seccomp:\t2");
  }));
  const std::string limits = text_at(decoder / "limits");
  CHECK(limits.contains("Max cpu time              15 ") == (use == Use::Files));
#if !__has_feature(address_sanitizer) && !__has_feature(thread_sanitizer)
  CHECK(limits.contains("Max open files            0 "));
  CHECK_FALSE(limits.contains("Max address space         unlimited"));
#endif
  CHECK(text_at(decoder / "environ").empty());
  wire.reset();  // the decoder ends when its client goes
  CHECK(comes_true([&] { return !std::filesystem::exists(decoder); }));
  close(program->socket);
  CHECK(comes_true([&] { return waitpid(program->id, nullptr, WNOHANG) == program->id; }));
}

TEST_CASE("a file that ends its decoder isn't tried again, and the others are shown") {
  Helper helper;
  helper.start();
  const pid_t program = children_of(getpid()).at(0);
  const std::string file = imaging::testing::progressive_jpeg(4000, 60);  // takes about a second to decode
  auto poisoned = std::async([&] { return helper.image(file, 1 << 24, false); });
  REQUIRE(comes_true([&] {
    for (const pid_t decoder : children_of(program)) kill(decoder, SIGKILL);
    return poisoned.wait_for(0s) == std::future_status::ready;
  }));
  CHECK(poisoned.get().error().text == "the file takes too much memory or time");
  CHECK(helper.image(photo(), 1 << 20, false));

  kill(program, SIGKILL);  // as the system does when memory runs out
  CHECK(helper.image(photo(), 1 << 20, false));
}

TEST_CASE("a film is read outside of the client, from any place on, and its decoder ends only itself") {
  struct File : media_files::Source {
    const std::string_view bytes = carried_demo_animation_0_mp4.text();
    Result<size_t> read(uint64_t place, std::span<char> into) override {
      return bytes.copy(into.data(), into.size(), place);
    }
    std::optional<uint64_t> size() override { return bytes.size(); }
  } file;
  const auto helper = std::make_shared<Helper>();
  offer(helper);
  const auto film = open_video(file, {100, 100});
  const auto own = media_files::open_video(file.bytes, {100, 100});
  REQUIRE(film);
  CHECK((*film)->duration == (*own)->duration);
  for (const auto place : {0ms, 500ms}) {
    REQUIRE((*film)->seek(place));
    REQUIRE((*own)->seek(place));
    for (int i = 0; i < 20; ++i) {
      const auto frame = (*film)->next().value();
      const auto same = (*own)->next().value();
      REQUIRE(frame.has_value() == same.has_value());
      if (!frame) continue;
      CHECK(frame->time == same->time);
      REQUIRE(bool(frame->image) == !same->picture.rgba.empty());
      if (frame->image)
        CHECK(std::ranges::equal(std::as_bytes(std::span(frame->image->pixels)),
                                 std::as_bytes(std::span(same->picture.rgba))));
    }
  }
  CHECK(open_sound(file, {}).error().text == media_files::open_sound(file.bytes, {}).error().text);

  for (const pid_t decoder : children_of(children_of(getpid()).at(0))) kill(decoder, SIGKILL);
  CHECK((*film)->next().error().text == "the file takes too much memory or time");
  CHECK(helper->image(photo(), 1 << 20, false));
}

TEST_CASE("a picture that one server still has decoded isn't shown for another server's with the same address") {
  constexpr const char* ADDRESS = "bytes://preview-1.png";
  toolkit::testing::Harness harness;
  const net_images::Loaders loaders(harness.ctx(), net_images::NetImages::Settings{.offline = true});
  const auto width = [&](const char* address) {
    toolkit::TextureLoad load;
    harness.frame([&](toolkit::Context& ctx) { load = ctx.load_texture(address); });
    const auto* texture = std::get_if<toolkit::Texture>(&load);
    return texture ? texture->size.x : 0;
  };
  harness.ctx().put_bytes("bytes://preview-0.png", photo());
  harness.ctx().put_bytes(ADDRESS, imaging::testing::progressive_jpeg(2000, 10));
  REQUIRE(comes_true([&] { return width("bytes://preview-0.png") > 0; }));
  const pid_t program = children_of(getpid()).at(0);
  CHECK(width(ADDRESS) == 0);
  kill(program, SIGSTOP);  // usually while it decodes the first picture, so that the second one has to wait
  harness.ctx().forget_all_images();
  harness.ctx().put_bytes(ADDRESS, photo());
  for (int i = 0; i < 40; ++i) {
    const float shown = width(ADDRESS);
    REQUIRE((shown == 0 || shown == 60));
    std::this_thread::sleep_for(20ms);
  }
  kill(program, SIGCONT);
  CHECK(comes_true([&] { return width(ADDRESS) == 60; }));
}

TEST_CASE("closing the window doesn't wait for a picture") {
  toolkit::testing::Harness harness;
  auto loaders = std::make_unique<net_images::Loaders>(harness.ctx(), net_images::NetImages::Settings{.offline = true});
  for (const char* address : {"bytes://preview-1.png", "bytes://preview-2.png"})
    harness.ctx().put_bytes(address, photo());
  const auto show = [&](const char* address) {
    toolkit::TextureLoad load;
    harness.frame([&](toolkit::Context& ctx) { load = ctx.load_texture(address); });
    return std::holds_alternative<toolkit::Texture>(load);
  };
  REQUIRE(comes_true([&] { return show("bytes://preview-1.png"); }));
  kill(children_of(getpid()).at(0), SIGSTOP);  // from now on no picture gets done
  CHECK_FALSE(show("bytes://preview-2.png"));
  std::this_thread::sleep_for(50ms);
  loaders.reset();
  CHECK(comes_true([] { return children_of(getpid()).empty(); }));
}
