#include "app/desktop/window.h"

#include <utility>

#include "app/desktop/leaving.h"
#include "app/desktop/tray.h"
#include "base/log.h"
#include "local/prefs/notifications.h"
#include "toolkit/context.h"
#include "toolkit/movement.h"

namespace app {
namespace {

using toolkit::WindowCommand;

struct MainWindow {
  // The window as it was last seen, since a minimised one reports neither place nor state. Of a maximised window,
  // `rect` is where it returns to: the corner of its frame, and the size without the frame.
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
    window.is_maximized = info.maximized.value_or(false);
    if (!window.is_maximized && info.inner_rect)
      window.rect = toolkit::Rect::from_size(info.outer_rect.value_or(*info.inner_rect).min, info.inner_rect->size());
  }
  if (!info.close_requested || window.is_quitting) return;
  if (!app.state<prefs::Notifications>().minimize_to_tray || !is_tray_shown(app)) {
    if (may_quit_at_once(app)) return;
    ctx.send({WindowCommand::CancelClose});
    return leave(app);
  }
  ctx.send({WindowCommand::CancelClose});
  if (std::exchange(window.is_hidden, true)) return;
  ctx.send({WindowCommand::Visible, false});
  log::info("talverno::app", "window: hidden in the notification area");
}

bool is_window_hidden(App& app) {
  return app.state<MainWindow>().is_hidden;
}

bool is_window_forgotten(App& app) {
  return is_window_hidden(app) || toolkit::is_left_alone(app.ctx());
}

void show_window(App& app) {
  toolkit::Context& ctx = app.ctx();
  // The window manager forgets a hidden window's place and state, and accepts a state only as the window appears.
  auto& window = app.state<MainWindow>();
  const bool was_hidden = std::exchange(window.is_hidden, false);
  const auto put_back = [&] {
    if (was_hidden && window.rect) ctx.send({.kind = WindowCommand::OuterPosition, .vec = window.rect->min});
  };
  if (was_hidden && window.is_maximized) {
    if (window.rect) ctx.send({.kind = WindowCommand::InnerSize, .vec = window.rect->size()});
    put_back();  // where a maximised one returns to must be known before it appears
    ctx.send({WindowCommand::Maximized, true});
  }
  ctx.send({WindowCommand::Visible, true});  // brings a minimised one back, too
  put_back();
  ctx.send({WindowCommand::Focus});
}

void quit(App& app) {
  leave(app);
}

void quit_at_once(App& app) {
  app.state<MainWindow>().is_quitting = true;
  app.ctx().send({WindowCommand::Close});
}

}
