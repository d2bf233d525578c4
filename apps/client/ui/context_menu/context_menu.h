#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "ui/widgets/menu.h"

// Context menus, and similar menus that buttons open. One is open at a time.
namespace ui::context_menu {

using MenuItem = menu::Item<app::Action>;
using MenuItems = std::vector<MenuItem>;
using Contents = std::function<MenuItems(App&)>;  // called in each frame; empty: what the menu is about is gone

// A menu about what the open channel shows says Lives::Channel, and closes with it.
void open(App&, const popout::Popout&, Contents, app::Lives = app::Lives::Account);
void toggle(App&, const popout::Popout&, Contents, app::Lives = app::Lives::Account);  // by a button
bool is_open(App&, std::string_view id);
void draw(App&, Context&);  // a frame piece

// `notice`: a toast says that it was copied.
MenuItem copy_item(const char* label, std::string text, const char* icon = "", const char* notice = "");

}
