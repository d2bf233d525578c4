#include "ui/login/page_question.h"

#include "base/text/url.h"
#include "discord/api/server.h"
#include "ui/login/server_form.h"
#include "ui/widgets/modal.h"
#include "web/login_view.h"

namespace ui::login {
namespace {

struct Question {
  std::string server, host;  // empty: closed
};

}

void log_in_by_page(App& app) {
  auto& form = app.state<ServerForm>();
  const auto server = discord::server::normalised(form.server);
  if (!server) {
    form.error = i18n::translate(form.server.empty() ? "Enter the server's address" : "Use an https address");
    return;
  }
  form.error.clear();
  const std::string host = *text::parse_url(*server)->host;
  if (text::is_loopback(host)) return web::open_login_page(app, *server);
  app.state<Question>() = {*server, host};
}

void draw_page_question(App& app, Context& ctx) {
  auto& question = app.state<Question>();
  if (question.server.empty()) return;
  const auto naming_host = [&](const char* text) { return i18n::translate_format(text, {{"host", question.host}}); };
  const modal::Dialog look{
      .id = "login_page_question",
      .title = naming_host("Give your Discord login to {host}?"),
      .confirm = "Continue",
      .kind = ButtonKind::Danger,
      .subtitle = naming_host("After you log in on Discord's page, your login is sent to {host}. Whoever runs that "
                              "server can then read your messages and use your account as you.")};
  const auto answer = modal::show(ctx, look, [](Ui&) {});
  if (answer == modal::Confirmed)
    app.later([server = question.server](App& app) { web::open_login_page(app, server); });
  if (answer != modal::Open) question = {};
}

}
