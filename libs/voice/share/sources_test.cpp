#include "base/module.h"
#include "platform/capture/screens.h"
#include "platform/capture/testing/wayland_desktop.h"
#include "platform/capture/testing/x11_desktop.h"
#include "voice/share/vaapi.h"
#include "voice/share/viewer_test.h"
#include "voice/testing/ffmpeg.h"

using namespace share_test;
using namespace std::chrono_literals;
using capture::testing::WaylandDesktop;
using capture::testing::X11Desktop;

namespace {

struct Machine {
  static SourceId window(uint32_t id) { return {SourceId::Kind::Window, id}; }
  static SourceId id_of(const ShareSource& source) { return parse_source_id(source.id).value(); }

  Result<Capture> share(SourceId id, uint32_t height = 0) { return sources->open_share(id, {.height = height}, {}); }

  Controls controls;
  const std::unique_ptr<Sources> sources = system_sources(controls);
};

}

TEST_CASE_FIXTURE(Machine, "screens: displays come first, then the windows that show and have a title") {
  X11Desktop desktop({640, 360});
  const uint32_t notes = desktop.open_window("Notes", {10, 10, {200, 100}}, RED);
  desktop.open_window("  ", {300, 10, {50, 50}}, GREEN);
  desktop.set_mapped(desktop.open_window("Minimised", {0, 0, {50, 50}}, GREEN), false);
  desktop.open_window(std::string(255, 'a') + "ü", {100, 50, {200, 100}}, BLUE);

  const auto listed = sources->share_sources().value();
  REQUIRE(listed.size() == 3);
  CHECK((listed[0].id.starts_with("display:") && !listed[0].is_window));
  CHECK(listed[1].name == std::string(255, 'a'));
  CHECK((listed[2].name == "Notes" && listed[2].is_window && id_of(listed[2]) == window(notes)));

  const Picture display = sources->thumbnail(id_of(listed[0]), 320).value();
  CHECK(Size{display.width, display.height} == Size{320, 180});
  CHECK(rgb_at(display, 90, 40) == BLUE);
  const Picture covered = sources->thumbnail(window(notes), 320).value();
  CHECK(Size{covered.width, covered.height} == Size{200, 100});
  CHECK((rgb_at(covered, 0, 0) == RED && rgb_at(covered, 199, 99) == RED));

  desktop.destroy(notes);
  CHECK(!sources->thumbnail(window(notes), 320));
  CHECK(share(window(notes)).error().text == "Selected window is no longer available");
  CHECK(share({SourceId::Kind::Display, 9999}).error().text == "Selected display is no longer available");
  CHECK(share({SourceId::Kind::Camera, 1}).error().text == "A camera is not a screen source");
}

TEST_CASE_FIXTURE(Machine, "screens: a display with more pixels than 4K has a thumbnail, and is shared scaled down") {
  X11Desktop desktop({3840, 2400});
  desktop.open_window("Notes", {0, 0, {3840, 2400}}, RED);
  const SourceId display = id_of(sources->share_sources()->front());
  CHECK(sources->thumbnail(display, 320));

  Viewer viewer(share(display, 360));
  CHECK(viewer.size == Size{576, 360});
  CHECK(viewer.sees(RED, 288, 180));
}

TEST_CASE_FIXTURE(Machine,
                  "screens: a window is followed while it is covered, resized and minimised, until it closes") {
  X11Desktop desktop({640, 360});
  const uint32_t shared = desktop.open_window("Shared", {10, 10, {320, 180}}, RED);
  Viewer viewer(share(window(shared)));
  CHECK(viewer.sees(RED));

  desktop.open_window("Private", {0, 0, {640, 360}}, BLUE);
  desktop.paint(shared, GREEN);
  CHECK(viewer.sees(GREEN));

  desktop.resize(shared, {400, 400});
  CHECK((viewer.sees(BLACK, 30, 90) && viewer.sees(GREEN, 160, 90)));

  desktop.set_mapped(shared, false);
  desktop.paint(shared, RED);
  std::this_thread::sleep_for(100ms);
  desktop.set_mapped(shared, true);
  CHECK(viewer.sees(RED, 160, 90));

  desktop.destroy(shared);
  CHECK(viewer.ending() == "The selected screen or window stopped sharing");
}

TEST_CASE_FIXTURE(Machine,
                  "screens: ffmpeg reads a display that was scaled down, and losing the X server only ends the share") {
  std::optional<X11Desktop> desktop(Size{1280, 720});
  const uint32_t left = desktop->open_window("Left", {0, 0, {640, 720}}, RED);
  Viewer viewer(share(id_of(sources->share_sources()->at(0)), 360));
  REQUIRE(viewer.size == Size{640, 360});
  CHECK(viewer.sees(RED, 100, 100));
  desktop->paint(left, BLUE);
  CHECK(viewer.sees(BLUE, 100, 100));

  std::string h264;
  for (const auto& frame : viewer.frames) h264 += frame.annex_b;
  const std::string film = testing::ffmpeg("-f h264", h264, "-vsync 0 -f rawvideo -pix_fmt rgba").value();
  constexpr size_t PICTURE = 640 * 360 * 4;
  REQUIRE(film.size() == viewer.frames.size() * PICTURE);
  const auto* last = reinterpret_cast<const uint8_t*>(&film[film.size() - PICTURE]);
  CHECK((is_near(rgb_of(last + (100 * 640 + 100) * 4), BLUE) && is_near(rgb_of(last + (100 * 640 + 400) * 4), BLACK)));

  desktop.reset();
  CHECK(viewer.ending() == "The selected screen or window stopped sharing");
}

