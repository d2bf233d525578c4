#include "ui/login/recipient_question.h"

#include <algorithm>

#include "app/account/session.h"
#include "app/settings/preferences.h"
#include "backend/commands/session.h"
#include "backend/link.h"
#include "base/text/url.h"
#include "discord/api/server.h"
#include "local/prefs/privacy.h"
#include "net/strangers.h"
#include "ui/login/server_form.h"
#include "ui/widgets/buttons.h"
#include "ui/widgets/modal.h"
#include "web/addresses.h"
#include "web/login_view.h"

namespace ui::login {
namespace {

struct Question {
  std::string recipient, text;  // empty: closed
  app::Action confirmed, at_service{};
};

// The stranger about whom the user was asked last. The running session keeps trying to connect, but should ask only
// once.
struct AskedAbout {
  std::string stranger;
};

enum class Whose : uint8_t { Session, Form };  // whose login was held back

void go_on_with(App& app, const net::Stranger& stranger, Whose login) {
  net::trust(stranger);
  send_command(app.link(), backend::commands::ConnectNow{});
  if (login == Whose::Form) submit(app.state<ServerForm>(), app.ctx());
}

void meet(App& app, const net::Stranger& stranger, Whose login) {
  const std::string name = stranger.user + '@' + stranger.address;
  if (std::ranges::count(app.state<prefs::Privacy>().trusted_strangers, name)) return go_on_with(app, stranger, login);
  const bool was_asked = std::exchange(app.state<AskedAbout>().stranger, name) == name;
  if (was_asked && login == Whose::Session) return;
  const auto confirmed = [=](App& app) {
    app.state<prefs::Privacy>().trusted_strangers.push_back(name);
    prefs::save(app);
    go_on_with(app, stranger, login);
  };
  app.state<Question>() = {
      stranger.user,
      i18n::translate_format("The server at {address} is run by {user}, another user of this computer. Whoever runs a "
                             "server can read your messages there and use your account as you.",
                             {{"address", stranger.address}, {"user", stranger.user}}),
      confirmed};
}

}

void log_in_by_page(App& app) {
  auto& form = app.state<ServerForm>();
  form.error.clear();
  const auto open_for = [](std::string server) { return [=](App& app) { web::open_login_page(app, server); }; };
  const auto at_service = open_for(app.state<web::Sites>().service);
  if (form.server.empty() || is_for_service(form)) return at_service(app);
  if (const char* problem = address_problem(form.server)) {
    form.error = i18n::translate(problem);
    return;
  }
  const std::string server = *discord::server::normalised(form.server), host = *text::parse_url(server)->host;
  app.state<Question>() = {
      host,
      i18n::translate_format("After you log in on Discord's page, your login is sent to {host}. Whoever runs that "
                             "server can then read your messages and use your account as you.",
                             {{"host", host}}),
      open_for(server), at_service};
}

void ask_about_server(App& app) {
  if (const auto stranger = net::take_refused_stranger()) meet(app, *stranger, Whose::Form);
}

void draw_recipient_question(App& app, Context& ctx) {
  const auto stranger = app.state<ServerForm>().attempt ? std::nullopt : net::take_refused_stranger();
  if (stranger && app.state<app::Session>().wanted) app.later([=](App& app) { meet(app, *stranger, Whose::Session); });
  auto& question = app.state<Question>();
  if (question.recipient.empty()) return;
  const modal::Dialog look{
      .id = "recipient_question",
      .title = i18n::translate_format("Give your Discord login to {host}?", {{"host", question.recipient}}),
      .confirm = "Continue",
      .kind = ButtonKind::Danger,
      .subtitle = question.text};
  const auto answer = modal::show(ctx, look, [&](Ui& ui) {
    if (!question.at_service || !text_link(ui, "Log in to Discord itself").clicked()) return;
    app.later(question.at_service);
    modal::dismiss(ui);
  });
  if (answer == modal::Confirmed) app.later(question.confirmed);
  if (answer != modal::Open) question = {};
}

}
