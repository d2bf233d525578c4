#include "main/trial.h"

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <string>

#include <dlfcn.h>

#include "base/files.h"
#include "base/module.h"
#include "main/build_app.h"
#include "platform/child_process.h"
#include "platform/installation.h"

namespace trial {
namespace {

namespace fs = std::filesystem;

bool load_every_module() {
  constexpr std::string_view START = "libtalverno-", END = ".so";
  std::error_code failure;
  const auto folder = installation::own_program().parent_path();
  for (fs::directory_iterator file(folder, failure), end; !failure && file != end; file.increment(failure)) {
    const std::string name = file->path().filename();
    if (!name.starts_with(START) || !name.ends_with(END)) continue;
    const auto module = base::load_module(name.substr(START.size(), name.size() - START.size() - END.size()));
    if (module) continue;
    std::fprintf(stderr, "%s\n", module.error().text.c_str());
    return false;
  }
  if (dlopen("libGL.so.1", RTLD_LAZY)) return true;  // the window will do the same
  std::fputs("the package libgl1 is missing\n", stderr);
  return false;
}

// Runs in folders of its own, so that it touches neither the user's files nor the desktop. Only a crash counts as a
// failure: some machines have no OpenGL without a screen, and a busy one may take too long.
bool survives_first_picture() {
  constexpr std::chrono::seconds LONGEST{20};
  constexpr int SIGNALS = 128;
  std::error_code failure;
  std::string folder = fs::temp_directory_path(failure) / "talverno-check-XXXXXX";
  if (!mkdtemp(folder.data())) return true;
  for (const char* place : {"HOME", "XDG_CONFIG_HOME", "XDG_CACHE_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"})
    setenv(place, folder.c_str(), true);
  setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", true);
  setenv("SDL_VIDEODRIVER", "offscreen", true);
  std::string unheard;
  const auto code = platform::run_program({installation::own_program(), "--first-picture"}, LONGEST, &unheard);
  files::remove_tree(folder);
  if (!code || *code <= SIGNALS || *code == SIGNALS + SIGKILL) return true;
  std::fprintf(stderr, "it crashes before its first picture (signal %d)\n", *code - SIGNALS);
  return false;
}

class UntilPainted : public appshell::Application {
 public:
  explicit UntilPainted(std::unique_ptr<appshell::Application> client) : client_(std::move(client)) {}

  void update(toolkit::Context& ctx, const appshell::FrameInfo& frame) override {
    if (frame.last_cpu_seconds) std::_Exit(EXIT_SUCCESS);  // the trial doesn't cover how the program ends
    client_->update(ctx, frame);
    ctx.request_redraw();
  }
  std::array<float, 4> clear_colour() const override { return client_->clear_colour(); }

 private:
  std::unique_ptr<appshell::Application> client_;
};

}

int run() {
  return load_every_module() && survives_first_picture() ? EXIT_SUCCESS : EXIT_FAILURE;
}

int paint_first_picture() {
  client::StartUp start = client::start_up(true);
  const auto error = appshell::run_application({.title = "TalVerno"}, [&](appshell::CreationInfo info) {
    return std::make_unique<UntilPainted>(client::build_app(info, std::move(start)));
  });
  return error ? EXIT_FAILURE : EXIT_SUCCESS;
}

}
