#pragma once

#include <memory>

#include "app/app.h"
#include "services/updater/updater.h"
#include "ui/widgets/names.h"

namespace ui::settings {

struct Updates {
  std::unique_ptr<updater::Updater> updater;  // null: this copy doesn't update itself
  bool asks_to_leave_call = false;
  static constexpr auto lives = base::Lives::Program;
};

void draw_update_rows(App&, Ui&);
void restart_into_update(App&);  // in a call it asks first
void draw_update_question(App&, Context&);

}
