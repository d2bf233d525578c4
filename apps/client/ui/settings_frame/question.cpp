#include "ui/settings_frame/question.h"

#include <optional>
#include <utility>

#include "app/account/login_state.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/settings_frame/open_window.h"
#include "ui/settings_frame/requests.h"
#include "ui/widgets/label.h"

namespace ui::settings_frame {
namespace {

struct Asked {
  std::optional<Question> question;
  app::Action confirmed;
  bool (*is_needed)(App&) = nullptr;  // null: always
  std::optional<Opening> window{};    // the settings window that asked, if one did
  double since = 0;                   // InputState::time
};

// A question about unsaved changes waits a moment for a save on its way, which may make it needless.
bool is_awaited(App& app, Context& ctx, const Asked& asked) {
  constexpr double PATIENCE = 1;
  const double left = asked.since + PATIENCE - ctx.input().time;
  const bool waits = asked.is_needed && left > 0 && !app::login_state<Sendings>(app).all.empty();
  if (waits) ctx.request_redraw_after(left);
  return waits;
}

}

void ask(App& app, Question question, app::Action confirmed, bool (*is_needed)(App&)) {
  const auto& open = app.state<OpenWindow>();
  app.state<Asked>() = {std::move(question), std::move(confirmed), is_needed,
                        open.window ? std::optional(open.opening) : std::nullopt, app.ctx().input().time};
  app.ctx().request_redraw();
}

void draw_question(App& app, Context& ctx) {
  auto& asked = app.state<Asked>();
  if (asked.window && asked.window != opening(app)) asked = {};
  if (!asked.question) return;
  if (asked.is_needed && !asked.is_needed(app)) return app.later(std::exchange(asked, {}).confirmed);
  if (is_awaited(app, ctx, asked)) return;
  const Question& question = *asked.question;
  const modal::Dialog dialog{.id = "question",
                             .title = question.title,
                             .confirm = question.confirm,
                             .kind = question.kind,
                             .foot = question.foot,
                             .enter_confirms = true};
  const auto answer = modal::show(ctx, dialog, [&](Ui& ui) {
    if (!question.text.empty()) label(ui, question.text, fonts::plain(15), palette::current().text_normal);
  });
  if (answer == modal::Confirmed) app.later(std::move(asked.confirmed));
  if (answer != modal::Open) asked = {};
}

}
