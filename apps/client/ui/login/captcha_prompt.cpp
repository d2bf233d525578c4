#include "ui/login/captcha_prompt.h"

#include <algorithm>

#include "app/keyboard.h"
#include "base/log.h"
#include "style/colour_math.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "ui/widgets/label.h"
#include "ui/widgets/modal.h"
#include "web/captcha_view.h"

namespace ui::login {
namespace {

constexpr char LOG[] = "talverno::app";
constexpr float TO_ROUND_CORNERS = 3;  // the page is square, the panel behind it isn't

struct Prompt {
  CaptchaChallenge challenge;
  HeldRequest request;
  std::optional<web::CaptchaView> view{};
  std::string error{};   // shown in place of the view
  uint64_t actions = 0;  // see app::Moment
  double pause = 0;      // the input's time
};

struct Pending {
  std::optional<Prompt> prompt;
};

void fail(Prompt& prompt, const base::Error& error) {
  log::warn(LOG, "captcha: {}", error.text);
  prompt.error = error.text;
  prompt.view.reset();
}

// Names the server, unless it is the service itself: another server could have its users solve captchas for its own
// purposes.
std::string request_for_proof(const std::string& server) {
  if (discord::server::is_service_itself(server))
    return std::string(i18n::translate("Please confirm you're not a robot."));
  return i18n::translate_format("{server} asks you to confirm you're not a robot.", {{"server", server}});
}

// Returns the place for the page.
Rect draw_body(Ui& ui, const std::string& server, const std::string& error) {
  constexpr float TALLEST = 476, LOWEST = 120, AROUND_PANEL = 230, ERROR_MARGIN = 24;
  const auto& colours = palette::current();
  ui.spacing().y = 0;
  ui.centered_column([&](Ui& ui) {
    label(ui, "Wait! Are you human?", fonts::bold(22), colours.header_primary);
    ui.space(4);
    label(ui, request_for_proof(server), fonts::plain(14), colours.text_muted);
  });
  ui.space(14);
  const float height = std::clamp(ui.ctx().screen_rect().height() - AROUND_PANEL, LOWEST, TALLEST);
  const Rect panel = ui.allocate({ui.available_width(), height}).rect;
  const Colour fill = error.empty() ? colour_math::from_rgb(web::CAPTCHA_BACKGROUND) : colours.bg_secondary;
  ui.painter().rect(panel, CornerRadii::same(8), fill);
  if (error.empty()) return panel;
  const auto words = Text(error).size(14).colour(colours.danger_text).layout(ui, panel.width() - 2 * ERROR_MARGIN);
  ui.painter().galley(panel.center() - words->rect.size() / 2, words, colours.danger_text);
  return panel;
}

// The page takes the keyboard as it appears, so it waits for a pause in what is being typed.
bool is_typed_behind(App& app, Prompt& prompt) {
  constexpr double PAUSE = 1;
  const double time = app.ctx().input().time;
  const uint64_t actions = app::now(app).actions;
  if (std::exchange(prompt.actions, actions) != actions) prompt.pause = time + PAUSE;
  if (time < prompt.pause) app.ctx().request_redraw_after(prompt.pause - time);
  return time < prompt.pause;
}

void send_again(App& app, std::string key) {
  log::info(LOG, "captcha: solved ({} characters); sending the request again", key.size());
  const Prompt prompt = *std::exchange(app.state<Pending>().prompt, {});
  const CaptchaAnswer answer{std::move(key), prompt.challenge.rqtoken, prompt.challenge.session_id};
  app.later([answer, send = prompt.request.send_again](App& app) { send(app, answer); });
}

void give_up(App& app) {
  const auto prompt = std::exchange(app.state<Pending>().prompt, {});
  if (prompt && prompt->request.give_up) app.later(prompt->request.give_up);
}

}

void ask_for_captcha(App& app, CaptchaChallenge challenge, HeldRequest request) {
  give_up(app);
  Prompt prompt{.challenge = std::move(challenge), .request = std::move(request), .actions = app::now(app).actions};
  if (auto view = web::CaptchaView::open(app, prompt.challenge))
    prompt.view = std::move(*view);
  else
    fail(prompt, view.error());
  app.state<Pending>().prompt = std::move(prompt);
}

bool is_captcha_pending(App& app) {
  return app.state<Pending>().prompt.has_value();
}

void draw_captcha_prompt(App& app, Context& ctx) {
  auto& prompt = app.state<Pending>().prompt;
  if (!prompt) return;
  const auto outcome = prompt->view ? prompt->view->poll() : std::nullopt;
  if (outcome && *outcome) return send_again(app, **outcome);
  if (outcome) fail(*prompt, outcome->error());

  const modal::Dialog look{.id = "captcha", .kind = ButtonKind::Neutral, .closes_outside = false};
  const auto answer = modal::show(ctx, look, [&](Ui& ui) {
    const Rect panel = draw_body(ui, prompt->request.server, prompt->error).grown(-TO_ROUND_CORNERS);
    if (!prompt->view || !ui.painter().visible()) return;
    prompt->view->place(ctx, is_typed_behind(app, *prompt) ? std::nullopt : std::optional(web::slot_at(ui, panel)));
  });
  if (answer == modal::Open) return;
  log::info(LOG, "captcha: cancelled");
  give_up(app);
}

void captcha_wanted(App& app, const events::CaptchaWanted& event) {
  log::info(LOG, "captcha: Discord wants one");
  ask_for_captcha(app, event.challenge,
                  {[answer = event.answer](App&, const CaptchaAnswer& solved) { answer(solved); }});
}

}