TEST_CASE("screens: a resting window gives no pictures; the pointer's moves do, unless it is over a cover") {
  X11Desktop desktop({640, 360});
  const uint32_t shared = desktop.open_window("Shared", {10, 10, {300, 200}}, RED);
  desktop.open_window("Cover", {200, 0, {200, 200}}, BLUE);
  const auto stream = capture::open_screen({.is_window = true, .id = shared}, true).value();
  int pictures = 0;
  std::optional<int> pointer_x;
  const auto look = [&] {
    for (int before = -1; before != pictures;) {
      before = pictures;
      REQUIRE(stream->next(50ms, [&](const capture::RawPicture& picture) {
        REQUIRE(++pictures < 20);
        pointer_x = picture.pointer ? std::optional(picture.pointer->x) : std::nullopt;
      }));
    }
    return pointer_x;
  };
  CHECK(!look());
  desktop.move_pointer(100, 100);
  const int first = look().value();
  desktop.move_pointer(130, 100);
  CHECK(look() == first + 30);
  desktop.move_pointer(250, 100);
  CHECK(!look());
}

TEST_CASE("screens: a window whose program is late to paint shows nothing that lies over or below it") {
  X11Desktop desktop({640, 360});
  const uint32_t shared = desktop.open_window("Shared", {10, 10, {300, 200}}, RED);
  desktop.stop_painting(shared);
  const uint32_t cover = desktop.open_window("Private", {150, 0, {490, 360}}, BLUE);
  const auto stream = capture::open_screen({.is_window = true, .id = shared}, false).value();
  const auto look = [&](auto patience) {
    const auto deadline = std::chrono::steady_clock::now() + patience;
    std::vector<uint32_t> corners;
    REQUIRE(stream->next(patience, [&](const capture::RawPicture& picture) {
      const auto* pixels = reinterpret_cast<const uint32_t*>(picture.bytes.data());
      const size_t last = size_t{picture.size.width} * picture.size.height - 1;
      corners = {pixels[0] & 0xFFFFFF, pixels[last] & 0xFFFFFF};
      CHECK(std::chrono::steady_clock::now() < deadline);
    }));
    return corners;
  };
  CHECK(look(10s) == std::vector{RED, BLACK});
  desktop.paint(shared, GREEN);
  CHECK(look(10s) == std::vector{GREEN, GREEN});

  const auto is_late = [&](const auto& change) {
    desktop.stop_painting(shared);
    change();
    CHECK(look(0s).empty());
    desktop.paint(shared, RED);
    CHECK(look(10s) == std::vector{RED, RED});
  };
  is_late([&] { desktop.resize(shared, {400, 300}); });
  desktop.set_mapped(cover, false);
  is_late([&] { desktop.resize(shared, {410, 300}); });
  is_late([&] {
    desktop.set_mapped(shared, false);
    desktop.set_mapped(shared, true);
  });
}

TEST_CASE_FIXTURE(Machine,
                  "cameras: PipeWire's are listed and filmed; one that is unplugged isn't replaced by another") {
  WaylandDesktop desktop;
  const auto screen = desktop.cast_window({320, 180}, BLUE);
  const auto front = desktop.plug_in_camera("Front", {320, 240}, GREEN);
  auto back = desktop.plug_in_camera("Back", {640, 480}, RED);
  const auto listed = sources->cameras().value();
  REQUIRE(listed.size() == 2);
  const SourceId id = id_of(*std::ranges::find(listed, "Back", &ShareSource::name));

  Viewer viewer(sources->open_camera(id, {}));
  CHECK(viewer.size == Size{640, 480});
  CHECK(viewer.sees(RED));
  back->paint(BLUE);
  CHECK(viewer.sees(BLUE));
  CHECK(comes_true([&] {
    return rgb_at(viewer.capture.preview().value_or(Picture{std::make_shared<uint8_t[]>(4)}), 0, 0) == BLUE;
  }));

  back.reset();
  CHECK(viewer.ending() == "The camera stopped; it may have been unplugged");
  CHECK(sources->open_camera(id, {}).error().text == "The selected camera is not connected");
}

TEST_CASE_FIXTURE(Machine, "portal: what the user picks is shared, can be opened again, and is given back afterwards") {
  WaylandDesktop desktop;
  const auto window = desktop.cast_window({320, 180}, GREEN);
  CHECK_FALSE(sources->pick_source().value());

  desktop.answer_picker(window->node());
  ShareSource picked = sources->pick_source()->value();
  CHECK(picked.is_window);
  {
    Viewer first(share(id_of(picked)));
    CHECK(first.size == Size{320, 180});
    CHECK(first.sees(GREEN));
    CHECK(window->buffers() > 2);  // with two, the source runs out of them while one is looked at
    Viewer second(share(id_of(picked)));
    picked.grant.reset();
    CHECK(second.sees(GREEN));
    CHECK(desktop.is_sharing());
  }
  CHECK(comes_true([&] { return !desktop.is_sharing(); }));
  CHECK(!share(id_of(picked)));

  desktop.offer_displays_only();
  CHECK_FALSE(sources->pick_source()->value().is_window);
}

TEST_CASE("graphics card: the module loads, and refuses what is no card") {
  const VaapiModule& module = *base::load_module<VaapiModule>("vaapi").value();
  CHECK(!module.open_encoder("/dev/null", {640, 360, 30, 1'000'000}, 1'000'000));
  CHECK(!module.open_decoder("/dev/null"));
}
