#include <doctest/doctest.h>

#include "testing/client.h"
#include "ui/chat/message/attachments.h"

namespace ui::chat {

TEST_CASE("an attachment's place follows from its numbers, before anything is loaded") {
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

}
