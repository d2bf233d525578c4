#include "ui/login/server_form.h"

#include <algorithm>
#include <atomic>
#include <thread>

#include "base/text/characters.h"
#include "discord/api/server.h"
#include "discord/api/server_auth.h"
#include "net/http_client.h"
#include "net/runtime.h"
#include "net/strangers.h"
#include "text/i18n.h"
#include "ui/login/captcha_prompt.h"
#include "ui/login/recipient_question.h"

namespace ui::login {

struct Attempt {
  std::string server;
  std::optional<discord::model::CaptchaAnswer> captcha;
  ApiResult<std::string> token;
  std::atomic<bool> is_done = false;
};

namespace {

using namespace std::chrono_literals;
using Who = std::variant<discord::server::Login, discord::server::Registration>;

// Null: all is filled in.
const char* first_problem(const ServerForm& form) {
  if (const char* problem = address_problem(form.server)) return problem;
  if (form.login.empty()) return form.registers ? "Enter your email" : "Enter your email or username";
  if (form.registers && form.username.empty()) return "Choose a username";
  return form.password.empty() ? "Enter your password" : nullptr;
}

// Translates our own messages; what a server says stays as it is.
std::string shown(const std::string& error) {
  constexpr const char* OURS[] = {"Couldn't reach that server. Check its address and your network.",
                                  "This address isn't a Talvern server's",
                                  "The server refused the request",
                                  "The server isn't working right now. Try again later.",
                                  "This account asks for a two-factor code, which can't be entered here",
                                  "Unexpected answer from the server"};
  const auto known = std::ranges::find(OURS, std::string_view(error));
  return known == std::end(OURS) ? error : std::string(i18n::translate(*known));
}

void submit_again(App& app, const discord::model::CaptchaAnswer& answer) {
  submit(app.state<ServerForm>(), app.ctx(), answer);
}

net::Task<> sign_in(std::shared_ptr<Attempt> attempt, Who who) {
  attempt->token = co_await discord::custom_server_auth(std::move(who), attempt->server, attempt->captcha);
  if (attempt->token || attempt->token.error().status || !attempt->server.starts_with("https:")) co_return;
  // Servers at home often have no certificate. Nothing of the login is in this request.
  const auto plain = discord::server::normalised("http" + attempt->server.substr(5));
  if (!plain) co_return;
  if (co_await net::HttpClient("TalVerno").send({.url = *plain, .time_limit = 5s, .stay_on_host = true}))
    attempt->token.error().text = i18n::translate_format(
        "That server answers without encryption only. Enter {address} if you trust everybody on your network.",
        {{"address", *plain}});
}

}

const char* address_problem(std::string_view server) {
  if (server.empty()) return "Enter the server's address";
  return discord::server::normalised(server) ? nullptr : "Use an https address";
}

bool is_for_service(const ServerForm& form) {
  return discord::server::is_service_itself(discord::server::normalised(form.server).value_or(""));
}

void submit(ServerForm& form, const toolkit::Context& ctx, std::optional<discord::model::CaptchaAnswer> captcha) {
  if (form.attempt) return;
  form.server = text::trim(form.server);
  form.login = text::trim(form.login);
  form.username = text::lower(text::trim(form.username));
  form.birthday = text::trim(form.birthday);
  form.error.clear();
  if (const char* problem = first_problem(form)) {
    form.error = i18n::translate(problem);
    return;
  }
  Who who = discord::server::Login{form.login, form.password};
  if (form.registers) who = discord::server::Registration{form.login, form.username, form.password, form.birthday};
  form.attempt = std::make_shared<Attempt>();
  form.attempt->server = *discord::server::normalised(form.server);
  form.attempt->captcha = std::move(captcha);
  // This runs on its own thread, as the network thread may be busy with the account that is signed in.
  std::thread([attempt = form.attempt, who = std::move(who), ctx] {
    net::run_loop(sign_in(attempt, who));
    attempt->is_done = true;
    ctx.request_redraw();
  }).detach();
}

std::optional<SignedIn> finished(App& app) {
  auto& form = app.state<ServerForm>();
  if (!form.attempt || !form.attempt->is_done) return {};
  const std::shared_ptr<Attempt> attempt = std::exchange(form.attempt, {});
  if (attempt->token) {
    form = {.server = attempt->server};
    return SignedIn{*attempt->token, attempt->server};
  }
  const auto& refusal = attempt->token.error();
  if (refusal.captcha && !attempt->captcha)
    ask_for_captcha(app, *refusal.captcha, {.send_again = submit_again, .server = attempt->server});
  else
    form.error =
        refusal.captcha ? i18n::translate("Discord didn't accept the captcha. Try again.") : shown(refusal.text);
  if (refusal.text == net::RUN_BY_STRANGER) ask_about_server(app);
  return {};
}

}
