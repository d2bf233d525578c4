#include <chrono>

#include <doctest/doctest.h>
#include <fmt/core.h>

#include "toolkit/containers.h"
#include "toolkit/context.h"
#include "toolkit/ui.h"

namespace toolkit {

TEST_CASE("bench: a frame with 2,000 widgets") {
  Context ctx;
  std::vector<std::string> names;
  for (int i = 0; i < 1000; ++i) names.push_back("someone-" + std::to_string(i));

  // A list of rows, each with a name and a button in it.
  const auto draw = [&](Context& ctx) {
    CentralPanel{}.show(ctx, [&](Ui& ui) {
      for (const std::string& name : names) {
        const Response row = ui.allocate({240, 32}, Sense::clicks());
        if (row.hovered()) ui.painter().rect(row.rect, CornerRadii::same(4), {60, 60, 60, 255});
        ui.painter().text(row.rect.min + Vec2{40, 16}, LEFT_CENTER, name, {16}, {219, 222, 225, 255});
        const Response button =
            ui.interact(Rect::around(row.rect.center(), {24, 24}), Id::of("close", name), Sense::clicks());
        ui.painter().circle(button.rect.center(), 8, {35, 165, 90, 255});
      }
    });
  };

  constexpr int FRAMES = 500;
  double drawing = 0, tessellating = 0;
  for (int i = 0; i < FRAMES + 10; ++i) {
    RawInput input{.screen_rect = Rect::from_size({}, {1280, 800}), .time = i / 60.};
    input.events = {event::PointerMoved{{float(i % 200), float(i % 700)}}};
    const auto start = std::chrono::steady_clock::now();
    const FrameOutput frame = ctx.run_frame(std::move(input), draw);
    const auto drawn = std::chrono::steady_clock::now();
    ctx.tessellate(frame);
    const auto end = std::chrono::steady_clock::now();
    if (i < 10) continue;
    drawing += std::chrono::duration<double, std::micro>(drawn - start).count();
    tessellating += std::chrono::duration<double, std::micro>(end - drawn).count();
  }
  fmt::print("2,000 widgets and 1,000 known texts: {:.0f} us a frame, then {:.0f} us for the triangles\n",
             drawing / FRAMES, tessellating / FRAMES);
}

}
