#include "ui/warnings/quit_question.h"

#include "app/desktop/leaving.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"

namespace ui::warnings {
namespace {

struct Loss {
  bool app::Losses::* is_lost;
  const char* text;
};
constexpr Loss LOSSES[] = {
    {&app::Losses::messages, "A message is still being sent."},
    {&app::Losses::changes, "Careful — you have unsaved changes!"},
    {&app::Losses::files, "You have attached files that aren't sent yet."},
    {&app::Losses::drafts, "You have written something that isn't sent yet, and this computer can't keep it."},
};

}

void draw_quit_question(App& app, Context& ctx) {
  const app::Losses& lost = app.state<app::Leaving>().asked;
  if (!lost.any()) return;
  const modal::Dialog dialog{.id = "quit_question",
                             .title = "Quit anyway?",
                             .confirm = "Quit",
                             .kind = ButtonKind::Danger,
                             .width = 398,
                             .foot = modal::Foot::Halves};
  const modal::Answer answer = modal::show(ctx, dialog, [&](Ui& ui) {
    for (const Loss& loss : LOSSES)
      if (lost.*loss.is_lost) label(ui, loss.text, fonts::plain(16), palette::current().header_secondary);
  });
  if (answer != modal::Open) app.later([answer](App& app) { app::answer_leaving(app, answer == modal::Confirmed); });
}

}
