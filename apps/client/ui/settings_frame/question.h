#pragma once

#include "app/app.h"
#include "ui/widgets/modal.h"

namespace ui::settings_frame {

struct Question {
  Caption title, text{};
  Caption confirm = "Okay";
  ButtonKind kind = ButtonKind::Danger;
  modal::Foot foot = modal::Foot::Strip;  // that of server settings
};

// A yes/no dialog, for any room. `confirmed` runs after the dialog has closed. One that a settings window
// asks closes with that window, so `confirmed` may trust target() and state(). Once `is_needed` says no, `confirmed`
// runs unasked.
void ask(App&, Question, app::Action confirmed, bool (*is_needed)(App&) = nullptr);

void draw_question(App&, Context&);  // a frame piece

}
