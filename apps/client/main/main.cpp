#include <algorithm>
#include <cstdio>
#include <span>
#include <string_view>

#include "appshell/shell.h"
#include "base/end_program.h"
#include "base/log.h"
#include "local/data_folders.h"
#include "local/prefs/store.h"
#include "local/window_place.h"
#include "main/build_app.h"
#include "main/crash_report.h"
#include "main/logout_all.h"
#include "main/quit_requests.h"
#include "main/reset.h"
#include "main/run_log.h"
#include "main/trial.h"
#include "media/program_icon.h"
#include "platform/installation.h"
#include "platform/product.h"

namespace {

using appshell::WindowPlace, window_place::Placement;

// Where the window was last time, as far as the screens still allow it.
std::optional<WindowPlace> last_place(const std::filesystem::path& file, std::span<const WindowPlace> free) {
  const auto last = window_place::load(file);
  if (!last) return {};
  std::vector<Placement> areas;
  for (const WindowPlace& area : free) areas.push_back({area.x, area.y, area.width, area.height});
  const Placement place = window_place::fit(*last, areas);
  return WindowPlace{place.x, place.y, place.width, place.height, place.maximized};
}

appshell::WindowOptions window_options(bool demo) {
  const auto prefs = data_folders::config() / "prefs.json";
  return {.title = demo ? "TalVerno (demo)" : "TalVerno",
          .app_id = product::PROGRAM,
          .size = {1280, 800},
          .min_size = {940, 560},
          .icon = media::program_icon(),
          .decorations = prefs::wants_system_title_bar(prefs),
          .program_folder = data_folders::programs(),
          .place = [file = window_place::file(demo)](auto free) { return last_place(file, free); }};
}

int run(int count, char** texts) {
  const std::span arguments(texts, size_t(count));
  const auto has = [&](std::string_view option) { return std::ranges::find(arguments, option) != arguments.end(); };
  if (has("--check")) return trial::run();
  if (has("--first-picture")) return trial::paint_first_picture();
  if (has("--logout-all")) {
    accounts::logout_all();
    return 0;
  }
  // Before anything that belongs to the one running client: its count of crashes, its log.
  if (const auto is_ours = quit_requests::take_over(); !is_ours.value_or(false)) {
    if (!is_ours) appshell::show_message(product::NAME, "TalVerno can't start: " + is_ours.error().text + ".");
    return is_ours ? EXIT_SUCCESS : EXIT_FAILURE;
  }
  installation::begin_run(arguments.data());
  const bool demo = has("--demo");
  run_log::start();
  crash_report::install();
  quit_requests::listen_to_signals();

  client::StartUp start = client::start_up(demo);
  bool resets = false;
  const auto error = appshell::run_application(window_options(demo), [&](appshell::CreationInfo info) {
    return client::build_app(info, std::move(start), [&resets] { resets = true; });
  });
  installation::end_run();
  if (resets) client::reset_and_restart();
  if (!error) {
    log::info("talverno", "TalVerno exited normally (window closed)");
    return 0;
  }
  log::error("talverno", "TalVerno exited with an error: {}", *error);
  std::fputs((*error + "\n").c_str(), stderr);
  return installation::NO_WINDOW;
}

}

int main(int count, char** texts) {
  base::end_program(run(count, texts));
}
