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
  // As it was last seen: a minimised window tells neither.
  std::optional<toolkit::Rect> rect;
  bool is_maximized = false;

  bool is_hidden = false, is_quitting = false;
  static constexpr auto lives = Lives::Program;
};

}

void hide_instead_of_closing(App& app, toolkit::Context& ctx) {
  auto& window = app.state<MainWindow>();
  const toolkit::WindowInfo& info = ctx.input().window;
  if (!window.is_hidden && !info.minimized.value_or(false)) {
    window.rect = info.inner_rect;
    window.is_maximized = info.maximized.value_or(false);
  }
  if (!info.close_requested || window.is_quitting) return;
  if (!app.state<prefs::Notifications>().minimize_to_tray || !is_tray_shown(app)) return;
  ctx.send({WindowCommand::CancelClose});
  if (std::exchange(window.is_hidden, true)) return;
  ctx.send({WindowCommand::Visible, false});
  log::info("talverno::app", "window: hidden in the notification area");
}

bool is_window_hidden(App& app) {
  return app.state<MainWindow>().is_hidden;
}

void show_window(App& app) {
  toolkit::Context& ctx = app.ctx();
  ctx.send({WindowCommand::Visible, true});  // brings a minimised one back, too
  // The window manager has forgotten a window that was hidden.
  if (auto& window = app.state<MainWindow>(); std::exchange(window.is_hidden, false)) {
    if (window.is_maximized)
      ctx.send({WindowCommand::Maximized, true});
    else if (window.rect)
      ctx.send({.kind = WindowCommand::OuterPosition, .vec = window.rect->min});
  }
  ctx.send({WindowCommand::Focus});
}

void quit(App& app) {
  app.state<MainWindow>().is_quitting = true;
  app.ctx().send({WindowCommand::Close});
}

}
