/*
 * Checks the place, the requested addresses and the fallbacks of attachments. The tests draw
 * hand-made messages in a central panel and then look at the rectangle used, the texts painted,
 * the images requested or the video playing. Several frames are drawn where a load or a click
 * needs time to show, and one client is kept through a test where state must carry over from one
 * drawing to the next.
 */
#include <algorithm>

#include <doctest/doctest.h>

#include "discord/model/flags.h"
#include "testing/client.h"
#include "ui/chat/cards/attachments.h"
#include "ui/embeds/inline_video.h"

namespace ui::chat {

TEST_CASE("an attachment's place follows from its numbers, before anything is loaded") {
  // The first case is bound by the height of 350, so its width is 350 × 4 / 3. A picture of
  // unknown size takes the whole 550 × 350, a spoiler takes the same place as the picture under
  // it, and the small video grows to the least box of 150 × 80.
  const struct {
    Attachment file;
    Vec2 size;
  } CASES[] = {
      {{.filename = "wide.png", .width = 4000, .height = 3000}, {1400 / 3.f, 350}},
      {{.filename = "tiny.png", .width = 20, .height = 10}, {20, 10}},
      {{.filename = "unknown.JPG"}, {550, 350}},
      {{.filename = "SPOILER_wide.png", .width = 4000, .height = 3000}, {1400 / 3.f, 350}},
      {{.filename = "film.MP4", .width = 100, .height = 50}, {150, 80}},
  };
  testing::Client client;
  for (const auto& [file, size] : CASES) {
    CAPTURE(file.filename);
    Message message{.attachments = {file}};
    Rect used;
    client.screen.frame([&](Context& ctx) {
      CentralPanel{}.show(
          ctx, [&](Ui& ui) { used = ui.column([&](Ui& ui) { draw_attachments(client.app, ui, message); }).rect; });
    });
    CHECK(used.width() == doctest::Approx(size.x));
    CHECK(used.height() == doctest::Approx(size.y));
  }
}

TEST_CASE("a picture is asked for in one size, whether the list has a scroll bar or not") {
  testing::Client client;
  const Message message{.attachments = {{.filename = "a.png", .url = "a.png", .width = 4000, .height = 2500}}};
  // The two widths differ by 16, as with and without a scroll bar. Both round up to 640 pixels,
  // and 640 × 2500 / 4000 gives the height of 400.
  for (const float width : {545, 529}) {
    client.screen.frame([&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        ui.child({.rect = Rect{{}, {width, 600}}}, [&](Ui& ui) { draw_attachments(client.app, ui, message); });
      });
    });
    CHECK(client.screen.find("a.png?width=640&height=400"));
  }
}

TEST_CASE("a picture stays on the screen while it is loaded in another size, by a fresh address") {
  testing::Client client;
  const std::string before = "a.png?ex=1&width=640&height=400";
  // Only this address is served. The second round has another ex value and a narrower column, so
  // it asks for a picture that hasn't arrived.
  client.screen.serve(before, {640, 400});
  for (const auto& [address, width] : {std::pair("a.png?ex=1", 545.f), {"a.png?ex=2", 300.f}}) {
    const Message message{.attachments = {{.filename = "a.png", .url = address, .width = 4000, .height = 2500}}};
    client.screen.frame([&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        ui.child({.rect = Rect{{}, {width, 600}}}, [&](Ui& ui) { draw_attachments(client.app, ui, message); });
      });
    });
    // The first address must be requested in both rounds: in the second it fills the place until
    // the new one is there.
    CHECK(std::ranges::count(client.screen.image_requests(), before));
  }
}

