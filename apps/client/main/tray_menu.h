#pragma once

#include <span>

#include "app/desktop/tray.h"

namespace client {

std::span<const app::TrayItem> tray_menu();

// The user has confirmed "Reset TalVerno". The client then only closes, since it saves its settings on the way out.
struct ResetWanted {
  bool is_wanted = false;
  static constexpr auto lives = base::Lives::Program;
};

}
