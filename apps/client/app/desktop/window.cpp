#include "app/desktop/window.h"

#include <utility>

#include "app/desktop/tray.h"
#include "base/log.h"
#include "local/prefs/notifications.h"
#include "toolkit/context.h"

namespace app {
namespace {

using toolkit::WindowCommand;

struct MainWindow {
  std::optional<toolkit::WindowInfo> before_hiding;  // none: not hidden
  bool is_quitting = false;
  static constexpr auto lives = Lives::Program;
};

}

void hide_instead_of_closing(App& app, toolkit::Context& ctx) {
  auto& window = app.state<MainWindow>();
  if (!ctx.input().window.close_requested || window.is_quitting) return;
  if (!app.state<prefs::Notifications>().minimize_to_tray || !is_tray_shown(app)) return;
  ctx.send({WindowCommand::CancelClose});
  if (window.before_hiding) return;
  window.before_hiding = ctx.input().window;
  ctx.send({WindowCommand::Visible, false});
  log::info("talverno::app", "window: hidden in the notification area");
}

bool is_window_hidden(App& app) {
  return app.state<MainWindow>().before_hiding.has_value();
}

void show_window(App& app) {
  toolkit::Context& ctx = app.ctx();
  ctx.send({WindowCommand::Visible, true});  // brings a minimised one back, too
  // The window manager has forgotten a window that was hidden.
  if (const auto before = std::exchange(app.state<MainWindow>().before_hiding, {})) {
    if (before->maximized.value_or(false))
      ctx.send({WindowCommand::Maximized, true});
    else if (before->inner_rect)
      ctx.send({.kind = WindowCommand::OuterPosition, .vec = before->inner_rect->min});
  }
  ctx.send({WindowCommand::Focus});
}

void quit(App& app) {
  app.state<MainWindow>().is_quitting = true;
  app.ctx().send({WindowCommand::Close});
}

}
