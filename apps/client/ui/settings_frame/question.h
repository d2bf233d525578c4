#pragma once

#include "app/app.h"
#include "ui/widgets/modal.h"

namespace ui::settings_frame {

struct Question {
  Caption title, text{};
  Caption confirm = "Okay";
  ButtonKind kind = ButtonKind::Danger;
  modal::Foot foot = modal::Foot::Strip;  // the look of server settings
};

// Shows a yes/no dialog; any room may use it. `confirmed` runs after the dialog has closed. A question that a settings
// window asks closes with the window, so `confirmed` may rely on target() and state(). As soon as `is_needed` returns
// false, `confirmed` runs without an answer.
void ask(App&, Question, app::Action confirmed, bool (*is_needed)(App&) = nullptr);

void draw_question(App&, Context&);  // a frame piece

}