TEST_CASE("what can't be shown as a picture, and has no size as one, is shown as a file") {
  // A loader that counts its calls and whose answer the test can change between two drawings. It
  // starts by failing.
  struct Host : toolkit::BytesLoader {
    int asked = 0;
    toolkit::BytesLoad answer = toolkit::LoadFailed{"no picture"};
    toolkit::BytesLoad load(toolkit::Context&, std::string_view) override { return ++asked, answer; }
    std::string_view id() const override { return "host"; }
    void forget(std::string_view) override {}
    void forget_all() override {}
    size_t byte_size() const override { return 0; }
  };
  testing::Client client;
  install_standard_loaders(client.screen.ctx(), {});
  const auto host = std::make_shared<Host>();
  client.screen.ctx().add_loader(std::shared_ptr<toolkit::BytesLoader>(host));
  // There is no width, so whether this is a picture can only be found out by loading it.
  const Message message{.attachments = {{.filename = "plan.png", .url = "https://host/plan.png"}}};
  // The same message is drawn at a chosen height, for three frames, so that the answer of the
  // loader can reach the screen.
  const auto draw_at = [&](float y) {
    client.screen.frames(3, [&](Context& ctx) {
      CentralPanel{}.show(ctx, [&](Ui& ui) {
        ui.child({.rect = Rect::from_size({0, y}, {600, 400})},
                 [&](Ui& ui) { draw_attachments(client.app, ui, message); });
      });
    });
  };
  draw_at(5000);
  CHECK(host->asked == 0);  // it is out of sight
  draw_at(0);
  // Only the card paints the file's name, so the name on the screen proves that the picture was
  // given up.
  CHECK(client.screen.painted("plan.png"));
  host->answer = toolkit::Pending{};  // it is loaded once more
  draw_at(0);
  // The pending load doesn't clear the earlier failure, and the card doesn't turn back into an
  // empty picture box.
  CHECK(client.screen.painted("plan.png"));
}

TEST_CASE("a file has the name that its sender gave it, and a spoiler is covered whatever it is called") {
  testing::Client client;
  // The title replaces the name but the ending still comes from the filename. The second file has
  // no SPOILER_ in its name, so the flag alone must bring up the cover.
  const Message message{.attachments = {{.filename = "_.pdf", .title = "Договор"},
                                        {.filename = "end.png", .flags = discord::model::attachment_flag::SPOILER}}};
  client.screen.frame(
      [&](Context& ctx) { CentralPanel{}.show(ctx, [&](Ui& ui) { draw_attachments(client.app, ui, message); }); });
  CHECK(client.screen.painted("Договор.pdf"));
  CHECK(client.screen.painted("SPOILER"));
}

TEST_CASE("a program can't end like a picture by turning its name round") {
  testing::Client client;
  // U+202E makes the text after it run from right to left, so "gpj.exe" would be read as
  // "exe.jpg". With the character gone, the real ending shows.
  const Message message{.attachments = {{.filename = "holiday\u202Egpj.exe"}}};
  client.screen.frame(
      [&](Context& ctx) { CentralPanel{}.show(ctx, [&](Ui& ui) { draw_attachments(client.app, ui, message); }); });
  CHECK(client.screen.painted("holidaygpj.exe"));
}

TEST_CASE("one video plays at a time, in place, until another channel is open") {
  // Points PulseAudio clients at a socket that doesn't exist, so the test doesn't depend on a
  // sound server. It must be set before a player is made.
  setenv("PULSE_SERVER", "unix:/nowhere", 1);
  testing::Client client;
  const auto video = [](const char* address) {
    // The size is needed: without a width the file would be a card, with no Play button to click.
    return Attachment{.filename = "film.mp4", .url = address, .width = 400, .height = 200};
  };
  const Message message{.attachments = {video("bytes://one.mp4"), video("bytes://two.mp4")}};
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) { draw_attachments(client.app, ui, message); });
  };
  const auto is_playing = [&](const char* address) { return embeds::playing_video(client.app, address) != nullptr; };
  client.screen.frames(2, draw);
  client.screen.click("Play", draw);
  REQUIRE(is_playing("bytes://one.mp4"));
  // Draws the boxes again with the first video playing, so that the next search for "Play" can
  // find only the second.
  client.screen.frames(1, draw);
  client.screen.click("Play", draw);  // the other video's button; the first has none any more
  CHECK_FALSE(is_playing("bytes://one.mp4"));
  CHECK(is_playing("bytes://two.mp4"));
  // Ends what lives as long as the open channel, without really opening another.
  client.app.end(app::Lives::Channel);
  CHECK_FALSE(is_playing("bytes://two.mp4"));
}

}
