#include "local/window_place.h"

#include <algorithm>

#include "base/files.h"
#include "base/json/record.h"
#include "local/data_folders.h"

namespace window_place {
namespace {

using json::field;

constexpr json::Fields placement_fields{
    field<&Placement::x>("x"),
    field<&Placement::y>("y"),
    field<&Placement::width>("width"),
    field<&Placement::height>("height"),
    field<&Placement::maximized>("maximized"),
};

int64_t shared(int64_t from, int64_t size, int64_t other_from, int64_t other_size) {
  return std::max<int64_t>(0, std::min(from + size, other_from + other_size) - std::max(from, other_from));
}

int64_t overlap(const Placement& window, const Placement& area) {
  return shared(window.x, window.width, area.x, area.width) * shared(window.y, window.height, area.y, area.height);
}

int32_t within(int32_t place, int64_t first, int64_t last) {
  return int32_t(std::clamp<int64_t>(place, first, last));
}

}

std::filesystem::path file(bool demo) {
  if (demo || data_folders::is_test_window() || data_folders::config().empty()) return {};
  return data_folders::config() / "window.json";
}

std::optional<Placement> load(const std::filesystem::path& file) {
  const std::string text = files::read(file).value_or("");
  json::Reader reader(text);
  Placement placement;
  const bool usable = placement_fields.read(reader, placement, "Placement") && reader.finish();
  if (!usable || placement.width <= 0 || placement.height <= 0) return {};
  return placement;
}

void save(const std::filesystem::path& file, const Placement& placement) {
  if (file.empty()) return;
  json::Writer writer;
  placement_fields.write(writer, placement);
  files::replace(file, writer.take());
}

Placement fit(const Placement& window, std::span<const Placement> work_areas) {
  if (work_areas.empty()) return window;
  const auto area =
      std::ranges::max_element(work_areas, {}, [&](const Placement& area) { return overlap(window, area); });
  Placement fitted = window;
  fitted.width = std::min(window.width, area->width);
  fitted.height = std::min(window.height, area->height);
  const int32_t free_x = area->width - fitted.width, free_y = area->height - fitted.height;
  const bool lost = overlap(window, *area) == 0;
  fitted.x = lost ? area->x + free_x / 2 : within(window.x, area->x, int64_t(area->x) + free_x);
  fitted.y = lost ? area->y + free_y / 2 : within(window.y, area->y, int64_t(area->y) + free_y);
  return fitted;
}

}
