#include "main/diagnostics/performance.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <filesystem>

#include <fmt/format.h>

#include "base/log.h"
#include "media/net_images/install.h"
#include "platform/process_memory.h"
#include "toolkit/context.h"

namespace diagnostics {
namespace {

using Clock = std::chrono::steady_clock;

struct Sum {
  std::string name;
  double value = 0;
};

struct Performance {
  const bool is_measured = std::getenv("TALVERNO_PERF") != nullptr;
  Clock::time_point frame_start;
  Clock::time_point period_start = Clock::now();
  uint32_t frames = 0;
  std::vector<Sum> sums;
  static constexpr auto lives = base::Lives::Program;

  void add(std::string name, double value) {
    const auto sum = std::ranges::find(sums, name, &Sum::name);
    if (sum == sums.end()) return sums.push_back({std::move(name), value});
    sum->value += value;
  }
  void add_time(const char* name) {
    add(name, std::chrono::duration<double, std::milli>(Clock::now() - frame_start).count());
  }
};

std::string per_frame(const Performance& measured) {
  std::vector<std::string> means;
  for (const Sum& sum : measured.sums)
    means.push_back(fmt::format("{} {:.2f}ms", sum.name, sum.value / measured.frames));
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
  return fmt::format("process: rss {} MB (peak {}), commit {} MB (peak {})", bytes.resident >> 20,
                     bytes.most_resident >> 20, bytes.committed >> 20, bytes.most_committed >> 20);
}

}

void note_frame_start(app::App& app, toolkit::Context&) {
  if (auto& measured = app.state<Performance>(); measured.is_measured) measured.frame_start = Clock::now();
}

void note_events_taken(app::App& app, toolkit::Context&) {
  if (auto& measured = app.state<Performance>(); measured.is_measured) measured.add_time("events");
}

void note_frame_end(app::App& app, std::optional<double> last_cpu_seconds, const net_images::Loaders& pictures) {
  constexpr std::chrono::seconds PERIOD{5};
  auto& measured = app.state<Performance>();
  if (!measured.is_measured) return;
  measured.add_time("total");
  measured.add("frame cpu", last_cpu_seconds.value_or(0) * 1000);
  for (const std::source_location& cause : app.ctx().redraw_causes())
    measured.add(fmt::format("cause {}:{}", std::filesystem::path(cause.file_name()).filename().string(), cause.line()),
                 1);
  ++measured.frames;

  const std::chrono::duration<double> period = Clock::now() - measured.period_start;
  if (period < PERIOD) return;
  const auto& fonts = app.ctx().fonts();
  const auto [width, height] = fonts.atlas_size();
  log::info("talverno::app", "perf: {:.1f} fps; per frame: {}; image caches: {}; glyph atlas {}x{} ({:.0f}% full); {}",
            measured.frames / period.count(), per_frame(measured), image_caches(pictures.sizes()), width, height,
            fonts.atlas_fill_ratio() * 100, process());
  measured.period_start = Clock::now();
  measured.frames = 0;
  measured.sums.clear();
}

}
