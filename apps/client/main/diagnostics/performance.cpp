/*
 * Adds up what frames cost and logs the means about every five seconds. A frame passes through
 * note_frame_start, note_events_taken and note_frame_end in that order, as the later two measure
 * from the time that the first one stored. The sums live in app::FrameCosts, where other code can
 * add to them, and the count of frames in Period; both start again after each log line.
 */
#include "main/diagnostics/performance.h"

#include <chrono>
#include <filesystem>

#include <fmt/format.h>

#include "app/frame_costs.h"
#include "base/log.h"
#include "media/net_images/loaders.h"
#include "platform/process_memory.h"
#include "toolkit/context.h"

namespace diagnostics {
namespace {

using Clock = std::chrono::steady_clock;

struct Period {
  Clock::time_point start = Clock::now(), frame_start;
  uint32_t frames = 0;
  static constexpr auto lives = base::Lives::Program;
};

// Divides by the frames of the whole period, also for a cost that came up in few of them: 30 ms in
// one of 300 frames reads as 0.10.
std::string per_frame(const app::FrameCosts& costs, uint32_t frames) {
  std::vector<std::string> means;
  for (const auto& [name, sum] : costs.sums) means.push_back(fmt::format("{} {:.2f}ms", name, sum / frames));
  return fmt::to_string(fmt::join(means, ", "));
}

std::string image_caches(const net_images::Loaders::Sizes& bytes) {
  const auto megabytes = [](size_t size) { return double(size) / (1 << 20); };
  return fmt::format("files {:.1f} MB, decoded {:.1f} MB [pictures {:.1f}, animations {:.1f}], textures {:.1f} MB",
                     megabytes(bytes.files), megabytes(bytes.pictures + bytes.animations), megabytes(bytes.pictures),
                     megabytes(bytes.animations), megabytes(bytes.textures));
}

std::string process() {
  const process_memory::Usage bytes = process_memory::usage();
  // The shift by 20 bits gives whole megabytes, rounded down.
  return fmt::format("process: rss {} MB (peak {}), commit {} MB (peak {})", bytes.resident >> 20,
                     bytes.most_resident >> 20, bytes.committed >> 20, bytes.most_committed >> 20);
}

}

void note_frame_start(app::App& app, toolkit::Context&) {
  app.state<Period>().frame_start = Clock::now();
}

void note_events_taken(app::App& app, toolkit::Context&) {
  app.state<app::FrameCosts>().add_time("events", app.state<Period>().frame_start);
}

void note_frame_end(app::App& app, std::optional<double> last_cpu_seconds, const net_images::Loaders& pictures) {
  constexpr std::chrono::seconds PERIOD{5};
  auto& costs = app.state<app::FrameCosts>();
  // Without measuring, nothing is counted or logged, and the cost of the text below is saved.
  if (!costs.is_measured) return;
  auto& period = app.state<Period>();
  costs.add_time("total", period.frame_start);
  // Seconds become milliseconds like the other costs; a missing time counts as zero.
  costs.add("frame cpu", last_cpu_seconds.value_or(0) * 1000);
  // Each cause adds 1, so its mean says how often that line asked for a redraw per frame: 150
  // times in 300 frames give 0.50.
  for (const std::source_location& cause : app.ctx().redraw_causes())
    costs.add(fmt::format("cause {}:{}", std::filesystem::path(cause.file_name()).filename().string(), cause.line()),
              1);
  ++period.frames;

  const std::chrono::duration<double> length = Clock::now() - period.start;
  // The period ends with the first frame past five seconds, so the rate uses the true length: 306
  // frames in 5.1 s are 60 fps.
  if (length < PERIOD) return;
  const auto& fonts = app.ctx().fonts();
  const auto [width, height] = fonts.atlas_size();
  log::info("talverno::app", "perf: {:.1f} fps; per frame: {}; image caches: {}; glyph atlas {}x{} ({:.0f}% full); {}",
            period.frames / length.count(), per_frame(costs, period.frames), image_caches(pictures.sizes()), width,
            height, fonts.atlas_fill_ratio() * 100, process());
  // A new Period takes the current time as its start.
  period = {};
  costs.sums.clear();
}

}
