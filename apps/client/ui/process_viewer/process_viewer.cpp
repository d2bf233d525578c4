/*
 * Draws a settings page with the program's resident memory and a button that hands unused memory
 * back. The figures live in the page's state between frames: a reading is renewed after a second,
 * the button's result disappears after eight.
 */
#include "ui/process_viewer/process_viewer.h"

#include <fmt/format.h>

#include "platform/process_memory.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/icons.h"
#include "ui/widgets/label.h"
#include "ui/widgets/setting_rows.h"

namespace ui::process_viewer {
namespace {

constexpr double RESULT_STAYS = 8, BETWEEN_READINGS = 1;  // seconds

struct Memory {
  int64_t megabytes = 0, freed = 0;
  std::optional<double> read_at, freed_at;
};

int64_t resident_megabytes() {
  // Shifting by 20 divides by 1,048,576 and drops the rest: 157,286,400 bytes are 150.
  return int64_t(process_memory::resident_bytes() >> 20);
}

void free_memory_row(Ui& ui, Memory& memory, double now) {
  if (button(ui, "Free unused memory", {.kind = ButtonKind::Neutral}).clicked()) {
    const int64_t before = resident_megabytes();
    process_memory::give_back();
    memory.megabytes = resident_megabytes();
    // Memory may have grown meanwhile, which makes this negative; the row then says the same as
    // for 0.
    memory.freed = before - memory.megabytes;
    memory.freed_at = now;
  }
  // In the frame of the click the difference is 0, so the result shows at once.
  if (!memory.freed_at || now - *memory.freed_at >= RESULT_STAYS) return;
  ui.space(8);
  if (memory.freed < 1) return void(description(ui, "Nothing more to hand back."));
  description(ui, i18n::translate_format("Handed {freed} MB back to {system}.",
                                         {{"freed", memory.freed}, {"system", "Linux"}}));
}

void draw_process_viewer(App& app, Ui& ui) {
  auto& memory = settings_frame::state<Memory>(app);
  const double now = ui.input().time;
  if (!memory.read_at || now - *memory.read_at >= BETWEEN_READINGS) {
    memory.megabytes = resident_megabytes();
    memory.read_at = now;
  }
  // Readings are taken only while drawing, so without this an idle window would keep showing an
  // old figure.
  ui.ctx().request_redraw_after(BETWEEN_READINGS);
  setting_row(ui, "Memory in use", "With the libraries that other programs share.", [&](Ui& ui) {
    label(ui, i18n::translate_format("{n} MB", {{"n", memory.megabytes}}), fonts::medium(16),
          palette::current().header_primary);
  });
  free_memory_row(ui, memory, now);
}

}

constexpr settings_frame::Page PAGE{
    .key = "PROCESS_VIEWER", .title = "Process Viewer", .icon = icons::TRENDING, .draw = draw_process_viewer};

}
