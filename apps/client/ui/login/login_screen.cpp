#include "ui/login/login_screen.h"

#include "app/account/account_switch.h"
#include "app/account/session.h"
#include "base/log.h"
#include "style/fonts.h"
#include "style/palette.h"
#include "toolkit/containers.h"
#include "ui/login/recipient_question.h"
#include "ui/login/server_form.h"
#include "ui/widgets/app_logo.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/focus_at_end.h"
#include "ui/widgets/input_queries.h"
#include "ui/widgets/names.h"
#include "ui/widgets/open_layers.h"
#include "ui/widgets/text_fields.h"
#include "web/login_view.h"

namespace ui::login {
namespace {

using app::LoginScreen, app::Session;

void leave_notice(App& app) {
  if (web::is_login_page_open(app)) return web::close_login_page(app);
  if (!app.state<LoginScreen>().adds_account) return app.state<LoginScreen>().error.clear();
  app::return_to_account(app);
}

bool draw_close_cross(Ui& ui, Vec2 center) {
  const IconLook look{.fill = NO_FILL, .ink = Shades{{200, 200, 200, 200}, palette::WHITE}};
  return close_button_at(ui, Rect::around(center, {24, 24}), Id::of("close_login_notice"), look).clicked();
}

// Why the login screen is shown, or what its web page has to say. Empty: nothing.
std::string_view notice_text(App& app) {
  const auto& screen = app.state<LoginScreen>();
  if (web::is_login_page_open(app)) {
    const std::string& note = web::login_page_note(app);
    return note.empty() ? i18n::translate("Log in on Discord's own page") : note;
  }
  if (!screen.error.empty()) return screen.error;
  return screen.adds_account ? i18n::translate("Sign in to add an account") : "";
}

// Returns the notice's lower edge.
float draw_notice(App& app, Ui& ui) {
  constexpr float TO_TEXT = 72, PADDING = 18, LOWEST = 36;
  const Rect all = ui.max_rect();
  const bool is_error = !app.state<LoginScreen>().error.empty();
  const std::string_view text = notice_text(app);
  if (text.empty()) return all.min.y;
  const auto words =
      Text(text).font(fonts::medium(14)).colour(palette::WHITE).layout(ui, std::max(all.width() - TO_TEXT, 100.f));
  const float height = std::max(words->rect.size().y + PADDING, LOWEST);
  const Rect strip{all.min, {all.max.x, all.min.y + height}};
  ui.painter().rect(strip, {}, is_error ? palette::current().danger : palette::current().accent);
  ui.painter().galley(strip.center() - words->rect.size() / 2, words, palette::WHITE);
  if (draw_close_cross(ui, {strip.max.x - PADDING, strip.center().y})) app.later(leave_notice);
  return strip.max.y;
}

// The first field that is still empty, apart from the date of birth, which few servers ask for. If there is none, the
// server has refused the user, most likely because of the password, or because the name of a new account is taken.
const std::string& field_to_fill(const ServerForm& form) {
  if (form.server.empty()) return form.server;
  if (form.login.empty()) return form.login;
  if (form.registers && form.username.empty()) return form.username;
  return form.registers && !form.password.empty() ? form.username : form.password;
}

// If nothing has the keyboard, a field takes it: when the screen opens, after Enter, and after an attempt. After a
// refusal, typing replaces the field's text.
bool draw_fields(Ui& ui, ServerForm& form) {
  const bool is_free = !ui.ctx().focused() && !form.attempt && !is_for_service(form) && !pointer_busy(ui.input()) &&
                       !open_layers::any(ui.ctx());
  const std::string* wanted = is_free ? &field_to_fill(form) : nullptr;
  const auto field = [&](const char* id, const char* label, std::string& text, bool password = false,
                         const char* hint = "") {
    const auto answer = text_field(ui, {.text = text,
                                        .id = Id::of("login", id),
                                        .label = label,
                                        .hint = hint,
                                        .enabled = !form.attempt,
                                        .password = password,
                                        .width = ui.available_width()});
    if (&text == wanted)
      form.error.empty() ? answer.response.request_focus() : focus_to_replace(ui.ctx(), answer.response.id, text);
    if (!form.registers) ui.space(12);  // a new account has more fields, and a refusal below them must be in sight
    return answer.submitted;
  };
  bool submitted = field("server", "Server", form.server);
  if (is_for_service(form)) return submitted;
  submitted |= field("login", form.registers ? "Email" : "Email or username", form.login);
  if (form.registers) submitted |= field("username", "Username", form.username);
  submitted |= field("password", "Password", form.password, true);
  if (!form.registers) return submitted;
  return field("birthday", "Date of birth, if the server asks for it", form.birthday, false, "2001-12-31") || submitted;
}

void draw_headline(Ui& ui, const ServerForm& form) {
  constexpr float LOGO = 48, LOWEST_WITH_LOGO = 640;
  const auto& colours = palette::current();
  if (ui.ctx().screen_rect().height() >= LOWEST_WITH_LOGO) {
    paint_app_logo(ui, ui.allocate({LOGO, LOGO}).rect, colours.header_primary);
    ui.space(12);
  }
  ui.label(Text(i18n::translate(form.registers ? "Create an account" : "Welcome back"))
               .font(fonts::bold(24))
               .colour(colours.header_primary));
  ui.label(Text(i18n::translate(form.registers ? "Your account lives on the server you choose."
                                               : "Sign in to Discord, or to a server of your own by its address."))
               .size(14)
               .colour(colours.text_muted));
  ui.space(20);
}

void draw_other_ways(App& app, Ui& ui, ServerForm& form) {
  ui.row([&](Ui& ui) {
    if (text_link(ui, form.registers ? "Already have an account?" : "New here?").clicked() && !form.attempt) {
      form.registers = !form.registers;
      form.error.clear();
    }
    if (form.registers) return;
    ui.with_layout(Layout::row_from_right(), [&](Ui& ui) {
      if (text_link(ui, "Log In with Discord").clicked() && !form.attempt) app.later(log_in_by_page);
    });
  });
}

void draw_form(App& app, Ui& ui, ServerForm& form) {
  const auto& colours = palette::current();
  ui.spacing() = {};
  const bool is_for_discord = is_for_service(form);
  ui.centered_column([&](Ui& ui) { draw_headline(ui, form); });
  bool submitted = draw_fields(ui, form);
  if (!form.error.empty()) {
    ui.label(Text(form.error).size(14).colour(colours.danger_text)).describe(WidgetNode::Notice, form.error);
    ui.space(12);
  }
  if (form.registers && !is_for_discord) {
    ui.label(Text(i18n::translate("By creating an account, you accept the rules of its server."))
                 .size(13)
                 .colour(colours.text_muted));
    ui.space(12);
  }
  const char* action = is_for_discord ? "Log In with Discord" : form.registers ? "Create Account" : "Log In";
  submitted |= button(ui, form.attempt ? "Connecting…" : action,
                      {.enabled = !form.attempt, .min_size = {ui.available_width(), 44}, .text_size = 16})
                   .clicked();
  if (!is_for_discord) {
    ui.space(12);
    draw_other_ways(app, ui, form);
  }
  if (submitted) is_for_discord ? app.later(log_in_by_page) : submit(form, ui.ctx());
}

void draw_card(App& app, Ui& ui, float top) {
  constexpr float WIDTH = 420, EDGE = 16, PADDING = 28, FIRST_GUESS = 520;
  auto& form = app.state<ServerForm>();
  // Proposed only once: users who empty the field don't want that server.
  if (const auto& last = app.state<Session>().server;
      form.server.empty() && !last.empty() && !std::exchange(form.had_proposal, true)) {
    form.server = last;
    if (const char* problem = address_problem(last)) form.error = i18n::translate(problem);
  }

  // The card is as high as it was in the last frame.
  const Id card = Id::of("login_card");
  const Rect all = ui.max_rect();
  const float height = ui.data().get_or(card, FIRST_GUESS), width = std::min(all.width() - 2 * EDGE, WIDTH);
  const Rect place{{all.center().x - width / 2, top}, {all.center().x + width / 2, std::max(all.max.y, top)}};
  const Frame frame{.inner = Margin::same(PADDING),
                    .corners = CornerRadii::same(12),
                    .fill = palette::current().bg_window,
                    .line = {1, palette::current().border}};
  float used = 0;
  ui.child({.rect = place, .layout = Layout::column()}, [&](Ui& ui) {
    ScrollArea{.id = card.with("scroll"), .shrink_y = false}.show(ui, [&](Ui& ui) {
      ui.spacing() = {};
      ui.space(std::max(EDGE, (place.height() - height) / 2));
      used = frame.show(ui, [&](Ui& ui) { draw_form(app, ui, form); }).rect.height();
      ui.space(EDGE);
    });
  });
  if (std::abs(used - height) <= 0.5f) return;
  ui.data().set(card, used);
  ui.ctx().request_redraw();
}

void place_page(App& app, Ui& ui, float top) {
  constexpr float TO_EDGE = 6;  // left free for resizing the window by its edge
  const Rect room = ui.max_rect().grown(-TO_EDGE);
  web::place_login_page(app, web::slot_at(ui, {{room.min.x, top + TO_EDGE}, room.max}));
  // Tab never leaves the page. If a dialog is open above the page, Escape closes the dialog.
  if (!open_layers::any(ui.ctx()) && ui.ctx().input().consume(Key::Escape)) app.later(web::close_login_page);
}

}

void forget_login_form(App& app) {
  app.state<ServerForm>() = {};
}

void draw_login_screen(App& app, toolkit::Context& ctx) {
  if (auto signed_in = finished(app)) {
    log::info("talverno::app", "login: signed in to {}", signed_in->server);
    app.later([=](App& app) { app::login_with_token(app, signed_in->token, signed_in->server); });
  }
  const CentralPanel panel{.frame = Frame{.fill = palette::current().bg_tertiary}};
  panel.show(ctx, [&](Ui& ui) {
    const float top = draw_notice(app, ui);
    web::is_login_page_open(app) ? place_page(app, ui, top) : draw_card(app, ui, top);
  });
}

}
