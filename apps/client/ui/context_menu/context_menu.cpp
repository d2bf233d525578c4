#include "ui/context_menu/context_menu.h"

#include <utility>

#include "app/toasts.h"

namespace ui::context_menu {
namespace {

struct OpenMenu {
  popout::Popout place;
  Contents contents;  // none: closed
  app::Lives life{};
};

// True until the user leaves the channel: in another one, `goes_on` is false again.
struct Visit {
  bool goes_on = false;
  static constexpr auto lives = app::Lives::Channel;
};

OpenMenu& current(App& app) {
  auto& menu = app.state<OpenMenu>();
  if (menu.life == app::Lives::Channel && !app.state<Visit>().goes_on) menu = {};
  return menu;
}

}

void open(App& app, const popout::Popout& place, Contents contents, app::Lives lives) {
  app.state<Visit>().goes_on = true;
  app.state<OpenMenu>() = {place, std::move(contents), lives};
}

void toggle(App& app, const popout::Popout& place, Contents contents, app::Lives lives) {
  if (is_open(app, place.id))
    app.state<OpenMenu>() = {};
  else
    open(app, place, std::move(contents), lives);
}

bool is_open(App& app, std::string_view id) {
  const OpenMenu& menu = current(app);
  return menu.contents && menu.place.id == id;
}

void draw(App& app, Context& ctx) {
  auto& menu = current(app);
  if (!menu.contents) return;
  const MenuItems items = menu.contents(app);
  if (items.empty()) return void(menu = {});
  const auto outcome = menu::show(ctx, menu.place, items);
  if (outcome.chosen) app.later(*outcome.chosen);
  if (!outcome.open) menu = {};
}

MenuItem copy_item(const char* label, std::string text, const char* icon, const char* notice) {
  const auto copy = [=, text = std::move(text)](App& app) {
    app.ctx().copy_text(text);
    if (*notice) app::toast(app, notice);
  };
  return {.label = label, .action = copy, .icon = icon};
}

}
